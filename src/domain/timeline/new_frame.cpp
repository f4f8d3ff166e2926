#include "domain/timeline/new_frame.h"

#include "domain/sessions/timeline.h"
#include "domain/time_ranges.h"
#include "domain/timeline/framing.h"
#include "domain/timeline/keys.h"
#include "domain/timeline/layout.h"
#include "domain/timeline/reading.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace vellamor::timeline
{

namespace
{

// How a picture stands in both frames while it is shown.
struct Picture {
    TimeRange time;
    Framing before;
    Framing after;

    NormRect carry(const NormRect& rect) const { return to_frame(after, to_picture(before, rect)); }

    bool shows(const NormRect& point) const
    {
        const NormRect& place = before.place;
        return point.x >= place.x && point.x <= place.x + place.w && point.y >= place.y &&
               point.y <= place.y + place.h;
    }

    bool stands_like(const Picture& other) const
    {
        const NormRect a = carry({0, 0, 1, 1});
        const NormRect b = other.carry({0, 0, 1, 1});
        return std::abs(a.x - b.x) + std::abs(a.y - b.y) + std::abs(a.w - b.w) + std::abs(a.h - b.h) < 1e-6;
    }
};

// A stretch of time in which something lies on pictures that stand alike.
struct Part {
    TimeRange time;
    const Picture* picture = nullptr;
};

// Lays the pictures out anew on the way.
std::vector<Picture> change_pictures(EditDecisionList& edl, const RecordingSession& session,
                                     const Frame& frame)
{
    const Frame list_frame = {edl.width, edl.height};
    const auto before = layout(list_frame, sessions::screen_size(session));
    const auto after = layout(frame, sessions::screen_size(session));
    std::vector<Picture> pictures;
    for (EdlTrack& track : edl.tracks)
        for (EdlItem& item : track.items) {
            auto* media = std::get_if<MediaItem>(&item.kind);
            if (!media || !is_picture(track.kind))
                continue;
            const MediaItem in_list = *media;
            const Frame source = sessions::picture_size(session, media->track_id);
            *media = laid_out_anew(in_list, track.kind, source, before, after);
            if (!item.enabled || track.hidden)
                continue;
            pictures.push_back(
                {item.timeline, framing(in_list, source, list_frame), framing(*media, source, frame)});
        }
    return pictures;
}

// The uppermost picture at a point, which may move.
template <class PointAt>
std::vector<Part> parts(const std::vector<Picture>& pictures, const TimeRange& time, const PointAt& point_at)
{
    std::vector<const Picture*> shown;
    std::set<std::int64_t> limits = {time.start_ns, time.end_ns};
    for (const Picture& picture : pictures)
        if (ranges::overlap(picture.time, time)) {
            shown.push_back(&picture);
            limits.insert(std::max(picture.time.start_ns, time.start_ns));
            limits.insert(std::min(picture.time.end_ns, time.end_ns));
        }
    std::vector<Part> found;
    for (auto start = limits.begin(), end = std::next(start); end != limits.end(); ++start, ++end) {
        const std::int64_t middle = ranges::midpoint({*start, *end});
        const NormRect point = point_at(middle);
        const auto top = std::find_if(shown.rbegin(), shown.rend(), [&](const Picture* picture) {
            return ranges::contains(picture->time, middle) && picture->shows(point);
        });
        const Picture* picture = top == shown.rend() ? nullptr : *top;
        const bool goes_on =
            !found.empty() &&
            (picture == found.back().picture ||
             (picture && found.back().picture && picture->stands_like(*found.back().picture)));
        if (goes_on)
            found.back().time.end_ns = *end;
        else
            found.push_back({{*start, *end}, picture});
    }
    return found;
}

NormRect rect_at(const RegionHighlightItem& region, std::int64_t time)
{
    return {value_at(region.x, time, 0), value_at(region.y, time, 0), value_at(region.w, time, 0),
            value_at(region.h, time, 0)};
}

// What is still seen of a region. Its four sides may have keys at different times.
std::optional<RegionHighlightItem> carried(const RegionHighlightItem& region, const Picture& picture)
{
    constexpr double LEAST = 0.01;
    std::map<std::int64_t, Easing> times;
    for (const auto* keys : {&region.x, &region.y, &region.w, &region.h})
        for (const Keyframe& key : *keys)
            times.emplace(key.at_ns, key.easing);
    RegionHighlightItem moved = region;
    for (auto* keys : {&moved.x, &moved.y, &moved.w, &moved.h})
        keys->clear();
    bool is_seen = false;
    for (const auto& [time, easing] : times) {
        const NormRect rect = picture.carry(rect_at(region, time));
        const double left = std::clamp(rect.x, 0.0, 1.0);
        const double top = std::clamp(rect.y, 0.0, 1.0);
        const double width = std::clamp(rect.x + rect.w, 0.0, 1.0) - left;
        const double height = std::clamp(rect.y + rect.h, 0.0, 1.0) - top;
        is_seen = is_seen || (width > LEAST && height > LEAST);
        moved.x.push_back({time, left, easing});
        moved.y.push_back({time, top, easing});
        moved.w.push_back({time, width, easing});
        moved.h.push_back({time, height, easing});
    }
    return is_seen ? std::optional(std::move(moved)) : std::nullopt;
}

ZoomItem carried(ZoomItem zoom, const Picture& picture)
{
    const NormRect frame = picture.carry({0, 0, 1, 1});
    const auto carry = [](Keys& centers, double start, double length) {
        if (centers.empty())
            centers = {{0, 0.5, Easing::HOLD}};
        for (Keyframe& center : centers)
            center.value = start + center.value * length;
    };
    carry(zoom.center_x, frame.x, frame.w);
    carry(zoom.center_y, frame.y, frame.h);
    return zoom;
}

void append(std::vector<EdlItem>& items, const EdlItem& item, const std::vector<Picture>& pictures)
{
    if (const auto* region = std::get_if<RegionHighlightItem>(&item.kind)) {
        for (const Part& part : parts(pictures, item.timeline, [&](std::int64_t time) {
                 const NormRect rect = rect_at(*region, time);
                 return NormRect{rect.x + rect.w / 2, rect.y + rect.h / 2};
             })) {
            const auto kept = part.picture ? carried(*region, *part.picture) : *region;
            if (kept)
                items.push_back({item.id, part.time, *kept, item.enabled});
        }
    } else if (const auto* zoom = std::get_if<ZoomItem>(&item.kind)) {
        for (const Part& part : parts(pictures, item.timeline, [&](std::int64_t time) {
                 return NormRect{value_at(zoom->center_x, time, 0.5), value_at(zoom->center_y, time, 0.5)};
             }))
            items.push_back(
                {item.id, part.time, part.picture ? carried(*zoom, *part.picture) : *zoom, item.enabled});
    } else {
        items.push_back(item);
    }
}

}

EditDecisionList for_frame(EditDecisionList edl, const RecordingSession& session, AspectPreset aspect,
                           const Frame& frame)
{
    if (std::uint64_t{frame.width} * edl.height != std::uint64_t{frame.height} * edl.width) {
        const std::vector<Picture> pictures = change_pictures(edl, session, frame);
        for (EdlTrack& track : edl.tracks) {
            std::vector<EdlItem> items;
            for (const EdlItem& item : track.items)
                append(items, item, pictures);
            track.items = std::move(items);
        }
    }
    edl.aspect = aspect;
    edl.width = frame.width;
    edl.height = frame.height;
    return edl;
}

}
