#include "evidence/claims/effects.h"

#include "core/text.h"
#include "evidence/claims/phrases.h"
#include "evidence/sources/texts.h"

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

// A blank at the end stands for a whole word.
constexpr std::string_view FALLS[] = {
    "reduc",     "reduj",    "disminu", "descien",  "descend",   "baja ",    "bajan ",   "menor ",
    "menos ",    "previen",  "protege", "evita ",   "evitan ",   "restric",  "deja de ", "dejar de ",
    "falta de ", "deficien", "decreas", "declin",   "diminish",  "lower",    "fewer ",   "less ",
    "fell ",     "fall ",    "falls ",  "prevents", "prevented", "protects", "protecti", "cessation",
    "quitting",  "absence",  "lack ",   "halved "};
constexpr std::string_view RISES[] = {"causa ",   "causan ",     "provoca", "caused ",  "causes ", "induce",
                                      "aument",   "increment",   "sube ",   "suben ",   "subio ",  "eleva",
                                      "mayor ",   "mas riesgo",  "increas", "rais",     "rose ",   "higher ",
                                      "greater ", "more likely", "duplica", "triplica", "doubl",   "tripl"};
constexpr std::string_view WORSE[] = {"empeor", "worse", "impair"};
constexpr std::string_view BETTER[] = {"mejor", "improv", "better "};
constexpr std::string_view NO_FALLS[] = {"menos de ", "less than ", "lower than ", "lower limit"};
constexpr std::string_view NEGATIONS[] = {"no ",  "ni ",      "tampoco ", "not ",
                                          "nor ", "neither ", "sin ",     "without "};
constexpr std::string_view CLAUSES[] = {"but ", "pero ", "although ", "aunque ", "whereas ", "mientras "};
constexpr std::string_view NO_NEGATIONS[] = {"no solo ", "not only "};

}

Effect effect_in(std::string_view sentence, Measure measure)
{
    const bool is_amount = measure == Measure::AMOUNT;
    // How many words a "no" reaches, within its clause.
    constexpr std::size_t REACH = 8;
    const std::string text = folded(sentence) + " ";
    bool is_said = false;
    bool is_against = false;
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
        const bool falls = begins_with(is_amount ? Phrases(FALLS) : WORSE) && !begins_with(NO_FALLS);
        if (!falls && !begins_with(is_amount ? Phrases(RISES) : BETTER))
            continue;
        if (since_negation < REACH)
            return Effect::NONE;
        is_said = true;
        is_against = is_against != falls;
    }
    return !is_said ? Effect::UNSAID : is_against ? Effect::AGAINST : Effect::ALONG;
}

}
