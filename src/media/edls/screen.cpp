#include "media/edls/screen.h"

#include "core/time_ranges.h"
#include "core/timeline/reading.h"

#include <algorithm>

namespace vellamor::media
{

namespace
{

constexpr NormRect WHOLE = {0, 0, 1, 1};

// Without a crop of its own a picture covers its place, and what doesn't fit is cut off on both sides.
NormRect shown_part(const MediaItem& media, const ass::Frame& source, const ass::Frame& frame)
{
    if (media.crop)
        return *media.crop;
    const NormRect place = media.placement.value_or(WHOLE);
    const double source_aspect =
        std::max(source.width, 1U) / static_cast<double>(std::max(source.height, 1U));
    const double aspect = frame.width * place.w / std::max(frame.height * place.h, 1.0);
    if (source_aspect > aspect)
        return {(1 - aspect / source_aspect) / 2, 0, aspect / source_aspect, 1};
    return {0, (1 - source_aspect / aspect) / 2, 1, source_aspect / aspect};
}

Point place(const Point& point, const NormRect& part, const NormRect& place)
{
    constexpr double LEAST = 1e-6;
    return {place.x + (point.x - part.x) / std::max(part.w, LEAST) * place.w,
            place.y + (point.y - part.y) / std::max(part.h, LEAST) * place.h};
}

}

std::optional<Point> point_in_frame(const MediaItem& media, const ass::Frame& source, const ass::Frame& frame,
                                    const Point& point)
{
    const NormRect part = shown_part(media, source, frame);
    const Point within = place(point, part, WHOLE);
    if (within.x < 0 || within.x > 1 || within.y < 0 || within.y > 1)
        return {};
    return place(point, part, media.placement.value_or(WHOLE));
}

std::optional<NormRect> rect_in_frame(const EditDecisionList& edl, std::int64_t time,
                                      const ass::Frame& source, const NormRect& rect)
{
    constexpr double ENOUGH = 0.6;
    for (const auto& [track, item, media] : timeline::items<MediaItem>(edl, timeline::Hidden::INCLUDED)) {
        if (track.kind != EdlTrackKind::SCREEN || !ranges::contains(item.timeline, time))
            continue;
        const NormRect seen = media.placement.value_or(WHOLE);
        const NormRect part = shown_part(media, source, {edl.width, edl.height});
        const Point start = place({rect.x, rect.y}, part, seen);
        const Point end = place({rect.x + rect.w, rect.y + rect.h}, part, seen);
        const double x = std::max(start.x, seen.x);
        const double y = std::max(start.y, seen.y);
        const NormRect shown = {x, y, std::min(end.x, seen.x + seen.w) - x,
                                std::min(end.y, seen.y + seen.h) - y};
        const bool is_enough = shown.w >= (end.x - start.x) * ENOUGH && shown.h >= (end.y - start.y) * ENOUGH;
        return is_enough ? std::optional(shown) : std::nullopt;
    }
    return {};
}

}
