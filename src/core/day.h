#pragma once

#include <string>
#include <string_view>

// Days of a calendar are written 2026-03-01.
namespace vellamor
{

// That of UTC, as time stamps have it.
std::string today();

// Says nothing of how many days the month has.
bool is_day(std::string_view text);

}
