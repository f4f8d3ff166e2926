#include "core/day.h"

#include "core/text.h"
#include "core/time.h"

namespace vellamor
{

std::string today()
{
    return now_rfc3339().substr(0, 10);
}

bool is_day(std::string_view text)
{
    if (text.size() != 10 || text[4] != '-' || text[7] != '-')
        return false;
    const auto year = text::to_number<unsigned>(text.substr(0, 4));
    const auto month = text::to_number<unsigned>(text.substr(5, 2));
    const auto day = text::to_number<unsigned>(text.substr(8, 2));
    return year && month && day && *month >= 1 && *month <= 12 && *day >= 1 && *day <= 31;
}

}
