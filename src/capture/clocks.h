#pragma once

#include "core/time.h"

#include <functional>

namespace vellamor::capture
{

// What the clocks of this computer showed at one moment.
struct Clocks {
    std::chrono::steady_clock::time_point since_boot;
    std::chrono::system_clock::time_point time_of_day;
    // Since the boot too, and this one goes on while the computer sleeps.
    std::chrono::nanoseconds with_sleep{};

    static Clocks now();
};

// Devices stamp what they give with the time of day, which leaps when the computer has slept and when its
// clock is set.
class ClockWatch
{
public:
    struct Leap {
        // When all was well for the last time.
        Deadline at;
        // Nothing when the clock was set.
        std::chrono::nanoseconds slept{};
    };

    explicit ClockWatch(std::function<Clocks()> clocks) : clocks(std::move(clocks)), last(this->clocks()) {}

    // One that nobody has taken yet. All in between count as one.
    std::optional<Leap> leap() const { return leap_until(clocks()); }

    std::optional<Leap> take_leap();

private:
    std::optional<Leap> leap_until(const Clocks& now) const;

    std::function<Clocks()> clocks;
    Clocks last;
};

}
