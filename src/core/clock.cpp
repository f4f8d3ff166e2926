#include "core/clock.h"

namespace vellamor
{

Clock::Moment Clock::now() const
{
    const std::lock_guard lock(mutex);
    return std::chrono::system_clock::now() + ahead;
}

void Clock::advance(std::chrono::seconds time)
{
    const std::lock_guard lock(mutex);
    ahead += time;
    changed.notify_all();
}

Deadline Clock::in(std::chrono::seconds time) const
{
    const std::lock_guard lock(mutex);
    return std::chrono::steady_clock::now() + ahead + time;
}

bool Clock::wait_until(Deadline moment, bool& is_called, const std::stop_token& stop)
{
    std::unique_lock lock(mutex);
    while (!stop.stop_requested() && !is_called && std::chrono::steady_clock::now() + ahead < moment)
        changed.wait_until(lock, stop, moment - ahead,
                           [&, last = ahead] { return is_called || ahead != last; });
    is_called = false;
    return !stop.stop_requested();
}

void Clock::call(bool& is_called)
{
    const std::lock_guard lock(mutex);
    is_called = true;
    changed.notify_all();
}

}
