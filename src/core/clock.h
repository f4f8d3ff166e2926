#pragma once

#include "core/time.h"

#include <condition_variable>
#include <mutex>

namespace vellamor
{

// The time of what the program does by itself. A test advances it instead of waiting.
class Clock
{
public:
    using Moment = std::chrono::sys_time<std::chrono::nanoseconds>;

    Moment now() const;
    void advance(std::chrono::seconds time);

    // A moment for wait_until(), which doesn't come sooner or later when the computer's clock is changed.
    Deadline in(std::chrono::seconds time) const;
    // Or until somebody calls. False once a stop is asked for.
    bool wait_until(Deadline moment, bool& is_called, const std::stop_token& stop);
    void call(bool& is_called);

private:
    mutable std::mutex mutex;
    std::condition_variable_any changed;
    std::chrono::seconds ahead{0};
};

}
