#pragma once

#include "domain/spanish/figures/figure_words.h"

namespace vellamor
{

// Behind a number that is no amount: of a date, an hour of the day, a telephone number or a name. The same
// place when it is one. The number itself ends at `end`.
std::size_t end_of_label(const FigureWords& words, std::size_t at, std::size_t end);

}
