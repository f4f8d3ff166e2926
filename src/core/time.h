#pragma once

#include <chrono>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

namespace vellamor
{

// A moment on the clock that never jumps, until which something may last.
using Deadline = std::chrono::steady_clock::time_point;
inline constexpr Deadline NEVER = Deadline::max();

// Ends with AppError::cancelled() as soon as a stop is asked for.
void sleep_until(Deadline moment, const std::stop_token& stop);

// The one form of a time stamp: RFC 3339 in UTC, "2026-03-01T09:30:00.25Z", with only the fraction digits
// that it needs.
std::string to_rfc3339(std::chrono::sys_time<std::chrono::nanoseconds> moment);
std::string now_rfc3339();

// Nothing unless the text is one, with whatever offset.
std::optional<std::chrono::sys_time<std::chrono::nanoseconds>> from_rfc3339(std::string_view text);

}
