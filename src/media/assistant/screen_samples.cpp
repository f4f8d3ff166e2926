#include "media/assistant/screen_samples.h"

#include "domain/time_ranges.h"

#include <cstdlib>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::int64_t BEFORE_CLICK = 200 * MILLISECOND;
constexpr std::int64_t AFTER_CLICK = 900 * MILLISECOND;
constexpr std::int64_t AFTER_START = 100 * MILLISECOND;
constexpr std::int64_t AFTER_CHANGE = 300 * MILLISECOND;
constexpr std::int64_t EVERY = 10'000 * MILLISECOND;
constexpr std::int64_t LEAST_APART = 250 * MILLISECOND;
constexpr std::size_t MOST = 24;

// In the order of what they are worth.
class Samples
{
public:
    explicit Samples(const std::vector<TimeRange>& shown) : shown(shown) {}

    void add(std::int64_t time)
    {
        const auto is_near = [&](std::int64_t other) { return std::abs(time - other) < LEAST_APART; };
        if (std::ranges::any_of(shown,
                                [&](const TimeRange& range) { return ranges::contains(range, time); }) &&
            std::ranges::none_of(times, is_near))
            times.push_back(time);
    }

    void add_around(const std::vector<ScreenClick>& clicks)
    {
        for (const ScreenClick& click : clicks) {
            add(click.at_ns - BEFORE_CLICK);
            add(click.at_ns + AFTER_CLICK);
        }
    }

    // What isn't shown at the time is seen when the piece goes on.
    void add_from(std::int64_t time)
    {
        const auto next =
            std::ranges::find_if(shown, [&](const TimeRange& range) { return time < range.end_ns; });
        if (next != shown.end())
            add(next->start_ns <= time ? time : next->start_ns + AFTER_START);
    }

    std::vector<std::int64_t> first() &&
    {
        times.resize(std::min(times.size(), MOST));
        std::ranges::sort(times);
        return std::move(times);
    }

private:
    const std::vector<TimeRange>& shown;
    std::vector<std::int64_t> times;
};

}

std::vector<TimeRange> joined(const std::vector<TimeRange>& shown)
{
    std::vector<TimeRange> whole;
    for (const TimeRange& range : shown)
        if (!whole.empty() && range.start_ns - whole.back().end_ns < EVERY)
            whole.back().end_ns = range.end_ns;
        else
            whole.push_back(range);
    return whole;
}

std::vector<std::int64_t> click_times(const std::vector<TimeRange>& shown,
                                      const std::vector<ScreenClick>& clicks)
{
    Samples samples(shown);
    samples.add_around(clicks);
    return std::move(samples).first();
}

std::vector<std::int64_t> sample_times(const std::vector<TimeRange>& shown,
                                       const std::vector<ScreenClick>& clicks,
                                       const std::vector<std::int64_t>& changes)
{
    Samples samples(shown);
    samples.add_around(clicks);
    const auto stretches = joined(shown);
    for (const TimeRange& stretch : stretches) {
        samples.add(stretch.start_ns + AFTER_START);
        for (const std::int64_t change : changes)
            if (ranges::contains(stretch, change))
                samples.add_from(change + AFTER_CHANGE);
    }
    for (const TimeRange& stretch : stretches)
        for (std::int64_t time = stretch.start_ns + EVERY; time < stretch.end_ns; time += EVERY)
            samples.add_from(time);
    return std::move(samples).first();
}

}
