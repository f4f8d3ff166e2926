#include "domain/timeline/findings.h"

#include "domain/sessions/timeline.h"
#include "domain/time_ranges.h"
#include "domain/timeline/keys.h"
#include "domain/timeline/layout.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace vellamor::timeline
{

namespace
{

constexpr NormRect WHOLE = {0, 0, 1, 1};
// The forms of all formats.
constexpr Frame FORMS[] = {{9, 16}, {1, 1}, {4, 5}, {16, 9}};

// Of a name or a number, so little tells nobody anything.
constexpr double UNREADABLE = 0.1;

double area(const NormRect& rect)
{
    return std::max(rect.w, 0.0) * std::max(rect.h, 0.0);
}

double area(const std::vector<NormRect>& rects)
{
    double sum = 0;
    for (const NormRect& rect : rects)
        sum += area(rect);
    return sum;
}

NormRect shared(const NormRect& one, const NormRect& other)
{
    const double x = std::max(one.x, other.x);
    const double y = std::max(one.y, other.y);
    return {x, y, std::min(one.x + one.w, other.x + other.w) - x,
            std::min(one.y + one.h, other.y + other.h) - y};
}

NormRect united(const NormRect& one, const NormRect& other)
{
    const double x = std::min(one.x, other.x);
    const double y = std::min(one.y, other.y);
    return {x, y, std::max(one.x + one.w, other.x + other.w) - x,
            std::max(one.y + one.h, other.y + other.h) - y};
}

// What is left of the rectangles, in parts that don't overlap.
std::vector<NormRect> without(const std::vector<NormRect>& rects, const NormRect& hole)
{
    std::vector<NormRect> left;
    for (const NormRect& rect : rects) {
        const NormRect both = shared(rect, hole);
        if (both.w <= 0 || both.h <= 0) {
            left.push_back(rect);
            continue;
        }
        const double right = both.x + both.w;
        const double bottom = both.y + both.h;
        for (const NormRect& part : {NormRect{rect.x, rect.y, rect.w, both.y - rect.y},
                                     NormRect{rect.x, bottom, rect.w, rect.y + rect.h - bottom},
                                     NormRect{rect.x, both.y, both.x - rect.x, both.h},
                                     NormRect{right, both.y, rect.x + rect.w - right, both.h}})
            if (area(part) > 0)
                left.push_back(part);
    }
    return left;
}

// Of a shape that isn't as large as its place, what lies inside it for certain.
std::vector<NormRect> covered_by(const MediaItem& media, const Frame& frame)
{
    const NormRect place = media.placement.value_or(WHOLE);
    const double width = place.w * std::max(frame.width, 1U);
    const double height = place.h * std::max(frame.height, 1U);
    const double across = std::min(width, height) / width;
    const double down = std::min(width, height) / height;
    const auto inner = [&](double w, double h) {
        return NormRect{place.x + place.w * (1 - w) / 2, place.y + place.h * (1 - h) / 2, place.w * w,
                        place.h * h};
    };
    switch (media.shape.value_or(MediaShape::RECTANGLE)) {
    case MediaShape::RECTANGLE:
        return {place};
    case MediaShape::ROUNDED:
        return {inner(1, 1 - 0.24 * down), inner(1 - 0.24 * across, 1)};
    case MediaShape::CIRCLE:
        return {inner(0.38 * across, 0.92 * down), inner(0.7 * across, 0.7 * down),
                inner(0.92 * across, 0.38 * down)};
    }
}

// Those that touch become one.
void append(std::vector<TimeRange>& times, const TimeRange& next)
{
    if (!times.empty() && times.back().end_ns == next.start_ns)
        times.back().end_ns = next.end_ns;
    else
        times.push_back(next);
}

}

std::optional<Found<MediaItem>> picture_at(const EditDecisionList& edl, std::int64_t time, double x, double y)
{
    const auto is_there = [&](const NormRect& rect) {
        return rect.x <= x && x <= rect.x + rect.w && rect.y <= y && y <= rect.y + rect.h;
    };
    std::optional<Found<MediaItem>> top;
    for (const auto& picture : items<MediaItem>(edl))
        if (is_picture(picture.track.kind) && ranges::contains(picture.item.timeline, time) &&
            std::ranges::any_of(covered_by(picture.content, {edl.width, edl.height}), is_there))
            top.emplace(picture);
    // In the corner of a round picture.
    if (!top)
        for (const auto& picture : items<MediaItem>(edl))
            if (is_picture(picture.track.kind) && ranges::contains(picture.item.timeline, time) &&
                is_there(picture.content.placement.value_or(WHOLE)))
                top.emplace(picture);
    return top;
}

NormRect rect_at(const SeenPath& path, std::int64_t time)
{
    const auto next = std::ranges::upper_bound(path.points, time, {}, &FrameTrackPoint::at_ns);
    if (next == path.points.begin())
        return next->rect;
    const FrameTrackPoint& last = *std::prev(next);
    if (next == path.points.end())
        return last.rect;
    const double way = static_cast<double>(time - last.at_ns) / static_cast<double>(next->at_ns - last.at_ns);
    const auto& [x, y, w, h] = last.rect;
    return {std::lerp(x, next->rect.x, way), std::lerp(y, next->rect.y, way), std::lerp(w, next->rect.w, way),
            std::lerp(h, next->rect.h, way)};
}

ShownPictures::ShownPictures(const EditDecisionList& edl, const RecordingSession& session)
    : shortest(static_cast<std::int64_t>(1e9 / std::max(edl.fps, 1.0)) + 1)
{
    const Frame own = {edl.width, edl.height};
    const auto screen = sessions::screen_size(session);
    const Layout list_layout = layout(own, screen);
    for (const auto& [track, item, media] : items<MediaItem>(edl)) {
        if (!is_picture(track.kind))
            continue;
        const Frame source = sessions::picture_size(session, media.track_id);
        Picture picture = {.time = item.timeline, .source = media.source, .track_id = media.track_id};
        const auto add_look = [&](const MediaItem& placed, const Frame& frame) {
            picture.looks.push_back({framing(placed, source, frame), covered_by(placed, frame)});
        };
        add_look(media, own);
        for (const Frame& form : FORMS)
            add_look(laid_out_anew(media, track.kind, source, list_layout, layout(form, screen)), form);
        pictures.push_back(std::move(picture));
    }
    // As a render draws them: as large as their largest keys, and no smaller than 8 pixels.
    const auto length = [](const Keys& keys, std::uint32_t pixels) {
        return std::min(std::max(largest_value(keys), 8.0 / std::max(pixels, 8U)), 1.0);
    };
    // At the edges of a picture a mask is as long again.
    const auto reach = [](const Keys& starts, const Keys& lengths, double length) {
        const auto [least, most] = std::ranges::minmax(starts, {}, &Keyframe::value);
        return std::pair(least.value - 2 * length, most.value + largest_value(lengths) + 2 * length);
    };
    for (const auto& [track, item, mask] : items<MaskItem>(edl)) {
        if (mask.x.empty() || mask.y.empty())
            continue;
        const double width = length(mask.w, edl.width);
        const double height = length(mask.h, edl.height);
        const auto [left, right] = reach(mask.x, mask.w, width);
        const auto [top, bottom] = reach(mask.y, mask.h, height);
        const auto is_beside = [](const Keys& starts, double length) {
            const auto [least, most] = std::ranges::minmax(starts, {}, &Keyframe::value);
            return least.value >= 1 || most.value + length <= 0;
        };
        masks.push_back({.time = item.timeline,
                         .item = mask,
                         .width = width,
                         .height = height,
                         .reach = {left, top, right - left, bottom - top},
                         .is_beside_across = is_beside(mask.x, width),
                         .is_beside_down = is_beside(mask.y, height)});
        for (Keys* const keys :
             {&masks.back().item.x, &masks.back().item.y, &masks.back().item.w, &masks.back().item.h})
            sort(*keys);
    }
}

ShownTimes ShownPictures::times_of(const SeenPath& path) const
{
    ShownTimes times;
    for (std::size_t picture = 0; picture < pictures.size(); ++picture)
        if (pictures[picture].track_id == path.track_id)
            add_times(path, picture, times);
    times.all = ranges::merge(std::move(times.all));
    times.open = ranges::merge(std::move(times.open));
    // A mask stays for the whole of the last picture that it covers.
    std::erase_if(times.open, [&](const TimeRange& open) { return ranges::length(open) < shortest; });
    return times;
}

void ShownPictures::add_times(const SeenPath& path, std::size_t picture, ShownTimes& times) const
{
    constexpr std::int64_t STEP = 200'000'000;
    const Picture& shown = pictures[picture];
    const TimeRange used = ranges::shared(shown.source, path.range);
    if (used.start_ns >= used.end_ns)
        return;
    const std::int64_t shift = shown.time.start_ns - shown.source.start_ns;
    const TimeRange time = {used.start_ns + shift, used.end_ns + shift};
    std::set<std::int64_t> limits = {time.start_ns, time.end_ns};
    const auto add_limit = [&](std::int64_t at) {
        if (time.start_ns < at && at < time.end_ns)
            limits.insert(at);
    };
    for (const FrameTrackPoint& point : path.points)
        add_limit(point.at_ns + shift);
    for (const Picture& above : std::span(pictures).subspan(picture + 1)) {
        add_limit(above.time.start_ns);
        add_limit(above.time.end_ns);
    }
    NormRect way = path.points.front().rect;
    for (const FrameTrackPoint& point : path.points)
        way = united(way, point.rect);
    way = to_frame(shown.looks.front().framing, way);
    std::vector<const Mask*> over;
    for (const Mask& mask : masks) {
        if (!ranges::overlap(mask.time, time) || area(shared(mask.reach, way)) <= 0 ||
            (mask.item.track_id && mask.item.track_id != path.track_id))
            continue;
        over.push_back(&mask);
        add_limit(mask.time.start_ns);
        add_limit(mask.time.end_ns);
    }
    const auto sight_at = [&](std::int64_t at) {
        return sight_of(rect_at(path, at - shift), picture, at, over);
    };
    for (auto limit = limits.begin(); std::next(limit) != limits.end(); ++limit) {
        const std::int64_t end = *std::next(limit);
        Sight last = sight_at(*limit);
        for (std::int64_t start = *limit; start < end;) {
            const TimeRange step = {start, std::min(start + STEP, end)};
            const Sight next = sight_at(step.end_ns - 1);
            const Sight sight = std::max(last, next);
            last = next;
            if (sight != Sight::NONE)
                append(times.all, step);
            if (sight == Sight::OPEN)
                append(times.open, step);
            start = step.end_ns;
        }
    }
}

ShownPictures::Sight ShownPictures::sight_of(const NormRect& rect, std::size_t picture, std::int64_t time,
                                             const std::vector<const Mask*>& over) const
{
    const double enough = area(rect) * UNREADABLE;
    Sight sight = Sight::NONE;
    const Picture& shown = pictures[picture];
    std::vector<NormRect> unmasked = {rect};
    for (const Mask* const mask : over)
        if (ranges::contains(mask->time, time) && area(unmasked) > enough)
            unmasked = without(unmasked, hidden_by(*mask, shown, time));
    const bool is_masked = area(unmasked) <= enough;
    for (std::size_t format = 0; format < shown.looks.size(); ++format) {
        const Framing& framing = shown.looks[format].framing;
        const NormRect seen = shared(framing.part, to_picture(framing, WHOLE));
        const auto left_of = [&](const std::vector<NormRect>& parts) {
            std::vector<NormRect> left;
            for (const NormRect& part : parts)
                left.push_back(shared(part, seen));
            for (const Picture& above : std::span(pictures).subspan(picture + 1))
                if (ranges::contains(above.time, time))
                    for (const NormRect& covered : above.looks[format].covered)
                        left = without(left, to_picture(framing, covered));
            return area(left);
        };
        if (!is_masked && left_of(unmasked) > enough)
            return Sight::OPEN;
        if (sight == Sight::NONE && left_of({rect}) > enough)
            sight = Sight::COVERED;
    }
    return sight;
}

// In the recorded picture, as a render hides it there.
NormRect ShownPictures::hidden_by(const Mask& mask, const Picture& picture, std::int64_t time) const
{
    constexpr double CLOSE = 0.01;
    const Framing& framing = picture.looks.front().framing;
    const auto side = [&](const Keys& starts, const Keys& lengths, double length, bool is_beside,
                          double place, double place_length) {
        const double middle = value_in_order(starts, time, 0) + value_in_order(lengths, time, 0) / 2;
        if (is_beside)
            return std::pair(middle - length / 2, length);
        const double start = std::clamp(middle - length / 2, 0.0, 1 - length);
        // What is cut off at the edge goes on behind it, and so does the mask.
        const double before = start < place + CLOSE ? length : 0;
        const double after = start + length > place + place_length - CLOSE ? length : 0;
        return std::pair(start - before, before + length + after);
    };
    const auto [x, w] =
        side(mask.item.x, mask.item.w, mask.width, mask.is_beside_across, framing.place.x, framing.place.w);
    const auto [y, h] =
        side(mask.item.y, mask.item.h, mask.height, mask.is_beside_down, framing.place.y, framing.place.h);
    return to_picture(framing, {x, y, w, h});
}

}
