#include "domain/sessions/film_form.h"
#include "domain/timeline/reading.h"
#include "media/render/layers.h"
#include "media/render/masks.h"

#include <algorithm>
#include <cmath>

namespace vellamor::media
{

namespace
{

// What these leave out is cut away.
constexpr std::string_view CIRCLE = "if(lte(hypot(X-W/2,Y-H/2),min(W,H)/2),255,0)";
constexpr std::string_view ROUNDED =
    "if(gt(abs(X-W/2),W/2-min(W,H)*0.12)*gt(abs(Y-H/2),H/2-min(W,H)*0.12),"
    "if(lte(hypot(abs(X-W/2)-(W/2-min(W,H)*0.12),abs(Y-H/2)-(H/2-min(W,H)*0.12)),min(W,H)*0.12),255,0),255)";

bool fills_frame(const Layer& layer, const Draft& draft)
{
    return layer.x == 0 && layer.y == 0 && layer.width == draft.frame.width &&
           layer.height == draft.frame.height && layer.shape == MediaShape::RECTANGLE &&
           !layer.reel.is_crossfaded();
}

// Files keep the times of pictures in whole milliseconds.
constexpr std::int64_t ROUNDED_NS = 1'000'000;

// How much too early a picture may be seen, as a part of its time. Recorded times are rounded: where they
// fall on the limit, some pictures would come twice and others not at all.
double earliness(const Take& take, const Track& track, const Grid& frames)
{
    const auto segment = std::ranges::find_if(
        track.segments, [&](const Segment& segment) { return take.media->source.start_ns < segment.end_ns; });
    if (segment == track.segments.end())
        return 0.5;
    const std::int64_t recorded =
        segment->start_ns - take.media->source.start_ns + take.item->timeline.start_ns;
    const double number = static_cast<double>(recorded) / 1e9 * frames.per_second;
    return std::abs(number - std::floor(number) - 0.5) < 0.1 ? 0.3 : 0.5;
}

// The number of the picture of the piece from which on a recorded one is seen, over its time "T". What was
// recorded between two takes counts as the beginning of the later one: the last of it is still to be seen
// when that begins, and nothing of it at any other time.
std::string picture_numbers(const Reel& reel, const Grid& frames)
{
    const std::int64_t read_from = reel.takes.front().source_ns;
    const auto seconds = [](std::int64_t ns) { return static_cast<double>(ns) / 1e9; };
    std::vector<Step> steps;
    double from = 0;
    for (const Take& take : reel.takes) {
        const TimeRange& source = take.media->source;
        const double shift = seconds(take.item->timeline.start_ns - source.start_ns + read_from);
        steps.push_back({from, fmt::format("max({},ceil((T+{:.6f})*{:.6f}-{}))", take.place.start, shift,
                                           frames.per_second, earliness(take, *reel.track, frames))});
        from = seconds(source.end_ns - read_from - ROUNDED_NS);
    }
    steps.push_back({from, fmt::format("{}", reel.place().end)});
    return stepwise("T", steps);
}

class Pictures
{
public:
    Pictures(GraphWriter& writer, const Draft& draft) : writer(writer), draft(draft) {}

    std::string add()
    {
        const auto still_times = timeline::crossfades(draft.edl);
        std::vector<Layer> ground;
        std::vector<Layer> above;
        for (const EdlTrack& track : draft.edl.tracks) {
            if (track.hidden || !timeline::is_picture(track.kind))
                continue;
            const bool is_lowest = ground.empty() && above.empty();
            std::int64_t end = 0;
            for (Reel& reel : reels_of(track, draft.material.session, draft.frames, still_times)) {
                const Span place = reel.place();
                Layer layer = layer_of(std::move(reel), track.kind, draft);
                const bool is_ground = is_lowest && place.start >= end && fills_frame(layer, draft);
                (is_ground ? ground : above).push_back(std::move(layer));
                end = std::max(end, place.end);
            }
        }
        std::string canvas = ground.empty() ? add_black() : add_ground(ground);
        for (const Layer& layer : above)
            canvas = lay_over(canvas, layer);
        return canvas;
    }

private:
    std::string add_black()
    {
        return writer.add("", fmt::format("color=c=black:s={}x{}:r={:.6f},format=yuv420p,trim=end_frame={}",
                                          draft.frame.width, draft.frame.height, draft.frames.per_second,
                                          draft.length));
    }

    // With the times at which the piece shows it, for the whole span.
    std::string add_picture(const Layer& layer, const Span& span)
    {
        const Reel& reel = layer.reel;
        const double rate = draft.frames.per_second;
        // The recording may end a little before what is asked of it.
        std::string filters =
            fmt::format("settb=AVTB,setpts='({}-0.5)/{:.6f}/TB',fps={:.6f}:round=up:start_time={:.6f},"
                        "tpad=stop=-1:stop_mode=clone,trim=end_frame={}",
                        picture_numbers(reel, draft.frames), rate, rate,
                        (static_cast<double>(span.start) - 0.01) / rate, span.length());
        filters += "," + sessions::shown_picture(*reel.track);
        const auto& [x, y, width, height] = layer.part;
        if (width != reel.track->width || height != reel.track->height)
            filters += fmt::format(",crop={}:{}:{}:{}", width, height, x, y);
        if (width != layer.width || height != layer.height)
            filters += fmt::format(",scale={}:{}:flags=lanczos", layer.width, layer.height);
        const std::string input = writer.read(*reel.track, reel.source(draft.frames));
        return hide_masked(writer, draft, layer,
                           writer.add(input + "v]", filters + ",format=yuv420p,setsar=1"));
    }

    // What fills the frame on the lowest track: one layer after the other, each up to where the next one
    // begins. That takes less time than to draw them onto a black picture.
    std::string add_ground(const std::vector<Layer>& layers)
    {
        std::string parts;
        std::vector<Span> gaps;
        Span span;
        for (std::size_t index = 0; index < layers.size(); ++index) {
            span.end = index + 1 < layers.size() ? layers[index + 1].reel.place().start : draft.length;
            std::int64_t shown = span.start;
            for (const Span& place : layers[index].reel.places()) {
                if (shown < place.start)
                    gaps.push_back({shown, place.start});
                shown = place.end;
            }
            if (shown < span.end)
                gaps.push_back({shown, span.end});
            const std::string part = add_picture(layers[index], span);
            parts += layers.size() > 1 ? writer.add(part, "setpts=PTS-STARTPTS") : part;
            span.start = span.end;
        }
        if (layers.size() > 1)
            parts = writer.add(parts, fmt::format("concat=n={}", layers.size()));
        if (!gaps.empty())
            parts = writer.add(parts, "drawbox=color=black:t=fill:" + enabled(draft.frames, gaps));
        return parts;
    }

    std::string lay_over(const std::string& canvas, const Layer& layer)
    {
        std::string picture = add_picture(layer, layer.reel.place());
        if (layer.shape != MediaShape::RECTANGLE)
            picture = cut_out(picture, layer);
        std::vector<Span> places = layer.reel.places();
        if (layer.reel.is_crossfaded())
            picture = hold(picture, layer, places.front());
        return writer.add(canvas + picture, fmt::format("overlay=x={}:y={}:{}", layer.x, layer.y,
                                                        enabled(draft.frames, places)));
    }

    // The shape is drawn once, and then repeated.
    std::string cut_out(const std::string& picture, const Layer& layer)
    {
        const std::string shape = writer.add(
            "",
            fmt::format("color=c=black:s={}x{}:r={:.6f},format=gray,trim=end_frame=1,geq=lum='{}',loop=-1:1",
                        layer.width, layer.height, draft.frames.per_second,
                        layer.shape == MediaShape::CIRCLE ? CIRCLE : ROUNDED));
        return writer.add(picture + shape, "alphamerge");
    }

    // The first and the last picture stand still while a crossfade shows both sides of a cut, and the new
    // one comes in over the old one.
    std::string hold(const std::string& picture, const Layer& layer, Span& place)
    {
        const timeline::StillTime& still = layer.reel.takes.front().still;
        const std::int64_t first = place.start;
        const EdlItem& item = *layer.reel.takes.front().item;
        place = draft.frames.at({item.timeline.start_ns - still.before, item.timeline.end_ns + still.after});
        place.start = std::max<std::int64_t>(place.start, 0);
        const std::int64_t before = first - place.start;
        std::string filters =
            fmt::format("setpts=PTS-STARTPTS,tpad=start={}:stop={}:start_mode=clone:stop_mode=clone", before,
                        std::max<std::int64_t>(place.length(), 1));
        if (before > 0)
            filters += fmt::format(",format=yuva420p,fade=t=in:s=0:n={}:alpha=1", 2 * before);
        return writer.add(
            picture, fmt::format("{},trim=end_frame={},setpts=PTS+{}", filters, place.length(), place.start));
    }

    GraphWriter& writer;
    const Draft& draft;
};

}

std::string add_pictures(GraphWriter& writer, const Draft& draft)
{
    return Pictures(writer, draft).add();
}

}
