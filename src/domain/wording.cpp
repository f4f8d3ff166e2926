#include "domain/wording.h"

#include "core/text.h"
#include "domain/calendar_date.h"

namespace vellamor::wording
{

std::string_view month(unsigned number)
{
    constexpr std::string_view NAMES[] = {"enero",      "febrero", "marzo",     "abril",
                                          "mayo",       "junio",   "julio",     "agosto",
                                          "septiembre", "octubre", "noviembre", "diciembre"};
    return NAMES[number - 1];
}

std::string day(std::string_view moment)
{
    const auto date = parse_date(text::first_characters(moment, 10));
    if (!date)
        return std::string(moment);
    const std::chrono::year_month_day parts(*date);
    return fmt::format("{} de {} de {}", unsigned(parts.day()), month(unsigned(parts.month())),
                       int(parts.year()));
}

}
