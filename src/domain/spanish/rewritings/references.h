#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vellamor::compared
{

// What the variant names to be believed, and the original doesn't: "10.1000/182", "García et al.", "estudio
// de Harvard".
std::vector<std::string> new_references(std::string_view original, std::string_view variant);

}
