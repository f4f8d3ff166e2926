#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor
{

// The phrases that make the text sound certain. What is part of a doubt or a condition ("siempre que") or
// stands behind a "no" does not.
std::vector<std::string> certain_phrases(std::string_view text, std::span<const std::string_view> phrases);

}
