#pragma once

#include "core/pattern.h"

namespace vellamor::privacy
{

// Several numbers in a row, as people dictate them: "seis cinco cuatro, veintiuno, cero nueve".
struct SaidRow {
    Span span;
    std::string digits;
    // "treinta y uno" is one, "cero uno" are two.
    std::size_t numbers = 0;
};

std::vector<SaidRow> said_rows(std::string_view text);

}
