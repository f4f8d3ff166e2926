#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>

namespace vellamor::library
{

// How long a search is left alone that has failed before so many times in a row: five minutes at first, a day
// at most.
constexpr std::chrono::minutes next_pause(std::uint32_t failures)
{
    constexpr std::uint32_t MOST_DOUBLINGS = 12;
    return std::min(std::chrono::minutes(5) * (1 << std::min(failures, MOST_DOUBLINGS)),
                    std::chrono::minutes(std::chrono::days(1)));
}

using Moment = std::chrono::sys_time<std::chrono::nanoseconds>;

// What was noted while the computer's clock was ahead may lie years away. It delays nothing.
constexpr bool has_passed(std::chrono::hours pause, Moment since, Moment now)
{
    return now < since || now - since >= pause;
}

// The same for the moment after such a pause.
constexpr bool is_to_come(Moment next, Moment now)
{
    constexpr std::chrono::days LONGEST_PAUSE{2};
    return now < next && next - now < LONGEST_PAUSE;
}

}
