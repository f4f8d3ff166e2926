#pragma once

#include <chrono>
#include <string>

namespace vellamor
{

// A moment on the clock that never jumps, until which something may last.
using Deadline = std::chrono::steady_clock::time_point;
inline constexpr Deadline NEVER = Deadline::max();

// The one form of a time stamp: RFC 3339 in UTC, "2026-03-01T09:30:00.25Z", with only the fraction digits
// that it needs.
std::string to_rfc3339(std::chrono::sys_time<std::chrono::nanoseconds> moment);
std::string now_rfc3339();

}
