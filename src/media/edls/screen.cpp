#include "media/edls/screen.h"

#include "domain/time_ranges.h"
#include "domain/timeline/framing.h"
#include "domain/timeline/reading.h"

#include <algorithm>

namespace vellamor::media
{

std::optional<Point> point_in_frame(const MediaItem& media, const Frame& source, const Frame& frame,
                                    const Point& point)
{
    const auto framing = timeline::framing(media, source, frame);
    const NormRect& part = framing.part;
    if (point.x < part.x || point.x > part.x + part.w || point.y < part.y || point.y > part.y + part.h)
        return {};
    const NormRect seen = timeline::to_frame(framing, {point.x, point.y, 0, 0});
    return Point{seen.x, seen.y};
}

std::optional<NormRect> rect_in_frame(const EditDecisionList& edl, std::int64_t time, const Frame& source,
                                      const NormRect& rect)
{
    constexpr double ENOUGH = 0.6;
    for (const auto& [track, item, media] : timeline::items<MediaItem>(edl, timeline::Hidden::INCLUDED)) {
        if (track.kind != EdlTrackKind::SCREEN || !ranges::contains(item.timeline, time))
            continue;
        const auto framing = timeline::framing(media, source, {edl.width, edl.height});
        const NormRect& place = framing.place;
        const NormRect whole = timeline::to_frame(framing, rect);
        const double x = std::max(whole.x, place.x);
        const double y = std::max(whole.y, place.y);
        const NormRect shown = {x, y, std::min(whole.x + whole.w, place.x + place.w) - x,
                                std::min(whole.y + whole.h, place.y + place.h) - y};
        const bool is_enough = shown.w >= whole.w * ENOUGH && shown.h >= whole.h * ENOUGH;
        return is_enough ? std::optional(shown) : std::nullopt;
    }
    return {};
}

}
