#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

// Days of the calendar, written "2026-03-01".
namespace vellamor
{

// Also takes "2026-3-1". Nothing unless it is a real day of the years 0 to 9999.
std::optional<std::chrono::sys_days> parse_date(std::string_view text);
std::string format_date(std::chrono::sys_days day);

}
