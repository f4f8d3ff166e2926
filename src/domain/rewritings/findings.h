#pragma once

#include "domain/records/variant_check.h"

namespace vellamor::compared
{

// What is missing in such a text may only have been left out; in any other it has become something else.
bool is_shortened(std::string_view original, std::string_view variant);

// What single rules find: a changed figure, a lost "no", other people. Marked texts decide what it counts
// (judgement.h). What stands in the original's title needn't stand in its text to be known.
std::vector<VariantWarning> find_changes(std::string_view original, std::string_view variant,
                                         std::string_view title = {});

// Adds to each what of both texts to read again.
void show_sentences(std::vector<VariantWarning>& warnings, std::string_view original,
                    std::string_view variant);

}
