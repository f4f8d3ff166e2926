#pragma once

#include "core/describe.h"

#include <chrono>

namespace vellamor::library
{

// A day or week that the World Health Organization gives to a subject.
struct HealthDay {
    std::string slug;
    std::string name;
    std::uint32_t month = 0;
    std::uint32_t day = 0;
    // The last one of a week, in the same month.
    std::optional<std::uint32_t> end_day;
    std::string source_url;
    std::string verified_on;
    std::string organization;
};
RECORD(HealthDay, slug, name, month, day, end_day, source_url, verified_on, organization)

// From January to December.
const std::vector<HealthDay>& health_days();

// In their order, both days included. A week counts for its first day.
std::vector<std::pair<std::chrono::sys_days, const HealthDay*>>
health_days_between(std::chrono::sys_days from, std::chrono::sys_days to);

}
