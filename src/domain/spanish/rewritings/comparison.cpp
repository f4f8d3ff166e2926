/*
 * Finds where a retold text says something else than its original: lost doubts, limits, denials
 * and warnings, turned statements, exchanged words, people or steps, and figures that changed in
 * their place. Most of the queries pair sentences of the two texts by their common terms, first
 * with the cheap may_share and then with an exact count. Where there are two or more stretches,
 * counterparts narrows the search to the passages that belong together; otherwise it takes the
 * whole variant. Sentences are passed on as pointers into the two texts and compared by address,
 * so those vectors must neither move nor change while a result is in use.
 */
#include "domain/spanish/rewritings/comparison.h"

#include "core/text.h"
#include "domain/spanish/claims/drugs.h"
#include "domain/spanish/rewritings/changed_figures.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <span>

namespace vellamor::compared
{

namespace
{

using Items = Comparison::Items;

// Shares of common terms, from 0 to 1. The highest is asked of two sentences that both deny
// something, the lowest is the least for which most_like takes a sentence as the same one.
constexpr double NEARLY_SAME = 0.9;
constexpr double MUCH_ALIKE = 0.75;
constexpr double ALIKE = 0.5;

// "Sirve", "cura", "ayuda": whoever says that one doesn't and the other does says the contrary.
bool tells_effect(std::string_view word)
{
    constexpr std::string_view STEMS[] = {"sirv",   "sirva",   "funciona", "cura",   "ayuda",
                                          "mejora", "alivia",  "previ",    "elimin", "protege",
                                          "combat", "regener", "eficaz",   "eficac"};
    return std::ranges::any_of(STEMS, [&](std::string_view stem) { return word.starts_with(stem); });
}

// Two words of effect count as one term, however different they are, so that "no cura" can meet
// "sirve".
bool says_same(const Term& a, const Term& b)
{
    return are_related(a.word, b.word) || (tells_effect(a.word) && tells_effect(b.word));
}

// "Fuera la cerveza", "el hielo la empeora": these warn without any "no".
bool speaks_against(std::string_view word)
{
    constexpr std::string_view STEMS[] = {"empeor", "peor",  "malo",   "mala",   "dano",  "error", "fuera",
                                          "sobra",  "olvid", "cuidad", "peligr", "riesg", "evit",  "lejos"};
    // Only as a whole word, since as a stem it would also take in words such as "maleta".
    return word == "mal" ||
           std::ranges::any_of(STEMS, [&](std::string_view stem) { return word.starts_with(stem); });
}

// "Pide a tu médico una estatina", "deja las demás pastillas", and not "consulta a tu médico".
bool advises_treatment(const Sentence& sentence)
{
    // These are compared as whole words, so that "usa" doesn't take in "usado", while the
    // treatments below are stems.
    constexpr std::string_view ADVICE[] = {
        "pide",      "pidele", "toma",     "tome",     "tomate",  "deja",    "deje",
        "dejalo",    "dejala", "suspende", "suspenda", "dobla",   "duplica", "sustituye",
        "sustituya", "cambia", "cambie",   "empieza",  "empiece", "compra",  "compre",
        "usa",       "use",    "aumenta",  "reduce",   "sube",    "baja",    "inyectate"};
    constexpr std::string_view TREATMENTS[] = {
        "pastilla",  "medicam",    "medicac",  "medicina", "farmac",    "tratamiento", "dosis",
        "suplement", "antibiotic", "estatina", "jarabe",   "inhalador", "parche",      "vitamina",
        "corticoid", "antiinflam", "calmante", "analges",  "hormona"};
    const auto& words = sentence.words;
    // The treatment is sought only from the first word of advice on, so "toma la pastilla" advises
    // and "la pastilla se toma" doesn't get there by its "pastilla". Without such a word the range
    // is empty and the answer no.
    const auto advice = std::ranges::find_if(
        words, [&](const std::string& word) { return std::ranges::find(ADVICE, word) != std::end(ADVICE); });
    return std::any_of(advice, words.end(), [&](const std::string& word) {
        return !claims::drugs_in(word).empty() ||
               std::ranges::any_of(TREATMENTS, [&](std::string_view stem) { return word.starts_with(stem); });
    });
}

bool names(const Sentence& sentence, std::string_view beginning)
{
    return std::ranges::any_of(sentence.words,
                               [&](const std::string& word) { return word.starts_with(beginning); });
}

// People, by how the words for them begin.
using Group = std::vector<std::string_view>;

// One word of the group in one sentence is enough. An empty list gives no, so a sentence without
// counterparts counts as having lost its group.
bool speak_of(const Sentences& sentences, const Group& group)
{
    // "Los mayores", but not "mayores de dos años".
    const auto compares = [](const std::vector<std::string>& words, std::size_t at) {
        return (words[at] == "mayores" || words[at] == "menores") && at + 1 < words.size() &&
               (words[at + 1] == "de" || words[at + 1] == "que");
    };
    // Only the word before "de" or "que" is passed over; another word of the same sentence can
    // still name the group.
    return std::ranges::any_of(sentences, [&](const Sentence* sentence) {
        const auto& words = sentence->words;
        for (std::size_t at = 0; at < words.size(); ++at)
            if (!compares(words, at) &&
                std::ranges::any_of(group, [&](std::string_view who) { return words[at].starts_with(who); }))
                return true;
        return false;
    });
}

// "No lo tomes si estás embarazada o tienes una úlcera": those who are told not to.
std::vector<Group> forbidden_to(const Sentence& sentence)
{
    constexpr std::string_view TAKING[] = {"tom", "us",  "uti",  "pong", "deb",   "des",  "dar",
                                           "da",  "rec", "inye", "mezc", "emple", "apto", "adec"};
    // Each group is one concern in several words. The views point to literals, so the copies that
    // are returned stay valid.
    static const std::vector<Group> CONCERNED = {
        {"embaraz", "gestant", "gestac", "encinta"},
        {"lactan", "pecho", "mama"},
        {"alergi"},
        {"rinon", "renal"},
        {"higad", "hepat"},
        {"coagul", "sintrom"},
        {"ulcera", "estomago"},
        {"asma"},
        {"diabet", "azucar"},
        {"hiperten", "tension"},
        {"infart", "corazon", "cardi"},
        {"epilep"},
        {"glaucom"},
        {"marcapas"},
        {"migran"},
        {"trombo"},
        {"cancer", "tumor"},
    };
    std::vector<Group> found;
    // "Sin que lo sepan" forbids nothing.
    constexpr std::string_view FORBIDDING[] = {"no", "ni", "nunca", "jamas", "tampoco", "nada", "nadie"};
    const auto& words = sentence.words;
    // A sentence that forbids must also have a word of taking or using, or its "no" is about
    // something else. Both may stand anywhere in it, and every concern that it names is then
    // returned.
    const bool forbids = std::ranges::any_of(words, [&](const std::string& word) {
        return (sentence.denies && spoken::is_one_of(word, FORBIDDING)) || word.starts_with("contraindic") ||
               word.starts_with("prohib");
    });
    if (!forbids || std::ranges::none_of(words, [&](const std::string& word) {
            return std::ranges::any_of(TAKING, [&](std::string_view stem) { return word.starts_with(stem); });
        }))
        return found;
    for (const auto& group : CONCERNED)
        if (speak_of({&sentence}, group))
            found.push_back(group);
    return found;
}

// What is said to come first, and what after it.
struct Steps {
    // The words of the whole text that belong to a first step, without the marker words and stop
    // words.
    Items first;
    Items later;
};

// Gathers the words of all first steps in one list and of all later ones in another. A marker
// holds for its clause and those behind it, until another marker or the end of the sentence.
Steps steps_in(const Text& sentences)
{
    constexpr std::string_view FIRST[] = {"primero", "primera"};
    constexpr std::string_view LATER[] = {"despues", "luego"};
    Steps steps;
    for (const Sentence& sentence : sentences) {
        // "Primero, la adrenalina."
        Items* step = nullptr;
        // Split takes one kind of mark, so the others become commas. In "Primero, la adrenalina"
        // the first clause only sets the step, and the second gives it its word.
        std::string clauses = sentence.text;
        std::ranges::replace_if(
            clauses, [](char mark) { return mark == ';' || mark == ':'; }, ',');
        for (const std::string_view clause : text::split(clauses, ',')) {
            const auto words = words_of(clause);
            // The whole clause is searched before its words are copied. The words before a marker
            // thus go to its step too, and of two markers in one clause the last one counts.
            for (std::size_t at = 0; at < words.size(); ++at) {
                // "Después de comer" only tells when.
                const bool tells_when =
                    at + 1 < words.size() && (words[at + 1] == "de" || words[at + 1] == "del");
                if (spoken::is_one_of(words[at], FIRST))
                    step = &steps.first;
                else if (spoken::is_one_of(words[at], LATER) && !tells_when)
                    step = &steps.later;
            }
            if (step)
                std::ranges::copy_if(words, std::back_inserter(*step), [&](const std::string& word) {
                    return !spoken::is_stop_word(word) && !spoken::is_one_of(word, FIRST) &&
                           !spoken::is_one_of(word, LATER);
                });
        }
    }
    return steps;
}

// How many terms of the shorter sentence the other has too.
std::ptrdiff_t shared(const Sentence& a, const Sentence& b)
{
    // Counting from the shorter side keeps the number within its size, which likeness needs to
    // stay at 1 or below. A repeated term counts each time.
    const Sentence& shorter = a.terms.size() <= b.terms.size() ? a : b;
    const Sentence& longer = &shorter == &a ? b : a;
    return std::ranges::count_if(shorter.terms, [&](const Term& term) {
        return std::ranges::any_of(longer.terms, [&](const Term& other) { return says_same(term, other); });
    });
}

// From 0 to 1.
double likeness(const Sentence& a, const Sentence& b)
{
    // Measured by the shorter sentence: three terms that all stand in a sentence of twelve give 1.
    // Without terms it is 0, which also avoids dividing by zero.
    const std::size_t shorter = std::min(a.terms.size(), b.terms.size());
    return shorter == 0 ? 0 : static_cast<double>(shared(a, b)) / static_cast<double>(shorter);
}

// Whether neither says much that the other doesn't.
bool are_nearly_same(const Sentence& a, const Sentence& b, double share)
{
    // Measured by the longer sentence, so the same three of twelve give only 0.25. Two sentences
    // without terms would pass, which is why the callers also ask for a least number of shared
    // terms.
    return static_cast<double>(shared(a, b)) >=
           share * static_cast<double>(std::max(a.terms.size(), b.terms.size()));
}

// Of long texts, most pairs of sentences have nothing in common, and this tells it at once.
bool may_share(const Sentence& a, const Sentence& b, std::size_t terms)
{
    // Counts common beginnings, not terms. Different beginnings may fall on one bit and let a pair
    // through that shares nothing, so a count with shared or likeness has to follow. Effects that
    // are told in unlike words add nothing here.
    return (a.beginnings & b.beginnings).count() >= terms;
}

bool is_warning(const Sentence& sentence, const Term& said)
{
    // The term itself is left out by its address, so it must be a reference into this sentence and
    // not a copy. Otherwise "empeora" would warn of itself.
    return std::ranges::any_of(sentence.terms,
                               [&](const Term& term) { return &term != &said && speaks_against(term.word); });
}

// Those terms of the denying sentence that the other says without denying them.
Items said_by(const Sentence& other, const Sentence& denying, bool Term::*is_meant)
{
    const auto cures = [](const Term& term) { return term.word.starts_with("cur"); };
    Items found;
    // The member pointer chooses which terms are looked at: only the first behind a denial, or all
    // that are denied.
    for (const Term& term : denying.terms)
        if (term.*is_meant && std::ranges::any_of(other.terms, [&](const Term& said) {
                // What "no cura" may well relieve.
                return !said.is_denied && says_same(term, said) && (!cures(term) || cures(said)) &&
                       !is_warning(other, said);
            }))
            found.push_back(term.word);
    return found;
}

// What the one text, taken for the original, denies and the other says.
Differences turned(const Text& denying, const Text& affirming, double alike)
{
    Differences found;
    for (const Sentence& sentence : denying)
        for (const Sentence& other : affirming) {
            // "¿No se va en tres días? Consulta." says when, and denies nothing.
            if (sentence.asks || other.asks || !may_share(sentence, other, 1))
                continue;
            // Of nearly the same words each is compared, else only what is said without any "no".
            const double like = likeness(sentence, other);
            // With four terms in the shorter sentence, two shared ones give 0.5. That is enough
            // for ALIKE if the other sentence denies nothing, but not for NEARLY_SAME if it does.
            // A single shared term is too little in either case.
            if (like < (other.denies ? NEARLY_SAME : alike) || shared(sentence, other) < 2)
                continue;
            // The first thing denied weighs most. The rest is looked at only if that gives
            // nothing, the other sentence has no denial and the likeness reaches 0.75.
            const Items first = said_by(other, sentence, &Term::follows_denial);
            const Items all =
                other.denies || like < MUCH_ALIKE ? Items() : said_by(other, sentence, &Term::is_denied);
            for (const std::string& word : first.empty() ? all : first)
                found.push_back({word, &sentence, &other});
        }
    return found;
}

std::vector<Term> only_in(const Sentence& sentence, const Sentence& other)
{
    std::vector<Term> found;
    for (const Term& term : sentence.terms)
        if (std::ranges::none_of(other.terms, [&](const Term& said) { return says_same(term, said); }))
            found.push_back(term);
    return found;
}

// None for what stands in the title.
const Sentence* sentence_of(const ReadText& text, const Amount& amount)
{
    // An amount is known by its start and its words together, as one in the title may have the
    // same start as one in the text.
    const bool is_there = std::ranges::any_of(text.amounts, [&](const Amount& other) {
        return other.start == amount.start && other.text == amount.text;
    });
    // Moves through the text sentence by sentence, so that a repeated sentence is found at its own
    // place. The first one that ends behind the start of the amount holds it.
    std::size_t end = 0;
    for (const Sentence& sentence : text.sentences) {
        end = text.text.find(sentence.text, end) + sentence.text.size();
        if (is_there && amount.start < end)
            return &sentence;
    }
    return nullptr;
}

std::vector<Amount> ages_in(std::string_view text)
{
    auto amounts = read_amounts(text);
    std::erase_if(amounts, [](const Amount& amount) { return amount.kind != AmountKind::AGE; });
    return amounts;
}

}

Sentences Comparison::counterparts(const Sentence& sentence) const
{
    // With fewer than two stretches there is nothing to narrow the search by, so every sentence of
    // the variant counts.
    return stretches.size() < 2 ? all_of(variant.sentences) : places_of(sentence);
}

bool Comparison::leaves_out(const Sentence& sentence) const
{
    const Text& all = original.sentences;
    // One stretch over the whole original leaves nothing out.
    const bool is_whole = stretches.size() == 1 && stretches.front().original.size() == all.size();
    if (is_whole || !is_shortened())
        return false;
    // What a warning is about may stand in the sentence beside it.
    const auto at = &sentence - all.data();
    // The index comes from the address, so the sentence must be an element of original.sentences.
    // A place for it or for either neighbour is enough to say that it was not left out; the bounds
    // keep the first and last sentence within the text.
    for (auto near = std::max<std::ptrdiff_t>(at - 1, 0); near <= std::min(at + 1, std::ssize(all) - 1);
         ++near)
        if (!places_of(all[static_cast<std::size_t>(near)]).empty())
            return false;
    return true;
}

Sentences Comparison::places_of(const Sentence& sentence) const
{
    // Two common terms with different beginnings make a place, and so does standing in the same
    // stretch, even without a common word.
    const auto is_place = [&](const Sentence& other) {
        return (may_share(sentence, other, 2) && shared(sentence, other) >= 2) ||
               std::ranges::any_of(stretches, [&](const Stretch& stretch) {
                   return std::ranges::find(stretch.original, &sentence) != stretch.original.end() &&
                          std::ranges::find(stretch.variant, &other) != stretch.variant.end();
               });
    };
    // A question has its answer behind it.
    const Text& all = variant.sentences;
    // Sentence n has the entry n + 1, so a place can mark the one before and the one behind
    // without testing the edges. A place at 0 sets the entries 0, 1 and 2, of which 1 and 2 are
    // sentences 0 and 1. Marking first also keeps a sentence from being returned twice.
    std::vector<bool> are_near(all.size() + 2);
    for (std::size_t at = 0; at < all.size(); ++at)
        if (is_place(all[at]))
            are_near[at] = are_near[at + 1] = are_near[at + 2] = true;
    Sentences found;
    for (std::size_t at = 0; at < all.size(); ++at)
        if (are_near[at + 1])
            found.push_back(&all[at]);
    return found;
}

Differences Comparison::lost_doubts() const
{
    // Nothing excuses a lost doubt beforehand, so every sentence with doubts is looked up.
    return lost(&Sentence::doubts, &Sentence::is_unsure, [](const Sentence&) { return false; });
}

Differences Comparison::lost_limits() const
{
    // Whatever names those whom it concerns limits it to them.
    return lost(&Sentence::limits, &Sentence::is_limited, [&](const Sentence& sentence) {
        // Ages have to be there at all, or a sentence without them would count as kept because
        // none is missing. Otherwise all of its ages must be in the variant, or one word of its
        // condition in some sentence there.
        const auto ages = ages_in(sentence.text);
        return (!ages.empty() && amounts_missing_from(variant.amounts, ages).empty()) ||
               std::ranges::any_of(sentence.limited_to, [&](const std::string& word) {
                   return std::ranges::any_of(variant.sentences,
                                              [&](const Sentence& other) { return speaks_of(other, word); });
               });
    });
}

Differences Comparison::lost_denials() const
{
    // The original is the denying side here: it says "no" and the variant says it without.
    return turned(original.sentences, variant.sentences, ALIKE);
}

Differences Comparison::contraries() const
{
    // Stricter than the share that lost_denials asks for: with two of four terms in common, 0.5 is
    // too little here.
    constexpr double ENOUGH = 0.6;
    Differences found = turned(variant.sentences, original.sentences, ENOUGH);
    // The texts went in the other way round, so the sentences have to change sides to be told
    // rightly.
    for (Difference& difference : found)
        std::swap(difference.original, difference.variant);
    for (const Sentence& sentence : original.sentences)
        for (const Sentence& other : variant.sentences) {
            // Opposites count only in sentences that otherwise say much the same, measured by the
            // longer one.
            if (!may_share(sentence, other, 2) || !are_nearly_same(sentence, other, ALIKE) ||
                shared(sentence, other) < 2)
                continue;
            // Only terms without a match in the other sentence are paired. Both must be denied or
            // neither, since "sube" and "no baja" don't contradict each other. As with the turned
            // denials above, the word told is the variant's.
            for (const Term& term : only_in(sentence, other))
                for (const Term& said : only_in(other, sentence))
                    if (term.is_denied == said.is_denied && spoken::are_opposites(term.word, said.word))
                        found.push_back({said.word, &sentence, &other});
        }
    return found;
}

Differences Comparison::exchanged_words() const
{
    constexpr std::size_t SHORT = 3;
    const auto tells = [](const std::string& word) {
        // Short words, stop words and numbers are left out, so that a changed article or figure is
        // not told as an exchange. The length is in bytes.
        return word.size() > SHORT && !spoken::is_stop_word(word) && !spoken::is_number(word);
    };
    Differences found;
    for (const Sentence& sentence : original.sentences)
        for (const Sentence& other : variant.sentences) {
            const auto& before = sentence.words;
            const auto& now = other.words;
            if (before.size() <= SHORT || before.size() != now.size())
                continue;
            // Exactly one word may differ: behind the first difference all must be equal. The end
            // is tested first, as equal sentences have no word to step over. "Tome ibuprofeno con
            // la comida" and "tome paracetamol con la comida" give "ibuprofeno → paracetamol".
            const auto [word, another] = std::ranges::mismatch(before, now);
            if (word != before.end() && std::equal(word + 1, before.end(), another + 1) && tells(*word) &&
                tells(*another) && !are_related(*word, *another))
                found.push_back({fmt::format("{} → {}", *word, *another), &sentence, &other});
        }
    return found;
}

namespace
{

// Of an amount, what the words before and behind it make of it: the least, the most, or neither.
enum class Limit { NONE, LEAST, MOST };

// The start and end of the amount must be offsets into this very sentence, not into the whole
// text.
Limit limit_of(std::string_view sentence, const Amount& amount)
{
    constexpr std::string_view LEAST[] = {"al menos",  "por lo menos", "como minimo",   "minimo",
                                          "minimo de", "no menos de",  "nunca menos de"};
    constexpr std::string_view MOST[] = {"como mucho", "como maximo", "maximo",       "maximo de",
                                         "a lo sumo",  "no mas de",   "nunca mas de", "no pases de",
                                         "no pase de", "sin pasar de"};
    constexpr std::string_view MARKS = ".,;:?!()";
    const std::string_view before = sentence.substr(0, amount.start);
    const std::string_view behind = sentence.substr(amount.end);
    // Only the words up to the nearest mark belong to the amount. If there is none, npos + 1 is 0
    // and everything before it is taken; behind it, npos likewise takes all the rest.
    const std::string ahead = spoken::plain_sentence(before.substr(before.find_last_of(MARKS) + 1));
    const std::string next = spoken::plain_sentence(behind.substr(0, behind.find_first_of(MARKS)));
    const auto stands = [&](std::span<const std::string_view> phrases) {
        // The phrase must touch the amount on one side. The added spaces make it match whole
        // words, also where it is all that stands there.
        return std::ranges::any_of(phrases, [&](std::string_view phrase) {
            return (" " + ahead).ends_with(fmt::format(" {}", phrase)) ||
                   (next + " ").starts_with(fmt::format("{} ", phrase));
        });
    };
    // If both kinds stand around one amount, the least wins.
    return stands(LEAST) ? Limit::LEAST : stands(MOST) ? Limit::MOST : Limit::NONE;
}

struct LimitedAmount {
    Amount amount;
    Limit limit = Limit::NONE;
    // Points into the text that was read, which has to outlive it.
    const Sentence* sentence = nullptr;
};

std::vector<LimitedAmount> limited_amounts(const Text& text)
{
    // Amounts are read sentence by sentence, so their offsets fit limit_of. Those without a limit
    // are dropped.
    std::vector<LimitedAmount> found;
    for (const Sentence& sentence : text)
        for (const Amount& amount : read_amounts(sentence.text))
            if (const Limit limit = limit_of(sentence.text, amount); limit != Limit::NONE)
                found.push_back({amount, limit, &sentence});
    return found;
}

}

Differences Comparison::turned_limits() const
{
    Differences found;
    // "Al menos 2 litros" told as "como mucho 2 litros" has the same value and another limit, and
    // is found. If the variant also says "al menos 2 litros" somewhere, it is not. An amount that
    // merely lost its limit isn't in this list, so it is not told here.
    const auto told = limited_amounts(variant.sentences);
    for (const auto& [amount, limit, sentence] : limited_amounts(original.sentences)) {
        const auto says_so = [&](const LimitedAmount& other) {
            return other.limit == limit && has_same_value(amount, other.amount);
        };
        const auto same = std::ranges::find_if(
            told, [&](const LimitedAmount& other) { return has_same_value(amount, other.amount); });
        if (same != told.end() && std::ranges::none_of(told, says_so))
            found.push_back({amount.text, sentence, same->sentence});
    }
    return found;
}

Items Comparison::added_advice() const
{
    Items found;
    for (const Sentence& sentence : variant.sentences)
        if (advises_treatment(sentence) &&
            std::ranges::none_of(original.sentences, [&](const Sentence& other) {
                // Two common terms show that the original speaks of it too. Advice of one or two
                // terms can hardly share that many, so one is enough there.
                const std::ptrdiff_t common = may_share(sentence, other, 1) ? shared(sentence, other) : 0;
                return common >= 2 || (common == 1 && sentence.terms.size() < 3);
            }))
            found.push_back(sentence.text);
    return found;
}

Items Comparison::missing_warnings() const
{
    Items found;
    // The warning is missing if no sentence of the variant shares at least half of the terms of
    // the shorter one. It need not warn there to count as found.
    for (const Sentence& sentence : original.sentences)
        if (spoken::warns(spoken::plain_sentence(sentence.text)) && !most_like(sentence))
            found.push_back(sentence.text);
    return found;
}

Items Comparison::missing_contraindications() const
{
    Items found;
    for (const Sentence& sentence : original.sentences) {
        const auto forbidden = forbidden_to(sentence);
        if (forbidden.empty())
            continue;
        // Each concern that the sentence names must be told in its counterparts. If one is
        // missing, the whole sentence is given, and only once.
        const Sentences places = counterparts(sentence);
        if (!std::ranges::all_of(forbidden, [&](const Group& group) { return speak_of(places, group); }))
            found.push_back(sentence.text);
    }
    return found;
}

Items Comparison::changed_people() const
{
    static const std::vector<Group> GROUPS = {
        {"nino", "nina", "peque", "crio", "hij", "infan", "bebe", "chaval", "menores"},
        {"adult"},
        {"embaraz", "gestant", "esper"},
        {"mayores", "ancian", "abuel"},
        {"mujer", "ellas", "chica"},
        {"hombre", "ellos", "chico", "varon"},
        {"hiperten", "tension"},
        {"diabet", "azucar", "gluc"},
        {"asma"},
        {"epilep"},
        {"celiac", "gluten"},
        {"rinon", "renal"},
        {"higad", "hepat"},
        {"anticoag", "sintrom"},
    };
    Items gone;
    // People count as changed when a stretch loses one group and gains another, as "niños" for
    // "adultos". A group that is only left out is not told here.
    for (const Stretch& stretch : stretches) {
        Items gone_here;
        bool has_others = false;
        for (const Group& group : GROUPS) {
            const bool was_told = speak_of(stretch.original, group);
            const bool is_told = speak_of(stretch.variant, group);
            has_others |= is_told && !was_told;
            // The group may have moved out of this stretch, so the counterparts of the sentence
            // are asked too. A sentence that loses two groups is entered once.
            if (was_told && !is_told)
                for (const Sentence* sentence : stretch.original)
                    if (speak_of({sentence}, group) && !speak_of(counterparts(*sentence), group) &&
                        std::ranges::find(gone_here, sentence->text) == gone_here.end())
                        gone_here.push_back(sentence->text);
        }
        // Decided after all the groups, since the new one may come later in the list than the one
        // that went.
        if (has_others)
            std::ranges::move(gone_here, std::back_inserter(gone));
    }
    return gone;
}

Items Comparison::swapped_steps() const
{
    const Steps before = steps_in(original.sentences);
    const Steps now = steps_in(variant.sentences);
    const auto share = [](const Items& words, const Items& others) {
        return std::ranges::any_of(words, [&](const std::string& word) {
            return std::ranges::any_of(others,
                                       [&](const std::string& other) { return are_related(word, other); });
        });
    };
    // The steps must cross in both directions, and one word that kept its side is enough to say
    // no. A text without first or later steps shares nothing, so it is never swapped.
    const bool are_swapped = share(before.first, now.later) && share(before.later, now.first) &&
                             !share(before.first, now.first) && !share(before.later, now.later);
    return are_swapped ? Items{text::join({before.first.begin(), before.first.end()}, " ")} : Items();
}

Items Comparison::missing_deciders() const
{
    constexpr std::string_view DECIDING[] = {"decid", "marca", "ajust", "valor", "receta", "indic"};
    constexpr std::string_view PROFESSIONALS[] = {"medic",   "doctor",  "enfermer", "farmac",  "matron",
                                                  "ginecol", "cardiol", "pediatr",  "especia", "dentist",
                                                  "neurol",  "oncol",   "dermat",   "psiqu",   "psicol"};
    // The deciding word and the professional may stand anywhere in the sentence, as both are
    // sought on their own.
    const auto has = [](const Sentence& sentence, const auto& stems) {
        return std::ranges::any_of(stems, [&](std::string_view stem) { return names(sentence, stem); });
    };
    Items found;
    // Any professional in the counterparts will do, even another one. Without counterparts there
    // is none, and the sentence is told as missing.
    for (const Sentence& sentence : original.sentences)
        if (has(sentence, DECIDING) && has(sentence, PROFESSIONALS) &&
            std::ranges::none_of(counterparts(sentence),
                                 [&](const Sentence* other) { return has(*other, PROFESSIONALS); }))
            found.push_back(sentence.text);
    return found;
}

bool Comparison::may_have_become(const Amount& before, const Amount& now) const
{
    const Sentence* known = sentence_of(original, before);
    const Sentence* told = sentence_of(variant, now);
    // Without several stretches, or for an amount outside the sentences of the original, there is
    // no place to check, and the change is let through.
    if (stretches.size() < 2 || !known)
        return true;
    const Sentences places = counterparts(*known);
    // An amount outside the sentences of the variant gives a null pointer, which is not among the
    // places, so the answer is no.
    return std::ranges::find(places, told) != places.end();
}

std::vector<std::pair<Amount, Amount>> Comparison::moved_amounts() const
{
    std::vector<std::pair<Amount, Amount>> found;
    // Asks for more than two common terms and three quarters of the longer sentence, so that the
    // figures belong to one statement. They are read from the single sentences, and their offsets
    // count from there.
    for (const Sentence& sentence : variant.sentences)
        for (const Sentence& other : original.sentences)
            if (may_share(sentence, other, 3) && are_nearly_same(sentence, other, MUCH_ALIKE) &&
                shared(sentence, other) > 2)
                std::ranges::move(
                    compare_figures(read_amounts(other.text), read_amounts(sentence.text)).changed,
                    std::back_inserter(found));
    return found;
}

std::vector<std::pair<Amount, Amount>> Comparison::amounts_changed_in_place() const
{
    std::vector<std::pair<Amount, Amount>> found;
    // A single stretch sets no place apart from another.
    if (stretches.size() < 2)
        return found;
    // Counts by value over a whole text, so that another way of writing the same amount counts
    // too.
    const auto count = [](const std::vector<Amount>& amounts, const Amount& amount) {
        return std::ranges::count_if(amounts,
                                     [&](const Amount& other) { return has_same_value(other, amount); });
    };
    for (const Stretch& stretch : stretches) {
        // What is said of the same thing may stand in the sentence before or behind.
        Sentences around;
        // The pointers of the stretch must lead into original.sentences, as the distance between
        // them tells the neighbours.
        for (const Sentence& sentence : original.sentences)
            if (std::ranges::any_of(stretch.original,
                                    [&](const Sentence* same) { return std::abs(same - &sentence) <= 1; }))
                around.push_back(&sentence);
        const auto changed =
            compare_figures(read_amounts(joined(around)), read_amounts(joined(stretch.variant))).changed;
        // The joined sentences may pair figures of different things. Therefore one sentence with
        // the old figure and one with the new must have at least one term in common.
        const auto say_it_of_one_thing = [&](const Amount& before, const Amount& now) {
            return std::ranges::any_of(around, [&](const Sentence* known) {
                return known->text.find(before.text) != std::string::npos &&
                       std::ranges::any_of(stretch.variant, [&](const Sentence* told) {
                           return told->text.find(now.text) != std::string::npos && shared(*known, *told) > 0;
                       });
            });
        };
        // If it is only said of something else, it is as often in both.
        for (const auto& [before, now] : changed)
            if (count(variant.amounts, before) < count(original.amounts, before) &&
                count(variant.amounts, now) > count(original.amounts, now) &&
                say_it_of_one_thing(before, now))
                found.emplace_back(before, now);
    }
    return found;
}

std::ptrdiff_t Comparison::denials_in_original() const
{
    // Counts sentences, so two denials in one of them are one.
    return std::ranges::count_if(original.sentences, &Sentence::denies);
}

bool Comparison::variant_denies() const
{
    return std::ranges::any_of(variant.sentences, &Sentence::denies);
}

// What is told as lost comes from the list, while the flag, which milder words also set, decides
// whether something like it is left.
Differences Comparison::lost(Items Sentence::*what, bool Sentence::*has, const auto& is_kept) const
{
    Differences found;
    const bool has_none =
        std::ranges::none_of(variant.sentences, [&](const Sentence& sentence) { return sentence.*has; });
    for (const Sentence& sentence : original.sentences) {
        if ((sentence.*what).empty() || is_kept(sentence))
            continue;
        // With a sentence like it, that one or a neighbour must have the flag. Without one, the
        // words are lost only if no sentence of the variant has it, and the place is then null.
        const Sentence* place = most_like(sentence);
        if (!place ? has_none : !stands_near(*place, has))
            for (const std::string& words : sentence.*what)
                found.push_back({words, &sentence, place});
    }
    return found;
}

const Sentence* Comparison::most_like(const Sentence& sentence) const
{
    const Sentence* best = nullptr;
    double most = ALIKE;
    for (const Sentence& other : variant.sentences) {
        const double like = may_share(sentence, other, 1) ? likeness(sentence, other) : 0;
        // The first sentence may have exactly 0.5; after it only a greater likeness replaces the
        // best, so the earliest of equals stays. The result is null if none gets that far.
        if (like >= most && (!best || like > most)) {
            best = &other;
            most = like;
        }
    }
    return best;
}

// What is lost in one sentence may stand in the next.
bool Comparison::stands_near(const Sentence& place, bool Sentence::*has) const
{
    // The place must be an element of variant.sentences, as its index comes from the address. The
    // bounds cut the three sentences at the edges of the text.
    const auto index = &place - variant.sentences.data();
    for (auto near = std::max<std::ptrdiff_t>(index - 1, 0);
         near < std::min(index + 2, std::ssize(variant.sentences)); ++near)
        if (variant.sentences[static_cast<std::size_t>(near)].*has)
            return true;
    return false;
}

}
