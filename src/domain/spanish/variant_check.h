#pragma once

#include "domain/records/variant_check.h"

// Scripts, publications and the editing assistant ask whether a text that was made from another still says
// the same.
namespace vellamor
{

// The figures, drugs and certainties that a title tells and its text doesn't.
std::vector<std::string> told_only_by_title(std::string_view title, std::string_view text);

// Sentence by sentence. What stands in the original's title needn't stand in its text to be known.
VariantCheck check_variant(std::string_view original, std::string_view variant, std::string_view title = {});

}
