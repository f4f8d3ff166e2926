#pragma once

#include <string_view>

namespace vellamor
{

inline constexpr std::string_view APP_VERSION = "1.0.0";

}
