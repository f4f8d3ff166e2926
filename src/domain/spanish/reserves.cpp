/*
 * Finds the phrases that weaken a sentence, given as small words without accents. doubts() cuts
 * the wanted kinds from the front of a table sorted by kind; find_doubts() tries each of these
 * phrases at every word until stands() matches and is_sure() has no objection. The phrases handed
 * out are views of constant tables, so they stay valid for the whole run.
 */
#include "domain/spanish/reserves.h"

#include "core/text.h"

#include <algorithm>
#include <array>

namespace vellamor::reserves
{

namespace
{

using enum Doubt;

struct Entry {
    Doubt doubt;
    std::string_view phrase;
};

// In the order of their kinds.
constexpr Entry DOUBTS[] = {
    {GUESS, "quiza"},
    {GUESS, "quizas"},
    {GUESS, "tal vez"},
    {GUESS, "a lo mejor"},
    {GUESS, "probablemente"},
    {GUESS, "posiblemente"},
    {GUESS, "es probable"},
    {GUESS, "es posible"},
    {GUESS, "puede que"},
    {GUESS, "podria"},
    {GUESS, "podrian"},
    {GUESS, "parece"},
    {GUESS, "parecen"},
    {GUESS, "al parecer"},
    {GUESS, "sugiere"},
    {GUESS, "sugieren"},
    {GUESS, "apunta a"},
    {GUESS, "apuntan a"},
    {UNKNOWN, "no esta claro"},
    {UNKNOWN, "no esta demostrado"},
    {UNKNOWN, "no se sabe"},
    {UNKNOWN, "no sabemos"},
    {UNKNOWN, "aun no"},
    {UNKNOWN, "todavia no"},
    {UNKNOWN, "evidencia limitada"},
    {UNKNOWN, "hasta donde sabemos"},
    {POSSIBLE, "puede"},
    {POSSIBLE, "pueden"},
    {POSSIBLE, "se asocia"},
    {POSSIBLE, "se asocian"},
    {POSSIBLE, "tiende"},
    {POSSIBLE, "tienden"},
    {SOME, "algunos"},
    {SOME, "algunas"},
    {SOME, "ciertos"},
    {SOME, "ciertas"},
    {SOME, "a veces"},
    {SOME, "en ocasiones"},
    {SOME, "de media"},
    {SOME, "asociacion"},
    {SOME, "observacionales"},
    {SOME, "hay pacientes"},
    {SOME, "hay personas"},
    {SOME, "hay gente"},
    {MOSTLY, "posible"},
    {MOSTLY, "probable"},
    {MOSTLY, "suele"},
    {MOSTLY, "suelen"},
    {MOSTLY, "en general"},
    {MOSTLY, "por lo general"},
    {MOSTLY, "generalmente"},
    {MOSTLY, "normalmente"},
    {MOSTLY, "habitualmente"},
    {MOSTLY, "a menudo"},
    {MOSTLY, "con frecuencia"},
    {MOSTLY, "la mayoria"},
    {MOSTLY, "casi"},
    {MOSTLY, "aproximadamente"},
    {MOSTLY, "alrededor de"},
    {MOSTLY, "en torno a"},
    {MOSTLY, "mas o menos"},
    {MOSTLY, "no siempre"},
    {MOSTLY, "no todos"},
    {MOSTLY, "no todas"},
    {MOSTLY, "rara vez"},
};
// doubts() searches by halves and takes everything up to a kind as one run. A phrase put among the
// wrong kind would spoil both, so it doesn't compile.
static_assert(std::ranges::is_sorted(DOUBTS, {}, &Entry::doubt));

// The same phrases in the same order without their kinds, as a span of phrases needs them side by
// side. A place in DOUBTS is therefore valid here too.
constexpr auto DOUBTING = [] {
    std::array<std::string_view, std::size(DOUBTS)> phrases;
    std::ranges::transform(DOUBTS, phrases.begin(), &Entry::phrase);
    return phrases;
}();

// NEGATIONS and CONDITIONS are spans over these arrays and own nothing themselves.
constexpr std::string_view negations[] = {"no",      "nunca",   "jamas", "ni",   "tampoco", "ningun",
                                          "ninguna", "ninguno", "nadie", "nada", "sin"};
constexpr std::string_view conditions[] = {
    "si",          "salvo",    "excepto",     "siempre que",  "siempre y cuando",
    "a menos que", "solo si",  "solo en",     "a no ser que", "en caso de",
    "cuando",      "mientras", "solo cuando", "unicamente",   "con la excepcion",
    "depende",     "aunque"};

// `at` must be a place within `words`. The first test is only a quick sieve: "no" passes it for
// "no se sabe" and for "normalmente", and the comparison of whole words then decides. The length
// is checked before it, so a phrase that would run past the sentence's end doesn't match.
bool stands(const std::vector<std::string>& words, std::size_t at, std::string_view phrase)
{
    // Most don't begin alike, and there are many of them.
    if (!phrase.starts_with(words[at]))
        return false;
    const auto parts = text::split(phrase, ' ');
    return at + parts.size() <= words.size() &&
           std::equal(parts.begin(), parts.end(), words.begin() + static_cast<std::ptrdiff_t>(at));
}

bool is_one_of(std::string_view word, Phrases words)
{
    return std::ranges::find(words, word) != words.end();
}

// "Se puede", "ya puede volver", "más de lo que parece", "se parece a la gripe".
bool is_sure(const std::vector<std::string>& words, std::size_t at)
{
    constexpr std::string_view ALLOWED[] = {
        "volver",   "ir",    "tomar", "usar", "comer",  "beber", "hacer",   "seguir", "viajar",   "llevar",
        "conducir", "salir", "darle", "dar",  "elegir", "pedir", "comprar", "nadar",  "ducharse", "entrar"};
    constexpr std::string_view COMPARED[] = {"a", "al", "en", "mucho", "poco", "mas", "menos"};
    const auto word = [&](std::size_t place) {
        // Any place outside the sentence gives an empty word. That covers `at - 1` for the first
        // word as well, since the unsigned number wraps round to a huge one.
        return place < words.size() ? std::string_view(words[place]) : std::string_view();
    };
    const std::string_view before = word(at - 1);
    // "de lo que parece" is recognised by "que" with a word in "l" before it, and "se parece a" by
    // what follows.
    if (word(at).starts_with("parec"))
        return (before == "que" && word(at - 2).starts_with("l")) ||
               (before == "se" && is_one_of(word(at + 1), COMPARED));
    // "ya puede volver" is sure because of the next word. "podria volver" begins otherwise and
    // remains a doubt.
    return word(at).starts_with("pued") && (before == "se" || is_one_of(word(at + 1), ALLOWED));
}

}

const Phrases NEGATIONS = negations;
const Phrases CONDITIONS = conditions;

Phrases doubts(Doubt last)
{
    // Points behind the last phrase of that kind: GUESS gives the first 18 phrases, UNKNOWN the
    // first 26 and MOSTLY the whole table.
    const auto* const end = std::ranges::upper_bound(DOUBTS, last, {}, &Entry::doubt);
    return Phrases(DOUBTING).first(static_cast<std::size_t>(end - std::begin(DOUBTS)));
}

// The result follows the table and not the sentence. Phrases may overlap: with POSSIBLE, "puede
// que" yields both itself and "puede".
std::vector<std::string_view> find_doubts(const std::vector<std::string>& words, Doubt last)
{
    std::vector<std::string_view> found;
    for (const std::string_view phrase : doubts(last))
        for (std::size_t at = 0; at < words.size(); ++at)
            if (stands(words, at, phrase) && !is_sure(words, at)) {
                // One hit is enough, so a phrase is reported once however often it stands there. A
                // place that is_sure() dismisses doesn't end the search, as a later one may still
                // doubt.
                found.push_back(phrase);
                break;
            }
    return found;
}

}
