#pragma once

#include "domain/records/variant_check.h"

// Scripts, publications and the editing assistant ask whether a text that was made from another still says
// the same.
namespace vellamor
{

// In the order of the text: "un 3,5 % en 2024" has "3.5%" and "2024".
std::vector<std::string> extract_figures(std::string_view text);

// Those that the reference doesn't have, each once.
std::vector<std::string> unsupported_figures(std::string_view text, std::string_view reference);
// Such figures as the user writes them: "2,8, 1.299, 40 %".
std::string list_figures(const std::vector<std::string>& figures);

// Sentence by sentence. What stands in the original's title needn't stand in its text to be known.
VariantCheck check_variant(std::string_view original, std::string_view variant, std::string_view title = {});

}
