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

}
