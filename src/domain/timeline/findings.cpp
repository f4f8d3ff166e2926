#include "domain/timeline/findings.h"

#include "domain/time_ranges.h"
#include "domain/timeline/reading.h"

namespace vellamor::timeline
{

static bool overlap(const NormRect& one, const NormRect& other)
{
    return one.x < other.x + other.w && other.x < one.x + one.w && one.y < other.y + other.h &&
           other.y < one.y + one.h;
}

std::vector<TimeRange> uses_of(const EditDecisionList& edl, const FrameLocation& seen)
{
    constexpr NormRect WHOLE = {0, 0, 1, 1};
    std::vector<TimeRange> uses;
    for (const auto& [track, item, media] : items<MediaItem>(edl)) {
        if (!is_picture(track.kind) || media.track_id != seen.track_id ||
            !ranges::overlap(media.source, seen.range) || !overlap(seen.rect, media.crop.value_or(WHOLE)))
            continue;
        const TimeRange used = ranges::shared(media.source, seen.range);
        const std::int64_t shift = item.timeline.start_ns - media.source.start_ns;
        uses.push_back({used.start_ns + shift, used.end_ns + shift});
    }
    std::ranges::stable_sort(uses, {}, &TimeRange::start_ns);
    return uses;
}

static bool hides(const MaskItem& mask, const std::string& finding_id)
{
    return mask.privacy_finding_id == finding_id ||
           (mask.more_finding_ids &&
            std::ranges::find(*mask.more_finding_ids, finding_id) != mask.more_finding_ids->end());
}

bool is_masked(const EditDecisionList& edl, const std::string& finding_id, const TimeRange& use)
{
    std::vector<TimeRange> times;
    for (const auto& [track, item, mask] : items<MaskItem>(edl))
        if (hides(mask, finding_id))
            times.push_back(item.timeline);
    return std::ranges::any_of(ranges::merge(std::move(times)), [&](const TimeRange& time) {
        return time.start_ns <= use.start_ns && use.end_ns <= time.end_ns;
    });
}

}
