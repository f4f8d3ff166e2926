#pragma once

#include "domain/spanish/figures/amounts.h"

namespace vellamor::compared
{

// The figures of two texts that should say the same, each with the one that it became. A figure that is only
// told otherwise ("la mitad", "50 %") has not changed.
struct ChangedFigures {
    // "diez minutos" became "diez días".
    std::vector<std::pair<Amount, Amount>> changed;
    // Of which the original has no form.
    std::vector<Amount> added;
    std::vector<Amount> missing;
};

// "Cada ocho horas" and "tres veces al día", "medio vaso" and "100 ml".
bool are_same(const Amount& one, const Amount& other);

ChangedFigures compare_figures(const std::vector<Amount>& original, const std::vector<Amount>& variant);

}
