#pragma once

#include "domain/records/variant_check.h"
#include "domain/spanish/rewritings/comparison.h"

namespace vellamor::compared
{

// What single rules find: a changed figure, a lost "no", other people. Marked texts decide what it counts
// (judgement.h). What stands in the original's title needn't stand in its text to be known. Where a word is
// all that tells of a change, it is only told of these sentences of the original, if any are given.
std::vector<VariantWarning> find_changes(const Comparison& comparison, std::string_view title = {},
                                         const Sentences* doubted = nullptr);

// Adds to each what of both texts to read again, and drops those of which the variant needn't speak.
void show_sentences(std::vector<VariantWarning>& warnings, const Comparison& comparison);

}
