#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace vellamor::evidence
{

struct Coverage {
    std::size_t matched = 0;
    std::size_t total = 0;
};

// How many of the words that say what a claim is about have a counterpart in a passage, which may be in
// English.
Coverage term_coverage(std::string_view claim, std::string_view passage);

// By which words of both languages are compared: "hipertension" and "hypertension" have the same.
std::string stem_key(std::string_view folded_word);

}
