#pragma once

#include "domain/records/variant_check.h"

// Scripts, publications and the editing assistant ask whether a text that was made from another still says
// the same.
namespace vellamor
{

// In the order of the text: "un 3,5 % en 2024" has "3.5%" and "2024".
std::vector<std::string> extract_figures(std::string_view text);

VariantCheck check_variant(std::string_view original, std::string_view variant);

}
