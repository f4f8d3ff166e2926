/*
 * Splits a text into sentences and marks, word by word, what each denies, doubts or limits, so
 * that two texts can be compared. Every sentence gets a Reader of its own. Its constructor brings
 * the words to small letters without accents, notes the punctuation between them and joins lists
 * that end in "ni". Only then can the walk over the words tell what is denied, since it looks back
 * and ahead as far as these marks let it. Fixed phrases then give the doubts, limits and
 * conditions. The tables are matched against the plain words, so their entries carry no accents.
 */
#include "domain/spanish/rewritings/compared_text.h"

#include "core/text.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/reserves.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>

namespace vellamor::compared
{

namespace
{

using Words = std::vector<std::string>;
using Phrases = std::span<const std::string_view>;
using reserves::Doubt;

// Others say no with another word.
constexpr std::string_view DENYING_STEMS[] = {"evit",    "inutil",     "inefica",     "prohib",  "imposible",
                                              "mentira", "desaconsej", "contraindic", "descart", "fals",
                                              "mito",    "bulo",       "apenas"};
// "Un año sí y otro no", "si te duele o no".
constexpr std::string_view CHOOSING[] = {"otro", "otra", "o", "que", "por"};
// What all that stands before them is.
constexpr std::string_view REFUTING_STEMS[] = {"mentira", "fals", "mito", "bulo", "inutil", "prohib"};
// Beyond these, another thing is said.
constexpr std::string_view BORDERS[] = {"pero", "sino", "aunque", "porque", "y",
                                        "asi",  "si",   "cuando", "salvo"};
// A denial bears on the seven words behind it at most. Looking ahead from a word, stands_denied
// goes as far as the sixth.
constexpr std::size_t REACH = 7;

// They keep a text from being sure, though none of them has to stay.
constexpr std::string_view MILD_DOUBTS[] = {
    "apunta",    "apuntan",    "relacion",       "algun",         "alguna",  "hay quien", "hay casos",
    "muchos",    "muchas",     "lo normal",      "lo habitual",   "unos",    "unas",      "hay riesgo",
    "raro",      "raros",      "raras",          "existe riesgo", "se cree", "se piensa", "creemos",
    "frecuente", "frecuentes", "pocos estudios", "hay que ver"};

// Besides conditions.
constexpr std::string_view LIMITS[] = {
    "solo",           "bajo supervision", "con supervision",  "con indicacion",
    "en adultos",     "en ninos",         "en los ninos",     "en mujeres",
    "en embarazadas", "en personas con",  "en pacientes con", "en mayores de",
    "en menores de",  "mayores de",       "menores de",       "antes de",
    "hasta que"};
// Nothing enters limits from this table, it only sets is_limited. Losing one of these is therefore
// not told as a lost limit, while finding one in the other text can make up for a limit that went.
constexpr std::string_view MILD_LIMITS[] = {
    "despues de", "tras",       "durante",     "quien",        "quienes",    "embarazada", "embarazadas",
    "estando",    "en hombres", "en personas", "en pacientes", "en mayores", "en bebes",   "en los",
    "en las",     "para los",   "para las",    "a los que",    "a las que",  "los que",    "las que",
    "con receta", "consultar",  "consultarlo", "el resto",     "los demas",  "las demas",  "menos en",
    "menos si",   "desde",      "hasta",       "a partir de"};
// What follows these, up to the next comma, is the condition.
constexpr std::string_view BINDING[] = {"si",
                                        "cuando",
                                        "salvo",
                                        "excepto",
                                        "solo",
                                        "quien",
                                        "siempre que",
                                        "en personas con",
                                        "en pacientes con",
                                        "en mayores de",
                                        "en menores de",
                                        "en mujeres",
                                        "en embarazadas",
                                        "en adultos",
                                        "en ninos"};

bool begins_like(std::string_view word, Phrases stems)
{
    return std::ranges::any_of(stems, [&](std::string_view stem) { return word.starts_with(stem); });
}

// "No está demostrado que ayude" denies the help.
bool tells_of_evidence(std::string_view word)
{
    // A denied one of these makes the sentence unsure. They are kept out of the terms, so that the
    // sentence is compared by what it says of the help and not by the talk of proof.
    constexpr std::string_view STEMS[] = {"demostr", "demuestr", "prueba", "probad",
                                          "visto",   "claro",    "confirm"};
    return std::ranges::any_of(STEMS, [&](std::string_view stem) { return word.starts_with(stem); });
}

// Reads one sentence and serves once, since read moves the result out. The words, parted, denied
// and denials all share one index.
class Reader
{
public:
    explicit Reader(std::string_view sentence)
    {
        result.text = sentence;
        result.words = words_of(sentence);
        std::string_view rest = sentence;
        for (const std::string_view word : text::words(sentence)) {
            // The gap is measured between pointers, so text::words has to give views into the
            // sentence itself, in their order.
            const auto start = static_cast<std::size_t>(word.data() - rest.data());
            // Where a comma or a bracket parts them.
            parted.push_back(rest.substr(0, start).find_first_of(",;:()?") != std::string_view::npos);
            rest = rest.substr(start + word.size());
            // "Sí ayuda" sets no condition.
            words.push_back(text::lower(word) == "sí" ? "sí" : claims::lower_without_marks(word));
        }
        asks = sentence.find("?") != std::string_view::npos;
        // Needs all the words and their marks, and has to come before read, which asks parted how
        // far a denial reaches.
        join_denied_lists();
    }

    Sentence read()
    {
        bool after_denial = false;
        for (std::size_t index = 0; index < words.size(); ++index) {
            const bool is_denied = stands_denied(index);
            result.denied.push_back(is_denied);
            const bool is_denial = is_denial_at(index);
            result.denies = result.denies || is_denial;
            result.denials.push_back(is_denial && !goes_on_denying(index));
            denies_evidence = denies_evidence || (is_denied && tells_of_evidence(words[index]));
            if (!is_denial && !spoken::is_stop_word(words[index]) && !spoken::is_number(words[index]) &&
                !tells_of_evidence(words[index]))
                result.terms.push_back(
                    {words[index], is_denied, is_denied && std::exchange(after_denial, false)});
            // Set after the term is stored, so that "evita" doesn't follow itself. The exchange
            // above runs only for a denied term: in "no tomes alcohol", "tomes" takes the mark and
            // "alcohol" is denied without it.
            after_denial = after_denial || is_denial || begins_like(words[index], DENYING_STEMS);
        }
        // One bit for the first three bytes of each term. As are_related asks for three shared
        // bytes, related terms set the same bit. Two terms that begin alike set only one between
        // them.
        for (const Term& term : result.terms)
            result.beginnings.set(std::hash<std::string_view>()(std::string_view(term.word).substr(0, 3)) %
                                  result.beginnings.size());
        // What enters doubts can be told as lost. The wider is_unsure also counts milder words and
        // denied evidence, and serves to see whether some doubt is left.
        for (const std::string_view doubt : reserves::find_doubts(words, Doubt::SOME))
            result.doubts.emplace_back(doubt);
        result.limits = find(reserves::CONDITIONS);
        std::ranges::move(find(LIMITS), std::back_inserter(result.limits));
        result.asks = asks;
        result.is_unsure = !reserves::find_doubts(words, Doubt::MOSTLY).empty() ||
                           !find(MILD_DOUBTS).empty() || denies_evidence;
        result.is_limited = !result.limits.empty() || !find(MILD_LIMITS).empty() || asks;
        // Conditions may overlap, as in "solo si tomas …", and then the same word is entered
        // twice.
        for (std::size_t index = 0; index < words.size(); ++index)
            if (const std::size_t length = binding_at(index))
                read_condition(index + length);
        return std::move(result);
    }

private:
    // "No ponga hielo, pasta ni aceite" denies all three.
    void join_denied_lists()
    {
        // In the example "ni" is word 4 and "no" word 0. The walk back from 4 finds the denial and
        // clears the marks of words 1 to 3, so the comma before "pasta" no longer stops it. A "ni"
        // that itself stands behind a mark joins nothing.
        for (std::size_t last = 1; last < words.size(); ++last)
            for (std::size_t first = last; words[last] == "ni" && !parted[last] && first-- > 0;) {
                if (last - first > REACH || spoken::is_one_of(words[first], BORDERS))
                    break;
                if (is_denial_at(first)) {
                    std::fill(parted.begin() + static_cast<std::ptrdiff_t>(first) + 1,
                              parted.begin() + static_cast<std::ptrdiff_t>(last), false);
                    break;
                }
            }
    }

    // The length is also written when the phrase then fails: for the word "si", "siempre que"
    // passes the first check, sets 2 and is refused by the full comparison. Read it only after a
    // yes.
    bool stands(std::size_t index, std::string_view phrase, std::size_t& length) const
    {
        // Most don't begin alike, and there are many of them.
        if (!phrase.starts_with(words[index]))
            return false;
        const auto parts = text::split(phrase, ' ');
        length = parts.size();
        return index + length <= words.size() &&
               std::equal(parts.begin(), parts.end(), words.begin() + static_cast<std::ptrdiff_t>(index));
    }

    // Gives a phrase once at most, in the order of the table and not of the sentence.
    std::vector<std::string> find(Phrases phrases) const
    {
        std::vector<std::string> found;
        std::size_t length = 0;
        for (const std::string_view phrase : phrases)
            for (std::size_t index = 0; index < words.size(); ++index)
                if (stands(index, phrase, length)) {
                    found.emplace_back(phrase);
                    break;
                }
        return found;
    }

    // The length of the longest phrase that begins here, or 0, so that the condition is read from
    // behind the whole phrase.
    std::size_t binding_at(std::size_t index) const
    {
        std::size_t length = 0;
        std::size_t longest = 0;
        for (const std::string_view phrase : BINDING)
            if (stands(index, phrase, length))
                longest = std::max(longest, length);
        return longest;
    }

    void read_condition(std::size_t index)
    {
        // The first word is read even behind a comma; from the second on, a mark ends the
        // condition. An index at the end of the sentence reads nothing.
        for (std::size_t first = index; index < words.size() && (index == first || !parted[index]); ++index)
            if (!spoken::is_stop_word(words[index]) && !spoken::is_number(words[index]))
                result.limited_to.push_back(words[index]);
    }

    // "Nada de alcohol" denies it, "no sirve de nada" says no more than "no sirve".
    bool is_denial_at(std::size_t index) const
    {
        return spoken::is_one_of(words[index], reserves::NEGATIONS) &&
               (words[index] != "nada" || (index + 1 < words.size() && words[index + 1] == "de"));
    }

    // As the "nunca" of "no salgas nunca" and the "ni" of "no tiene fiebre ni tos". "No: …" denies what was
    // said before.
    bool goes_on_denying(std::size_t index) const
    {
        // These two begin a denial of their own, save among the first two words with a mark
        // behind. Such a "No:" still makes denies true, but gets false in denials.
        if (words[index] == "no" || words[index] == "sin")
            return index < 2 && index + 1 < words.size() && parted[index + 1];
        // The mark before word n is parted[n], so the walk back stops at the first one. Unlike
        // stands_denied, it goes past the BORDERS.
        for (std::size_t back = 1; back <= std::min(index, REACH) && !parted[index - back + 1]; ++back)
            if (is_denial_at(index - back))
                return true;
        return false;
    }

    // "No es ninguna enfermedad" denies once. "No está prohibido tomarlo" doesn't deny, and "no lo tomes sin
    // preguntar" doesn't forbid it.
    bool stands_denied(std::size_t index) const
    {
        // Several denials count as one, while each denying stem turns the sense round. "Evita el
        // alcohol" has a turn and no denial, so "alcohol" is denied. In "no está prohibido
        // tomarlo" both are true, and "tomarlo" is not.
        bool has_denial = false;
        bool is_turned = false;
        for (std::size_t back = 1; back <= std::min(index, REACH) && !parted[index - back + 1]; ++back) {
            const std::string& word = words[index - back];
            if (spoken::is_one_of(word, BORDERS))
                break;
            has_denial |= is_denial_at(index - back);
            is_turned ^= begins_like(word, DENYING_STEMS);
        }
        bool is_denied = has_denial != is_turned;
        // What stands behind may still change the answer. The closing "no" is tested before the
        // mark that parts it, or the loop would break off at the comma.
        for (std::size_t next = index + 1; next < std::min(words.size(), index + REACH); ++next) {
            // "Alcohol, no."
            const bool is_last = next + 1 == words.size() || parted[next + 1];
            if (!is_denied && is_last && words[next] == "no" && !spoken::is_one_of(words[next - 1], CHOOSING))
                return true;
            if (parted[next])
                break;
            // In "que cura es mentira" nothing before "cura" denies it, so the "mentira" behind
            // does. With a denial before the word, this step is skipped.
            if (!has_denial && begins_like(words[next], REFUTING_STEMS))
                return !is_denied;
            is_denied = is_denied && words[next] != "sin";
        }
        return is_denied;
    }

    Words words;
    // Whether a mark stands before the word of that index. Some are cleared by join_denied_lists.
    std::vector<bool> parted;
    bool asks = false;
    bool denies_evidence = false;
    Sentence result;
};

}

Text read(std::string_view text)
{
    Text sentences;
    std::size_t end = 0;
    for (const prose::Sentence& sentence : prose::sentences(text)) {
        // Searched from the end of the last sentence, so that a repeated one gets its own place.
        // It has to stand in the text just as prose::sentences gives it.
        const std::size_t start = text.find(sentence.text, end);
        sentences.push_back(Reader(sentence.text).read());
        // A line break anywhere in the gap is enough. Before the first sentence the gap is what
        // precedes it, so without a break there it begins no paragraph.
        sentences.back().begins_paragraph = text.substr(end, start - end).find('\n') != text.npos;
        end = start + sentence.text.size();
    }
    return sentences;
}

std::vector<std::string> words_of(std::string_view text)
{
    std::vector<std::string> words;
    for (const std::string_view word : text::words(text))
        words.push_back(claims::lower_without_marks(word));
    return words;
}

bool are_related(std::string_view a, std::string_view b)
{
    // "Sustituye" and "sustituir" share 7 of 9 bytes: 70 >= 54, and 2 are left over. "Contar" and
    // "consumo" share 3, and 30 < 36 parts them. A word of fewer than three bytes is not even
    // related to itself.
    const auto shared = static_cast<std::size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
    const std::size_t shorter = std::min(a.size(), b.size());
    return shared >= 3 && shared * 10 >= shorter * 6 && std::max(a.size(), b.size()) - shared <= 6;
}

bool speaks_of(const Sentence& sentence, std::string_view word)
{
    return std::ranges::any_of(sentence.terms,
                               [&](const Term& term) { return are_related(term.word, word); });
}

}
