#include "domain/spanish/rewritings/turned_twins.h"

#include "core/text.h"
#include "core/word_lists.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/rewritings/changed_figures.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>

namespace vellamor::compared
{

std::span<const WordListFile> word_list_files();

namespace
{

// Where words/contraries.txt has a word: its line, and the side of the line. "Sube" and "aumenta" stand on
// one side, "baja" on the other.
struct Side {
    std::size_t line = 0;
    std::size_t side = 0;

    bool operator==(const Side&) const = default;
};

using Sides = std::vector<Side>;

// A star stands for any ending.
const std::multimap<std::string, Side, std::less<>>& known_sides()
{
    static const auto known = [] {
        std::multimap<std::string, Side, std::less<>> sides;
        Side at;
        for (const std::string_view line :
             text::split(find_word_list(word_list_files(), "contraries"), '\n')) {
            ++at.line;
            for (const std::string_view side : text::split(line, '/')) {
                ++at.side;
                for (const std::string_view word : text::split(side, ','))
                    sides.emplace(claims::lower_without_marks(text::trim(word)), at);
            }
        }
        return sides;
    }();
    return known;
}

Sides sides_of(const std::string& word)
{
    Sides found;
    const auto add = [&](const std::string& pattern) {
        const auto [first, last] = known_sides().equal_range(pattern);
        for (auto side = first; side != last; ++side)
            found.push_back(side->second);
    };
    add(word);
    for (std::size_t length = 2; length <= word.size(); ++length)
        add(word.substr(0, length) + '*');
    return found;
}

// What a sentence is compared by: a word that tells something, or an amount, whose first word it is.
struct Token {
    std::string word;
    std::string written;
    Sides sides;
    // As it was written: "no", "sin".
    std::string denial;
    std::optional<Amount> amount;
    // "Minutos" in "diez minutos".
    bool is_in_amount = false;
    // May be missing in the other sentence.
    bool is_small = false;
    // How many conditions and reasons stand before it.
    std::size_t clause = 0;
};

struct Tokens {
    const Sentence* sentence = nullptr;
    std::vector<Token> all;
    // Sorted.
    std::vector<std::string> small;
    std::ptrdiff_t denials = 0;
    bool has_list = false;
};

// Forms of verbs that say no more than "no" does without them: "no vayas al hospital" and "ve al hospital".
constexpr std::string_view SLIGHT[] = {"haya",  "hayas", "vaya",      "vayas",      "vete",   "ven", "dale",
                                       "dales", "darle", "darles",    "dar",        "des",    "den", "debe",
                                       "debes", "deben", "cualquier", "cualquiera", "alguien"};
// "No aumenta ningún riesgo" denies once.
constexpr std::string_view DENYING_TOO[] = {"nunca",   "jamas",   "ningun", "ninguna",
                                            "ninguno", "tampoco", "nadie"};
// Words that may be left out, though they say a little.
constexpr std::string_view FILLING[] = {"siempre", "apenas", "solo", "solamente", "incluso", "ademas"};
// Small words that tell when, which way or why.
constexpr std::string_view TELLING[] = {"antes", "despues", "mas", "menos", "si", "cuando", "porque"};
// With one of them, what follows is left out: "guárdalo fuera de la nevera".
constexpr std::string_view EXCLUDING[] = {"fuera", "menos", "salvo", "excepto", "lejos"};

constexpr std::string_view EVERYBODY[] = {"todo", "el"};

// With the "un" of "un sobre", and without the "día" of "al día".
std::vector<Amount> amounts_in(const Sentence& sentence)
{
    std::vector<Amount> amounts = read_amounts(sentence.text);
    std::erase_if(amounts, [](const Amount& amount) {
        const bool is_bare =
            amount.number == 1 && amount.is_loose && amount.text.find(' ') == amount.text.npos;
        // "No dupliques la dosis" forbids something.
        return is_bare || text::lower(amount.text).starts_with("duplic") ||
               text::lower(amount.text).starts_with("triplic");
    });
    return amounts;
}

Tokens read_tokens(const Sentence& sentence)
{
    Tokens tokens{.sentence = &sentence};
    const auto amounts = amounts_in(sentence);
    const auto words = text::words(sentence.text);
    const bool denies = std::ranges::find(sentence.denials, true) != sentence.denials.end();
    std::string denial;
    std::size_t clause = 0;
    std::size_t end = 0;
    const auto follows = [&](std::size_t index, std::span<const std::string_view> before) {
        return index >= before.size() &&
               std::equal(before.begin(), before.end(),
                          sentence.words.begin() + static_cast<std::ptrdiff_t>(index - before.size()));
    };
    const auto stands_before = [&](std::size_t index, std::string_view wanted, std::size_t reach) {
        const auto here = sentence.words.begin() + static_cast<std::ptrdiff_t>(index);
        return std::find(here - static_cast<std::ptrdiff_t>(std::min(index, reach)), here, wanted) != here;
    };
    // "Hasta que no se pase" is until it does, "que no duela tampoco quiere decir" denies twice, and "debe
    // tomar nada" denies nothing.
    constexpr std::string_view UNTIL[] = {"hasta", "que"};
    constexpr std::size_t NEAR = 3;
    const auto denies_at = [&](std::size_t index) {
        const std::string& word = sentence.words[index];
        if (word == "tampoco")
            return !stands_before(index, "no", NEAR);
        if (!denies && word == "nada")
            return index < NEAR;
        return sentence.denials[index] && (index == 0 || sentence.words[index - 1] != "o");
    };
    const auto deny_last = [&] {
        if (!denial.empty() && !tokens.all.empty() && tokens.all.back().denial.empty())
            tokens.all.back().denial = std::exchange(denial, "");
    };
    for (std::size_t index = 0; index < words.size(); ++index) {
        const std::string& word = sentence.words[index];
        const auto place = static_cast<std::size_t>(words[index].data() - sentence.text.data());
        // "Aspirina no le des: …"
        if (sentence.text.substr(end, place - end).find_first_of(",;:()") != std::string::npos)
            deny_last();
        end = place + words[index].size();
        const std::string_view next =
            index + 1 < words.size() ? sentence.words[index + 1] : std::string_view();
        tokens.has_list = tokens.has_list || (word == "ni" && next != "siquiera");
        // "Más tarde" is after something.
        if (word == "mas" && (next == "tarde" || next == "temprano" || next == "pronto"))
            continue;
        if (word == "no" && follows(index, UNTIL))
            continue;
        // "Nada por la boca" denies by itself, "duela o no" doesn't.
        if (denies_at(index)) {
            ++tokens.denials;
            denial = text::lower(words[index]);
            continue;
        }
        if (spoken::is_one_of(word, DENYING_TOO))
            continue;
        Token token = {
            .word = word, .written = text::lower(words[index]), .sides = sides_of(word), .clause = clause};
        const auto amount = std::ranges::find_if(
            amounts, [&](const Amount& one) { return one.start <= place && place < one.end; });
        if (amount != amounts.end()) {
            token.is_in_amount = amount->start != place;
            token.is_small = token.is_in_amount || amount->is_loose;
            if (!token.is_in_amount) {
                token.amount = *amount;
                token.written = amount->text;
            }
        } else if (word == "un" || word == "una" || word == "uno") {
            token.amount = Amount{.text = token.written, .number = 1};
            token.is_small = true;
        } else if (word == "medio" || word == "media") {
            // Of what nobody counts else: "media jornada".
            token.amount = Amount{.text = token.written, .number = 0.5};
            token.is_small = true;
        } else if (word == "mundo" && follows(index, EVERYBODY)) {
            continue;
        } else {
            // "Sí ayuda" sets no condition.
            const bool tells = spoken::is_one_of(word, TELLING) && token.written != "sí";
            clause += tells && word != "antes" && word != "despues" && word != "mas" && word != "menos";
            token.is_small = !tells && (spoken::is_stop_word(word) || spoken::is_one_of(word, SLIGHT) ||
                                        spoken::is_one_of(word, FILLING));
            if (token.is_small && token.sides.empty() && !spoken::is_one_of(word, FILLING)) {
                tokens.small.push_back(word);
                continue;
            }
        }
        if (!token.is_small || (token.amount && !token.amount->is_loose))
            token.denial = std::exchange(denial, "");
        tokens.all.push_back(std::move(token));
    }
    // "Alcohol, no."
    deny_last();
    std::ranges::sort(tokens.small);
    return tokens;
}

// "Arranca" and "no arranques", "haz" and "no hagas", "usa" and "no uses", "girarla" and "girándola".
bool are_forms(std::string one, std::string other)
{
    constexpr std::pair<std::string_view, std::string_view> SPELLINGS[] = {
        {"qu", "c"}, {"z", "c"},      {"hag", "hac"},  {"j", "g"},      {"ie", "e"},
        {"ue", "o"}, {"teng", "ten"}, {"veng", "ven"}, {"pong", "pon"}, {"salg", "sal"}};
    constexpr std::string_view PRONOUNS[] = {"lo", "la", "los", "las", "le", "les", "me", "te", "se", "os"};
    constexpr std::size_t LONG = 5;
    for (std::string* word : {&one, &other}) {
        for (const auto& [before, now] : SPELLINGS)
            if (const std::size_t at = word->rfind(before); at != word->npos)
                word->replace(at, before.size(), now);
        for (const std::string_view pronoun : PRONOUNS)
            if (word->size() >= LONG + pronoun.size() && word->ends_with(pronoun))
                word->resize(word->size() - pronoun.size());
    }
    if (one == other || are_related(one, other))
        return true;
    constexpr std::string_view ENDINGS[] = {"a",  "e",  "o",  "as", "es", "an",
                                            "en", "ad", "ed", "ar", "er", "ir"};
    constexpr std::size_t STEM = 2;
    return one.size() > STEM && other.size() > STEM && one.substr(0, STEM) == other.substr(0, STEM) &&
           spoken::is_one_of(std::string_view(one).substr(STEM), ENDINGS) &&
           spoken::is_one_of(std::string_view(other).substr(STEM), ENDINGS);
}

// "Aparece" and "desaparece", "frecuente" and "infrecuente".
bool is_undone(const std::string& longer, const std::string& shorter)
{
    constexpr std::string_view UNDOING[] = {"des", "in", "im", "ir"};
    constexpr std::size_t SHORTEST = 5;
    return std::ranges::any_of(UNDOING, [&](std::string_view start) {
        return longer.starts_with(start) && !shorter.starts_with(start) && shorter.size() >= SHORTEST &&
               longer.size() >= SHORTEST + start.size() &&
               longer.substr(start.size(), SHORTEST - 1) == shorter.substr(0, SHORTEST - 1) &&
               are_forms(longer.substr(start.size()), shorter);
    });
}

// "29,7 %" may be told as "30 %", and "doce semanas" as "tres meses", but half a pill is no whole one.
bool are_same_amount(const Amount& one, const Amount& other)
{
    constexpr double TINY = 1e-6;
    constexpr double NEAR = 0.05;
    constexpr double LIKE = 0.09;
    const bool have_one_number = std::abs(one.number - other.number) < TINY;
    // "Una vez a la semana" is one day a week.
    if (have_one_number && (one.unit == "vez" || other.unit == "vez"))
        return true;
    constexpr std::string_view GLASSES[] = {"vaso", "copa", "taza"};
    if (have_one_number && spoken::is_one_of(one.unit, GLASSES) && spoken::is_one_of(other.unit, GLASSES))
        return true;
    if (one.unit != other.unit || one.unit.empty() || one.kind != other.kind)
        return are_same(one, other) || (have_one_number && (one.unit.empty() || other.unit.empty()));
    const bool have_rates = one.per_days > 0 && other.per_days > 0;
    const double before = have_rates ? one.value / one.per_days : one.value;
    const double now = have_rates ? other.value / other.per_days : other.value;
    const double most = std::max(before, now);
    const bool are_told_alike =
        std::abs(one.number * other.value - other.number * one.value) < TINY * other.value &&
        (!have_rates || one.per_days == other.per_days);
    return std::abs(before - now) <=
           TINY +
               (are_told_alike ? std::min(std::max(one.rounding, other.rounding), NEAR * most) : LIKE * most);
}

enum class Relation { SAME, CONTRARY, OTHER };

Relation relation_of(const Token& one, const Token& other)
{
    using enum Relation;
    if (one.amount && other.amount)
        return are_same_amount(*one.amount, *other.amount)                ? SAME
               : (one.amount->unit == "%") != (other.amount->unit == "%") ? OTHER
                                                                          : CONTRARY;
    if (one.amount || other.amount)
        return OTHER;
    if (one.word == other.word)
        return SAME;
    if (std::ranges::find_first_of(one.sides, other.sides) != one.sides.end())
        return SAME;
    const bool are_contrary = std::ranges::any_of(one.sides, [&](const Side& side) {
        return std::ranges::find(other.sides, side.line, &Side::line) != other.sides.end();
    });
    // "Treinta minutos" were compared with "media hora" as a whole.
    if (one.is_in_amount && other.is_in_amount)
        return SAME;
    if (are_contrary || spoken::are_opposites(one.word, other.word) || is_undone(one.word, other.word) ||
        is_undone(other.word, one.word))
        return CONTRARY;
    return are_forms(one.word, other.word) ? SAME : OTHER;
}

std::string change(const Token& one, const Token& other)
{
    const auto told = [](const Token& token) {
        return token.denial.empty() ? token.written : fmt::format("{} {}", token.denial, token.written);
    };
    return fmt::format("{} → {}", told(one), told(other));
}

// "El 80 % en un año" and "en un año, el 80 %" say the same. Of two doses that were exchanged, each is
// another.
bool has_other_amounts(const std::vector<std::pair<const Token*, const Token*>>& changed)
{
    const bool are_moved = std::ranges::all_of(changed, [&](const auto& pair) {
        return std::ranges::any_of(changed, [&](const auto& other) {
            return are_same_amount(*pair.first->amount, *other.second->amount);
        });
    });
    return !changed.empty() && (!are_moved || (changed.size() == 2 && changed[0].first->amount->unit ==
                                                                          changed[1].first->amount->unit));
}

// By what two sentences that are the same otherwise say something else: by no words if they say the same.
// Nothing if they aren't the same.
std::optional<std::string> turned_word(const Tokens& original, const Tokens& variant)
{
    constexpr std::size_t FEW = 4;
    std::vector<std::string> different;
    std::ranges::set_symmetric_difference(original.small, variant.small, std::back_inserter(different));
    // "Un año sí y otro no" is every other year.
    if (different.size() > FEW || std::ranges::find(different, "otro") != different.end())
        return std::nullopt;
    std::vector<std::pair<const Token*, const Token*>> amounts;
    std::string contrary;
    std::string denied;
    bool has_moved = false;
    const auto has = [](const Tokens& tokens, const std::string& word) {
        return std::ranges::find(tokens.all, word, &Token::word) != tokens.all.end();
    };
    // "Un 80 % menos" leaves nothing out.
    const auto excludes = [](const Tokens& tokens, auto token) {
        return token == tokens.all.begin() || !(std::prev(token)->amount || std::prev(token)->is_in_amount);
    };
    const auto are_denied_in = [](const Tokens& tokens, std::size_t clause) {
        return std::ranges::any_of(
            tokens.all, [&](const Token& token) { return token.clause == clause && !token.denial.empty(); });
    };
    auto one = original.all.begin();
    auto other = variant.all.begin();
    while (one != original.all.end() || other != variant.all.end()) {
        const bool are_both = one != original.all.end() && other != variant.all.end();
        const Relation relation = are_both ? relation_of(*one, *other) : Relation::OTHER;
        if (relation != Relation::OTHER) {
            if (relation == Relation::CONTRARY && one->amount)
                amounts.emplace_back(&*one, &*other);
            else if (relation == Relation::CONTRARY)
                contrary = change(*one, *other);
            if (one->denial.empty() != other->denial.empty() && denied.empty())
                denied = change(*one, *other);
            has_moved =
                has_moved || are_denied_in(original, one->clause) != are_denied_in(variant, other->clause);
            ++one;
            ++other;
        } else if (one != original.all.end() && one->is_small) {
            ++one;
        } else if (other != variant.all.end() && other->is_small) {
            ++other;
        } else if (one != original.all.end() && spoken::is_one_of(one->word, EXCLUDING)) {
            contrary = excludes(original, one) && !has(variant, one->word) ? one->written : contrary;
            ++one;
        } else if (other != variant.all.end() && spoken::is_one_of(other->word, EXCLUDING)) {
            contrary = excludes(variant, other) && !has(original, other->word) ? other->written : contrary;
            ++other;
        } else {
            return std::nullopt;
        }
    }
    if (has_other_amounts(amounts))
        return change(*amounts.front().first, *amounts.front().second);
    // "No fumes y no bebas" and "ni fumes ni bebas" say the same, and so do "ningún niño debe" and "los niños
    // no deben". "No lo tomes si duele" and "tómalo si no duele" don't.
    const bool is_turned = original.has_list || variant.has_list
                               ? (original.denials == 0) != (variant.denials == 0)
                               : original.denials != variant.denials || has_moved;
    // "No es peor" and "es mejor" say the same too.
    if (is_turned != contrary.empty())
        return std::string();
    return is_turned ? denied : contrary;
}

// Whether they say the same in another order: "sin consultarlo, no la suspendas".
bool are_alike(const Tokens& original, const Tokens& variant)
{
    const auto count = [](const Tokens& tokens) {
        return std::ranges::count_if(tokens.all, [](const Token& token) {
            return !token.is_small || spoken::is_one_of(token.word, FILLING);
        });
    };
    return original.denials == variant.denials && count(original) == count(variant) &&
           std::ranges::all_of(original.all, [&](const Token& token) {
               return (token.is_small && !spoken::is_one_of(token.word, FILLING)) ||
                      std::ranges::any_of(variant.all, [&](const Token& other) {
                          return relation_of(token, other) == Relation::SAME;
                      });
           });
}

std::vector<Tokens> changed_sentences(const Text& text, const Text& other)
{
    std::vector<Tokens> changed;
    for (const Sentence& sentence : text)
        if (!sentence.terms.empty() && !stands_in(other, sentence))
            changed.push_back(read_tokens(sentence));
    return changed;
}

// "¿Sirve? No." and "¿Sirve? Sí."
Differences turned_answers(const Text& original, const Text& variant)
{
    const auto answer = [](const Text& text, const Sentence& question) -> std::string_view {
        if (&question == &text.back() || (&question + 1)->words.empty())
            return {};
        const std::string& first = (&question + 1)->words.front();
        return first == "no" || first == "si" ? std::string_view(first) : std::string_view();
    };
    Differences found;
    for (const Sentence& question : original)
        for (const Sentence& other : variant)
            if (question.asks && question.words == other.words) {
                const std::string_view before = answer(original, question);
                const std::string_view now = answer(variant, other);
                if (!before.empty() && !now.empty() && before != now)
                    found.push_back({before == "no" ? "no → sí" : "sí → no", &question + 1, &other + 1});
            }
    return found;
}

}

bool say_the_same(const Sentence& original, const Sentence& variant)
{
    const Tokens before = read_tokens(original);
    const Tokens now = read_tokens(variant);
    return are_alike(before, now) || turned_word(before, now) == "";
}

Differences turned_twins(const Text& original, const Text& variant)
{
    Differences found = turned_answers(original, variant);
    const auto before = changed_sentences(original, variant);
    const auto now = changed_sentences(variant, original);
    for (const Tokens& one : before)
        for (const Tokens& other : now)
            if (one.sentence->asks == other.sentence->asks &&
                (one.sentence->beginnings & other.sentence->beginnings).any())
                if (auto words = turned_word(one, other); words && !words->empty())
                    found.push_back({std::move(*words), one.sentence, other.sentence});
    return found;
}

}
