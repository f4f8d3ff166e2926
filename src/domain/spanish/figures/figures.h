#pragma once

#include "core/pattern.h"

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

// What has digits and tells no figure: "COVID-19", "VPH 16", "www.salud.es/2023", "doi:10.1000/1".
std::vector<Span> names_with_digits(std::string_view text);

// "1.234,5" as Spanish writes it, or "1,234.5" with point_decimal. Digits that belong to a name or an
// address, such as those of "B12" and "COVID-19", are none.
std::vector<Figure> find_figures(std::string_view text, bool point_decimal);

bool is_year(const Figure& figure);
// The 95 of "IC 95 %" and of "95% CI" tells how sure a result is, and is none itself.
bool is_confidence_level(std::string_view text, const Figure& figure);

}
