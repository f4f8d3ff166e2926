#pragma once

#include "domain/spanish/figures/number_words.h"
#include "domain/spanish/figures/units.h"
#include "domain/spanish/spoken/phrases.h"

namespace vellamor
{

// What tells of a difference behind its figure: "un 26 % más".
inline constexpr std::string_view DIFFERENCES[] = {
    "mas",    "menos", "mayor",   "menor",    "mayores",  "menores",  "more",     "less",    "lower",
    "higher", "fewer", "greater", "superior", "inferior", "relative", "relativo", "relativa"};
// What may stand between a figure and what it counts.
inline constexpr std::string_view FEW_PASSED[] = {
    "de",  "del", "la",  "el",       "los",      "las",   "of",    "the",
    "all", "our", "una", "un",       "todos",    "todas", "risk",  "riesgo",
    "sus", "in",  "en",  "nuestros", "nuestras", "estas", "estos", "those"};

using spoken::is_one_of;

// A text with figures, word by word, as spoken::plain_letters gives them. Before its beginning and behind its
// end the words are empty.
struct FigureWords {
    FigureWords(std::string_view text, TextLanguage language);

    std::string_view operator[](std::size_t at) const;
    std::string_view before(std::size_t at, std::size_t distance = 1) const;

    std::optional<ReadNumber> number(std::size_t at) const;
    std::optional<Unit> unit(std::size_t at) const;
    bool is_year(std::size_t at) const;
    // "1200 participantes", "500 older adults"
    std::optional<Unit> people_near(std::size_t at) const;

    std::string_view text;
    TextLanguage language;
    std::vector<FigureToken> tokens;
};

}
