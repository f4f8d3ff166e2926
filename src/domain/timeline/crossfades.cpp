#include "domain/timeline/crossfades.h"

#include "domain/time_ranges.h"
#include "domain/timeline/reading.h"
#include "domain/timeline/windows.h"

#include <algorithm>

namespace vellamor::timeline
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;

// Nothing where the transition lies elsewhere, or the items are too short for one.
std::int64_t still_time(const TransitionWindow& window, const TimeRange& before, const TimeRange& after)
{
    constexpr std::int64_t TOUCHING = 2 * MILLISECOND;
    constexpr std::int64_t CLOSE = 100 * MILLISECOND;
    constexpr std::int64_t SHORTEST = 40 * MILLISECOND;
    const std::int64_t half = ranges::length({window.start_ns, window.end_ns}) / 2;
    const std::int64_t middle = ranges::midpoint({window.start_ns, window.end_ns});
    if (std::abs(after.start_ns - before.end_ns) > TOUCHING ||
        std::abs(middle - after.start_ns) > std::max(half, CLOSE))
        return 0;
    const std::int64_t time = std::min({ranges::length(after) / 2, ranges::length(before) / 2, half});
    return time < SHORTEST ? 0 : time;
}

}

std::map<std::string, StillTime> crossfades(const EditDecisionList& edl)
{
    std::map<std::string, StillTime> found;
    for (const TransitionWindow& window : transition_windows(edl)) {
        if (window.style != TransitionStyle::CROSSFADE)
            continue;
        for (const EdlTrack& track : edl.tracks) {
            if (!is_picture(track.kind) && track.kind != EdlTrackKind::AUDIO)
                continue;
            const EdlItem* before = nullptr;
            for (const EdlItem& item : track.items) {
                if (!item.enabled || !std::holds_alternative<MediaItem>(item.kind))
                    continue;
                if (const std::int64_t time =
                        before ? still_time(window, before->timeline, item.timeline) : 0;
                    time > 0) {
                    found[before->id].after = time;
                    found[item.id].before = time;
                }
                before = &item;
            }
        }
    }
    return found;
}

}
