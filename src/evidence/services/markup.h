#pragma once

#include <string>
#include <string_view>

namespace vellamor::evidence
{

// What stands higher in a text: "9" becomes "⁹", and "th" stays as it is.
std::string raised(std::string_view text);

// The words of a title or abstract with tags in it, on one line: "10<sup>9</sup>/L, p <0,05" becomes "10⁹/L,
// p <0,05".
std::string without_markup(std::string_view text);

std::string on_one_line(std::string_view text);

}
