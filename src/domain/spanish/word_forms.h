#pragma once

#include <string>
#include <string_view>
#include <vector>

// Which written words are forms of one: its number and its gender. All are in small letters without accents.
namespace vellamor::word_forms
{

// The word, and what it may be the plural of: "luces" is "luz".
std::vector<std::string> singulars(const std::string& word);

// "probiótica" and "probiótico", if they have as many letters as that. In short words the last one tells
// more: "peso", "pesa".
bool differ_in_gender(std::string_view one, std::string_view other, std::size_t shortest = 7);

}
