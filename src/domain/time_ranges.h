#pragma once

#include "domain/records/frame.h"

// Stretches of time, from their start up to but not including their end.
namespace vellamor::ranges
{

// 0 for one that ends before it starts.
std::int64_t length(const TimeRange& range);
// Towards zero, as every rule that asks where a word lies counts it.
std::int64_t midpoint(const TimeRange& range);
bool contains(const TimeRange& range, std::int64_t time);
bool overlap(const TimeRange& a, const TimeRange& b);
// What both have; it ends before it starts when that is nothing.
TimeRange shared(const TimeRange& a, const TimeRange& b);

// Of all of them together.
std::int64_t total_length(const std::vector<TimeRange>& ranges);

// The parts of those that overlap the window, in their order.
std::vector<TimeRange> clip(const std::vector<TimeRange>& ranges, const TimeRange& window);
// In order, without empty ones; those that overlap or touch become one.
std::vector<TimeRange> merge(std::vector<TimeRange> ranges);
std::vector<TimeRange> subtract(const std::vector<TimeRange>& ranges, const TimeRange& removed);

}
