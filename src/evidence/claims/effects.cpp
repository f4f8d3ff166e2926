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
    "reduc",   "reduj",   "disminu", "descien",  "descend", "baja ",        "bajan ",   "menor ",
    "previen", "protege", "evita ",  "evitan ",  "decreas", "menos riesgo", "declin",   "diminish",
    "lower",   "fewer ",  "fell ",   "prevents", "less ",   "protects",     "protecti", "prevented"};
constexpr std::string_view RISES[] = {"aument", "increment", "sube ",      "suben ",     "subio ",
                                      "eleva",  "mayor ",    "mas riesgo", "increas",    "rais",
                                      "rose ",  "higher ",   "greater ",   "more likely"};
constexpr std::string_view NEGATIONS[] = {"no ",  "ni ",      "tampoco ", "not ",
                                          "nor ", "neither ", "sin ",     "without "};
constexpr std::string_view NO_NEGATIONS[] = {"no solo ", "not only "};

}

Effect effect_in(std::string_view sentence)
{
    // How many words a "no" reaches, within its clause.
    constexpr std::size_t REACH = 5;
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
        const bool is_new_clause = text.substr(end, start - end).find_first_of(",;:.()") != text.npos;
        end = start + word.size();
        since_negation = is_new_clause ? REACH : since_negation + 1;
        if (begins_with(NEGATIONS) && !begins_with(NO_NEGATIONS))
            since_negation = 0;
        const bool falls = begins_with(FALLS);
        if (!falls && !begins_with(RISES))
            continue;
        if (since_negation < REACH)
            return Effect::NONE;
        is_said = true;
        is_against = is_against != falls;
    }
    return !is_said ? Effect::UNSAID : is_against ? Effect::AGAINST : Effect::ALONG;
}

}
