#pragma once

#include <string_view>
#include <vector>

namespace vellamor::claims
{

// As claims are made of them. Unlike for prose::sentences, a stop ends one whatever follows it: what is said
// in two sentences is claimed twice.
std::vector<std::string_view> split_sentences(std::string_view text);

}
