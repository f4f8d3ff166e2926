#include "core/timeline/reading.h"
#include "media/render/layers.h"
#include "media/render/masks.h"

#include <algorithm>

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
           layer.height == draft.frame.height && layer.shape() == MediaShape::RECTANGLE &&
           !layer.reel.is_crossfaded();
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
                Layer layer = layer_of(std::move(reel), draft);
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

    // Its pictures have the times at which the piece shows them.
    std::string add_picture(const Layer& layer)
    {
        const Selection selection = select(layer.reel, draft.frames);
        std::string filters = fmt::format("fps={:.6f}:start_time=0", draft.frames.per_second);
        filters += selection.taken.empty() ? fmt::format(",trim=end_frame={}", selection.length)
                                           : fmt::format(",select='{}'", selection.taken);
        filters += fmt::format(",setpts='{}'", selection.place);
        const auto& [x, y, width, height] = layer.part;
        if (width != layer.reel.track->width || height != layer.reel.track->height)
            filters += fmt::format(",crop={}:{}:{}:{}", width, height, x, y);
        if (width != layer.width || height != layer.height)
            filters += fmt::format(",scale={}:{}:flags=lanczos", layer.width, layer.height);
        const std::string input = writer.read(*layer.reel.track, layer.reel.source(draft.frames));
        return hide_masked(writer, draft, layer,
                           writer.add(input + "v]", filters + ",format=yuv420p,setsar=1"));
    }

    // What fills the frame on the lowest track: one layer after the other, each up to where the next one
    // begins. That takes less time than to draw them onto a black picture.
    std::string add_ground(const std::vector<Layer>& layers)
    {
        std::string parts;
        std::vector<Span> gaps;
        std::int64_t start = 0;
        for (std::size_t index = 0; index < layers.size(); ++index) {
            const Reel& reel = layers[index].reel;
            const std::int64_t end =
                index + 1 < layers.size() ? layers[index + 1].reel.place().start : draft.length;
            std::string filters;
            std::int64_t shown = start;
            for (const Span& place : reel.places()) {
                if (shown < place.start)
                    gaps.push_back({shown, place.start});
                shown = place.end;
            }
            if (shown < end)
                gaps.push_back({shown, end});
            if (reel.places().size() > 1 || reel.place().start > start)
                filters = fmt::format("fps={:.6f}:start_time={:.6f},", draft.frames.per_second,
                                      static_cast<double>(start) / draft.frames.per_second);
            // The recording may end a little before what is asked of it.
            filters += fmt::format("tpad=stop=-1:stop_mode=clone,trim=end_frame={},setpts=PTS-STARTPTS",
                                   end - start);
            parts += writer.add(add_picture(layers[index]), filters);
            start = end;
        }
        if (layers.size() > 1)
            parts = writer.add(parts, fmt::format("concat=n={}", layers.size()));
        if (!gaps.empty())
            parts = writer.add(parts, "drawbox=color=black:t=fill:" + enabled(draft.frames, gaps));
        return parts;
    }

    std::string lay_over(const std::string& canvas, const Layer& layer)
    {
        std::string picture = add_picture(layer);
        if (layer.shape() != MediaShape::RECTANGLE)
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
                        layer.shape() == MediaShape::CIRCLE ? CIRCLE : ROUNDED));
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
