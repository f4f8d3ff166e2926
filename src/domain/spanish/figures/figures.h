#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor
{

// A number in a text. The places count bytes.
struct Figure {
    std::string text;
    double value = 0;
    std::size_t start = 0;
    std::size_t end = 0;
    bool percent = false;
    // Nine at most.
    std::uint8_t decimals = 0;
};

// "1.234,5" as Spanish writes it, or "1,234.5" with point_decimal. Digits that belong to a name, such as
// those of "B12" and "COVID-19", are none.
std::vector<Figure> find_figures(std::string_view text, bool point_decimal);

bool is_year(const Figure& figure);
// The 95 of "IC 95 %" and of "95% CI" tells how sure a result is, and is none itself.
bool is_confidence_level(std::string_view text, const Figure& figure);

}
