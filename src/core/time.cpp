#include "core/time.h"

#include "core/error.h"
#include "core/text.h"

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

std::optional<std::chrono::sys_time<std::chrono::nanoseconds>> from_rfc3339(std::string_view text)
{
    // Reads a number of so many digits behind a sign.
    const auto take = [&](std::string_view signs, std::size_t digits) -> std::optional<int> {
        if (!signs.empty() && (text.empty() || signs.find(text[0]) == signs.npos))
            return std::nullopt;
        text.remove_prefix(signs.empty() ? 0 : 1);
        const auto number = text::to_number<unsigned>(text.substr(0, digits));
        if (text.size() < digits || !number)
            return std::nullopt;
        text.remove_prefix(digits);
        return static_cast<int>(*number);
    };
    const auto year = take("", 4);
    const auto month = take("-", 2);
    const auto day = take("-", 2);
    const auto hour = take("Tt ", 2);
    const auto minute = take(":", 2);
    const auto second = take(":", 2);
    if (!year || !month || !day || !hour || !minute || !second || *hour > 23 || *minute > 59 || *second > 60)
        return std::nullopt;
    const std::chrono::year_month_day date(std::chrono::year(*year),
                                           std::chrono::month(static_cast<unsigned>(*month)),
                                           std::chrono::day(static_cast<unsigned>(*day)));
    // Nanoseconds don't count further.
    constexpr int FIRST_YEAR = 1678;
    constexpr int LAST_YEAR = 2261;
    if (!date.ok() || *year < FIRST_YEAR || *year > LAST_YEAR)
        return std::nullopt;
    std::chrono::nanoseconds fraction{0};
    if (text.starts_with('.')) {
        const std::size_t end = std::min(text.find_first_not_of("0123456789", 1), text.size());
        std::string digits(text.substr(1, std::min<std::size_t>(end - 1, 9)));
        if (digits.empty())
            return std::nullopt;
        digits.resize(9, '0');
        fraction = std::chrono::nanoseconds(*text::to_number<std::int64_t>(digits));
        text.remove_prefix(end);
    }
    std::chrono::minutes offset{0};
    if (text != "Z" && text != "z") {
        const bool is_behind = text.starts_with('-');
        const auto hours = take("+-", 2);
        const auto minutes = take(":", 2);
        if (!hours || !minutes || !text.empty())
            return std::nullopt;
        offset = std::chrono::minutes((*hours * 60 + *minutes) * (is_behind ? -1 : 1));
    }
    return std::chrono::sys_days(date) + std::chrono::hours(*hour) + std::chrono::minutes(*minute) +
           std::chrono::seconds(*second) + fraction - offset;
}

}
