#include "evidence/claims/effects.h"

#include "core/text.h"
#include "domain/claims/phrases.h"
#include "evidence/sources/texts.h"

#include <algorithm>

namespace vellamor::evidence
{

using namespace claims;

namespace
{

// In all lists a blank at the end stands for a whole word.
constexpr std::string_view FALLS[] = {
    "reduc",     "reduj",     "disminu",  "descien", "descend", "baja ",    "bajan ",    "menor ",
    "menos ",    "acort",     "previen",  "protege", "evita ",  "evitan ",  "restric",   "deja de ",
    "dejar de ", "falta de ", "deficien", "decreas", "declin",  "diminish", "lower",     "fewer ",
    "less ",     "fell ",     "fall ",    "falls ",  "short",   "prevents", "prevented", "protects",
    "protecti",  "cessation", "quitting", "invers",  "absence", "lack ",    "halved "};
constexpr std::string_view RISES[] = {
    "causa ", "causan ", "provoca",    "aument",      "increment", "sube ",   "suben ",  "subio ", "eleva",
    "mayor ", "alarga",  "mas riesgo", "duplica",     "triplica",  "caused ", "causes ", "induce", "increas",
    "rais",   "rose ",   "higher ",    "more likely", "prolong",   "doubl",   "tripl"};
constexpr std::string_view WORSE[] = {"empeor", "worse", "impair"};
constexpr std::string_view BETTER[] = {"mejor", "improv", "better "};
constexpr std::string_view FAILS[] = {"ineficaz", "inutil", "ineffective", "useless"};
constexpr std::string_view WORKS[] = {
    "eficaz",  "eficaces", "efectiv",   "cura ",      "curan ",    "previen",   "evita ",
    "evitan ", "protege",  "sirve",     "funciona",   "effective", "cure ",     "cures ",
    "cured ",  "prevent ", "prevents ", "prevented ", "protect ",  "protects ", "protected "};
constexpr std::string_view NO_FALLS[] = {"menos de ", "less than ", "lower than ", "lower limit",
                                         "short-term"};
// They say something only behind a "no".
constexpr std::string_view ANY_EFFECT[] = {"efecto", "beneficio", "effect ", "effects ", "affect", "benefit"};
constexpr std::string_view NEGATIONS[] = {"no ",  "ni ",      "tampoco ", "not ",
                                          "nor ", "neither ", "sin ",     "without "};
constexpr std::string_view NO_NEGATIONS[] = {"no solo ", "not only "};
constexpr std::string_view CLAUSES[] = {"but ", "pero ", "although ", "aunque ", "whereas ", "mientras "};

struct Scale {
    Phrases down;
    Phrases up;
};

Scale scale_of(Measure measure)
{
    switch (measure) {
    case Measure::AMOUNT:
        return {FALLS, RISES};
    case Measure::QUALITY:
        return {WORSE, BETTER};
    case Measure::EFFICACY:
        break;
    }
    return {FAILS, WORKS};
}

}

Effect effect_in(std::string_view sentence, Measure measure)
{
    // How many words a "no" reaches, within its clause.
    constexpr std::size_t REACH = 8;
    const Scale scale = scale_of(measure);
    const std::string text = folded(sentence) + " ";
    Effect effect = Effect::UNSAID;
    std::size_t since_negation = REACH;
    std::size_t end = 0;
    for (const std::string_view word : text::words(text)) {
        const auto start = static_cast<std::size_t>(word.data() - text.data());
        const std::string_view rest = std::string_view(text).substr(start);
        const auto begins_with = [&](Phrases phrases) {
            return std::ranges::any_of(phrases,
                                       [&](std::string_view phrase) { return rest.starts_with(phrase); });
        };
        const bool is_new_clause =
            begins_with(CLAUSES) ||
            std::string_view(text).substr(end, start - end).find_first_of(",;:.()") != text.npos;
        end = start + word.size();
        since_negation = is_new_clause ? REACH : since_negation + 1;
        if (begins_with(NEGATIONS) && !begins_with(NO_NEGATIONS))
            since_negation = 0;
        const bool is_denied = since_negation < REACH;
        const bool is_down = begins_with(scale.down) && !begins_with(NO_FALLS);
        const bool is_told = is_down || begins_with(scale.up);
        if (is_denied && (is_told || begins_with(ANY_EFFECT)))
            effect = effect == Effect::UNSAID ? Effect::NONE : effect;
        else if (is_told)
            effect = (effect == Effect::AGAINST) != is_down ? Effect::AGAINST : Effect::ALONG;
    }
    return effect;
}

}
