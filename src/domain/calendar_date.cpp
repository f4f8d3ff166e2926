#include "domain/calendar_date.h"

#include "core/text.h"

#include <fmt/format.h>

namespace vellamor
{

std::optional<std::chrono::sys_days> parse_date(std::string_view text)
{
    const auto parts = text::split(text, '-');
    if (parts.size() != 3)
        return std::nullopt;
    unsigned numbers[3] = {};
    for (std::size_t index = 0; index < 3; ++index) {
        std::string_view part = parts[index];
        if (part.starts_with('+'))
            part.remove_prefix(1);
        const auto number = text::to_number<unsigned>(part);
        if (!number || *number > 9999)
            return std::nullopt;
        numbers[index] = *number;
    }
    const std::chrono::year_month_day date(std::chrono::year(static_cast<int>(numbers[0])),
                                           std::chrono::month(numbers[1]), std::chrono::day(numbers[2]));
    // A month or a day keeps its lowest byte only.
    if (numbers[1] > 12 || numbers[2] > 31 || !date.ok())
        return std::nullopt;
    return std::chrono::sys_days(date);
}

std::string format_date(std::chrono::sys_days day)
{
    const std::chrono::year_month_day date(day);
    return fmt::format("{:04}-{:02}-{:02}", static_cast<int>(date.year()),
                       static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()));
}

}
