#pragma once

#include "domain/spanish/figures/amounts.h"
#include "domain/spanish/figures/figure_words.h"

namespace vellamor
{

struct Part {
    double percent = 0;
    // How many words it takes.
    std::size_t length = 0;
};

// "la mitad", "dos tercios", "uno de cada tres", "a quarter of"
std::optional<Part> part_at(const FigureWords& words, std::size_t at);

// What the percentage from `at` to `end` is: shares of people say so in the next words, changes in those
// around.
AmountKind kind_of_share(const FigureWords& words, std::size_t at, std::size_t end);

}
