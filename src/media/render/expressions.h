#pragma once

#include "domain/timeline/keys.h"

#include <string>
#include <string_view>
#include <vector>

// Pictures and sound count in whole ones, and what changes over them is told to ffmpeg in its expressions.
namespace vellamor::media
{

// From one up to, but not including, another.
struct Span {
    std::int64_t start = 0;
    std::int64_t end = 0;

    std::int64_t length() const { return end - start; }
};

// The pictures of a video, or the blocks of its sound.
class Grid
{
public:
    explicit Grid(double per_second) : per_second(per_second) {}

    // The first that begins at the time or later.
    std::int64_t at(std::int64_t ns) const;

    Span at(const TimeRange& range) const { return {at(range.start_ns), at(range.end_ns)}; }

    std::int64_t ns(std::int64_t number) const;
    // A time in seconds that parts it from the one before, so that no rounding moves it to the other side.
    double limit_before(std::int64_t number) const;

    const double per_second;
};

// A value that holds from where it begins to where the next one does.
struct Step {
    double from = 0;
    std::string value;
};

// ffmpeg refuses what is nested a hundred deep, so the choice is a balanced tree. The first value holds from
// ever on.
std::string stepwise(std::string_view variable, const std::vector<Step>& steps);
std::string product(const std::vector<std::string>& factors);

// 1 in the spans, which come in order, and 0 elsewhere.
std::string within(std::string_view variable, const std::vector<Span>& spans);
// The same for the time of pictures, as an option "enable".
std::string enabled(const Grid& frames, const std::vector<Span>& spans);

// The value of the keys over the time of the pictures, which is "t" for most filters. A key counts from the
// first picture at or after it.
std::string keyed(std::string_view time, const Grid& frames, timeline::Keys keys, double without_keys = 0);

}
