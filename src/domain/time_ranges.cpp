#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::ranges
{

std::int64_t length(const TimeRange& range)
{
    return std::max<std::int64_t>(range.end_ns - range.start_ns, 0);
}

std::int64_t total_length(const std::vector<TimeRange>& ranges)
{
    std::int64_t total = 0;
    for (const TimeRange& range : ranges)
        total += length(range);
    return total;
}

std::int64_t midpoint(const TimeRange& range)
{
    return range.start_ns + (range.end_ns - range.start_ns) / 2;
}

bool contains(const TimeRange& range, std::int64_t time)
{
    return range.start_ns <= time && time < range.end_ns;
}

bool overlap(const TimeRange& a, const TimeRange& b)
{
    return a.start_ns < b.end_ns && b.start_ns < a.end_ns;
}

TimeRange shared(const TimeRange& a, const TimeRange& b)
{
    return {std::max(a.start_ns, b.start_ns), std::min(a.end_ns, b.end_ns)};
}

std::vector<TimeRange> clip(const std::vector<TimeRange>& ranges, const TimeRange& window)
{
    std::vector<TimeRange> clipped;
    for (const TimeRange& range : ranges)
        if (overlap(range, window))
            clipped.push_back(shared(range, window));
    return clipped;
}

std::vector<TimeRange> merge(std::vector<TimeRange> ranges)
{
    std::erase_if(ranges, [](const TimeRange& range) { return range.start_ns >= range.end_ns; });
    std::ranges::sort(ranges, {},
                      [](const TimeRange& range) { return std::pair(range.start_ns, range.end_ns); });
    std::vector<TimeRange> merged;
    for (const TimeRange& range : ranges)
        if (merged.empty() || merged.back().end_ns < range.start_ns)
            merged.push_back(range);
        else
            merged.back().end_ns = std::max(merged.back().end_ns, range.end_ns);
    return merged;
}

std::vector<TimeRange> subtract(const std::vector<TimeRange>& ranges, const TimeRange& removed)
{
    std::vector<TimeRange> rest;
    for (const TimeRange& range : ranges) {
        if (!overlap(range, removed)) {
            rest.push_back(range);
            continue;
        }
        if (range.start_ns < removed.start_ns)
            rest.push_back({range.start_ns, removed.start_ns});
        if (removed.end_ns < range.end_ns)
            rest.push_back({removed.end_ns, range.end_ns});
    }
    return rest;
}

}
