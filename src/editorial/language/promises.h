#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor::editorial
{

// Those that a text has, in the order of the list.
std::vector<std::string> phrases_in(std::string_view text, std::span<const std::string_view> phrases);

// By which words a text promises more than evidence allows. What it asks, refutes or tells people to do
// promises nothing.
struct Promises {
    std::vector<std::string> bait;
    std::vector<std::string> absolutes;
};

Promises promises_of(std::string_view text);

}
