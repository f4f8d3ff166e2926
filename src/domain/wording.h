#pragma once

#include <fmt/format.h>

#include <concepts>
#include <string>
#include <string_view>

// How sentences for the user tell amounts and days.
namespace vellamor::wording
{

// "1 fuente", "3 fuentes".
std::string count(std::integral auto amount, std::string_view one, std::string_view several)
{
    return fmt::format("{} {}", amount, amount == 1 ? one : several);
}

// "2 posibles datos personales críticos".
std::string critical_data(std::integral auto amount)
{
    return count(amount, "posible dato personal crítico", "posibles datos personales críticos");
}

std::string_view month(unsigned number);

// "21 de noviembre de 2026", of a date or a time stamp; anything else stays as it is.
std::string day(std::string_view moment);

}
