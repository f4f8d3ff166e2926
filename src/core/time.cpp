#include "core/time.h"

#include "core/error.h"

#include <fmt/format.h>

#include <condition_variable>
#include <mutex>

namespace vellamor
{

std::string to_rfc3339(std::chrono::sys_time<std::chrono::nanoseconds> moment)
{
    const auto day = std::chrono::floor<std::chrono::days>(moment);
    const std::chrono::year_month_day date(day);
    const std::chrono::hh_mm_ss time(moment - day);
    std::string text = fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", static_cast<int>(date.year()),
                                   static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()),
                                   time.hours().count(), time.minutes().count(), time.seconds().count());
    if (time.subseconds().count() != 0) {
        text += fmt::format(".{:09}", time.subseconds().count());
        text.erase(text.find_last_not_of('0') + 1);
    }
    return text + "Z";
}

void sleep_until(Deadline moment, const std::stop_token& stop)
{
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_until(lock, stop, moment, [] { return false; });
    if (stop.stop_requested())
        throw AppError::cancelled();
}

std::string now_rfc3339()
{
    return to_rfc3339(std::chrono::system_clock::now());
}

}
