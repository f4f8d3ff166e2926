#include "capture/clocks.h"

#include <ctime>

namespace vellamor::capture
{

Clocks Clocks::now()
{
    // Whoever is interrupted between two of them would see a leap.
    constexpr std::chrono::milliseconds AT_ONCE{1};
    constexpr int MOST_ATTEMPTS = 10;
    Clocks clocks;
    auto shortest = std::chrono::nanoseconds::max();
    for (int attempt = 0; attempt < MOST_ATTEMPTS && shortest > AT_ONCE; ++attempt) {
        timespec time{};
        const auto since_boot = std::chrono::steady_clock::now();
        ::clock_gettime(CLOCK_BOOTTIME, &time);
        const auto time_of_day = std::chrono::system_clock::now();
        const std::chrono::nanoseconds taken = std::chrono::steady_clock::now() - since_boot;
        if (taken >= shortest)
            continue;
        shortest = taken;
        clocks = {since_boot, time_of_day,
                  std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec)};
    }
    return clocks;
}

std::optional<ClockWatch::Leap> ClockWatch::take_leap()
{
    const Clocks now = clocks();
    const auto leap = leap_until(now);
    last = now;
    return leap;
}

std::optional<ClockWatch::Leap> ClockWatch::leap_until(const Clocks& now) const
{
    // A clock that is set right little by little leaps less.
    constexpr std::chrono::milliseconds LONGEST_JUMP{60};
    const std::chrono::nanoseconds awake = now.since_boot - last.since_boot;
    const std::chrono::nanoseconds passed = now.with_sleep - last.with_sleep;
    const std::chrono::nanoseconds shown = now.time_of_day - last.time_of_day;
    if (passed - awake > LONGEST_JUMP)
        return Leap{.at = last.since_boot, .slept = passed - awake};
    if (std::chrono::abs(shown - passed) > LONGEST_JUMP)
        return Leap{.at = last.since_boot};
    return std::nullopt;
}

}
