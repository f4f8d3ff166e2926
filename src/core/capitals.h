#pragma once

#include <string>
#include <string_view>

namespace vellamor::text
{

// What readers see in capitals. "µg" stays as it is, since its first letter would become an M.
std::string in_capitals(std::string_view text);

}
