#include "media/render/masks.h"

#include "domain/subtitle_script/writing.h"
#include "domain/time_ranges.h"
#include "domain/timeline/reading.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace vellamor::media
{

namespace
{

using subtitle_script::Box;
using timeline::Keys;

// From where to where, as a part of a frame.
struct Reach {
    double start;
    double end;
};

Reach values(const Keys& keys)
{
    const auto [least, most] = std::ranges::minmax(keys, {}, &Keyframe::value);
    return {least.value, most.value};
}

// Where a mask lies on a layer, from left to right or from top to bottom.
struct Side {
    // In the list's frame.
    const Keys& starts;
    const Keys& lengths;
    std::uint32_t frame_pixels;
    std::uint32_t mask_pixels;
    Reach layer;
    // How a place in that frame becomes one in the layer, and what the list shows of the layer's picture.
    double shift;
    double scale;
    Reach seen;
    std::uint32_t layer_pixels;

    double length() const { return static_cast<double>(mask_pixels) / frame_pixels; }

    // All of its keys lie beside the list's frame: it hides what only other formats show.
    bool is_beside() const
    {
        return values(starts).start >= 1 || values(starts).end + values(lengths).end <= 0;
    }

    double start(double middle) const
    {
        const double start = middle - length() / 2;
        return is_beside() ? start : std::clamp(start, 0.0, 1 - length());
    }
};

bool moves(const Side& side)
{
    const Reach starts = values(side.starts);
    const Reach lengths = values(side.lengths);
    return starts.start != starts.end || lengths.start != lengths.end;
}

// All that it hides at some time.
Reach reach(const Side& side)
{
    const Reach starts = values(side.starts);
    const Reach lengths = values(side.lengths);
    return {side.start(starts.start + lengths.start / 2),
            side.start(starts.end + lengths.end / 2) + side.length()};
}

bool shows_more(const Side& side)
{
    return side.seen.start > 0.001 || side.seen.end < 0.999;
}

bool lies_on_layer(const Side& side)
{
    const Reach hidden = reach(side);
    // A picture that ends at the edge of the frame goes on behind it.
    if (side.is_beside())
        return shows_more(side) && (hidden.end <= 0 ? side.layer.start <= 0 : side.layer.end >= 1);
    return hidden.start < side.layer.end && side.layer.start < hidden.end;
}

// Where it lies at a time, in even pixels; nothing when that is beside what the layer shows.
std::optional<Reach> reach_at(const Side& side, std::int64_t time)
{
    constexpr double CLOSE = 0.01;
    double start =
        side.start(timeline::value_at(side.starts, time, 0) + timeline::value_at(side.lengths, time, 0) / 2);
    double end = start + side.length();
    // At the edge of what the list shows of a picture, the hidden thing may go on behind it, where the new
    // frame shows more. There the mask is as long again.
    if (shows_more(side) && !side.is_beside()) {
        const bool is_at_start = start < side.layer.start + CLOSE;
        const bool is_at_end = end > side.layer.end - CLOSE;
        start -= is_at_start ? side.length() : 0;
        end += is_at_end ? side.length() : 0;
    }
    const auto pixels = [&](double place) { return (side.shift + side.scale * place) * side.layer_pixels; };
    const double first = std::max(std::floor(pixels(start) / 2) * 2, 0.0);
    const double last = std::min<double>(std::ceil((pixels(end) - 0.001) / 2) * 2, side.layer_pixels);
    return first < last ? std::optional(Reach{first, last}) : std::nullopt;
}

// The pictures of the layer that the mask covers. A picture may be shown a little earlier or later than it
// was recorded, so there is one more on each side, unless another take begins there.
std::vector<Span> covered(const Layer& layer, const EdlItem& mask, const Grid& frames)
{
    std::vector<Span> spans;
    const Span whole = frames.at(mask.timeline);
    for (const Take& take : layer.reel.takes) {
        if (!ranges::overlap(take.item->timeline, mask.timeline))
            continue;
        const Span span = {std::max(whole.start - 1, take.place.start),
                           std::min(whole.end + 1, take.place.end)};
        if (span.length() <= 0)
            continue;
        if (!spans.empty() && spans.back().end == span.start)
            spans.back().end = span.end;
        else
            spans.push_back(span);
    }
    return spans;
}

Box united(const Box& one, const Box& other)
{
    return {std::min(one.left, other.left), std::min(one.top, other.top), std::max(one.right, other.right),
            std::max(one.bottom, other.bottom)};
}

// What is hidden of the layer for some of its pictures, in even pixels.
struct Cover {
    Span frames;
    Box box;
};

std::vector<Cover> covers_of(const Side& across, const Side& down, const std::vector<Span>& spans,
                             const Grid& frames)
{
    const auto box_at = [&](std::int64_t frame) -> std::optional<Box> {
        const auto x = reach_at(across, frames.ns(frame));
        const auto y = reach_at(down, frames.ns(frame));
        return x && y ? std::optional(Box{x->start, y->start, x->end, y->end}) : std::nullopt;
    };
    std::vector<Cover> covers;
    const bool is_fixed = !moves(across) && !moves(down);
    for (const Span& span : spans) {
        auto box = box_at(span.start);
        if (is_fixed) {
            if (box)
                covers.push_back({span, *box});
            continue;
        }
        for (std::int64_t frame = span.start; frame < span.end; ++frame) {
            // A picture stays until the next one, and the mask goes on over it.
            const auto next = box_at(frame + 1);
            if (box)
                covers.push_back({{frame, frame + 1}, next ? united(*box, *next) : *box});
            box = next;
        }
    }
    return covers;
}

// Masks that hide in the same way are one layer, whatever their number: a script draws where they lie, and
// ffmpeg hides all of them at once.
class MaskLayer
{
public:
    explicit MaskLayer(const std::vector<Cover>& covers) : covers(covers), box(covers.front().box)
    {
        std::vector<Span> spans;
        for (const Cover& cover : covers) {
            box = united(box, cover.box);
            spans.push_back(cover.frames);
        }
        std::ranges::sort(spans, {}, &Span::start);
        for (const Span& span : spans)
            if (!times.empty() && span.start <= times.back().end)
                times.back().end = std::max(times.back().end, span.end);
            else
                times.push_back(span);
    }

    std::string hide(GraphWriter& writer, const std::string& picture, const Grid& frames,
                     const std::string& effect) const
    {
        const std::string time = enabled(frames, times);
        const std::string rest = writer.new_label();
        const std::string hidden = writer.new_label();
        const std::string places = writer.new_label();
        const std::string cut =
            fmt::format("crop={}:{}:{}:{}", box.right - box.left, box.bottom - box.top, box.left, box.top);
        writer.add(picture, "split=3", rest + hidden + places);
        const std::string seen = writer.add(hidden, fmt::format("{},{}:{}", cut, effect, time));
        const std::string shape =
            writer.add(places, fmt::format("{},format=gray,lut=c0=0,{},lut=c0='if(gt(val,100),255,0)'", cut,
                                           draw(writer, frames, "#FFFFFF")));
        return writer.add(rest + writer.add(seen + shape, "alphamerge"),
                          fmt::format("overlay={}:{}:{}", box.left, box.top, time));
    }

    std::string blacken(GraphWriter& writer, const std::string& picture, const Grid& frames,
                        const Layer& layer)
    {
        box = {0, 0, static_cast<double>(layer.width), static_cast<double>(layer.height)};
        return writer.add(picture, draw(writer, frames, "#000000"));
    }

private:
    std::string draw(GraphWriter& writer, const Grid& frames, std::string_view color) const
    {
        // Scripts count in hundredths of a second. None begins late or ends early.
        constexpr double HUNDREDTH_NS = 1e7;
        const auto moment = [&](std::int64_t frame) {
            return frames.limit_before(frame) * 1e9 / HUNDREDTH_NS;
        };
        const Frame frame = {static_cast<std::uint32_t>(box.right - box.left),
                             static_cast<std::uint32_t>(box.bottom - box.top)};
        std::string script = subtitle_script::header(frame) + std::string(subtitle_script::SHAPE_STYLE) +
                             std::string(subtitle_script::EVENTS);
        for (const auto& [span, place] : covers)
            script += subtitle_script::shape(
                0,
                subtitle_script::time(
                    static_cast<std::int64_t>(std::floor(moment(span.start)) * HUNDREDTH_NS)),
                subtitle_script::time(static_cast<std::int64_t>(std::ceil(moment(span.end)) * HUNDREDTH_NS)),
                color, 0, "",
                subtitle_script::rectangle({place.left - box.left, place.top - box.top,
                                            place.right - box.left, place.bottom - box.top}));
        const std::string name = fmt::format("mascaras-{}.ass", writer.graph.files.size());
        writer.graph.files.push_back({name, std::move(script)});
        return fmt::format("subtitles={}:fontsdir={}", name, FONTS_FOLDER);
    }

    const std::vector<Cover>& covers;
    Box box;
    std::vector<Span> times;
};

// Few sizes of blocks, so that masks of many sizes are still few layers.
double block_of(double wanted)
{
    double block = 4;
    while (block < wanted)
        block = std::ceil(block * 1.4);
    return block;
}

std::string effect(const MaskItem& mask, double magnified, const timeline::PixelBox& size)
{
    const double strength = std::clamp(mask.strength, 0.0, 1.0);
    if (mask.effect == MaskEffect::BLUR)
        return fmt::format("gblur=sigma={:.6f}:steps=2", (strength * 40 + 8) * magnified);
    return fmt::format("pixelize=w={0}:h={0}",
                       block_of((std::min(size.width, size.height) / 3.0 * strength + 8) * magnified));
}

}

std::string hide_masked(GraphWriter& writer, const Draft& draft, const Layer& layer,
                        const std::string& picture)
{
    std::map<std::string, std::vector<Cover>> hidden;
    std::vector<Cover> black;
    // From the list's frame into what the layer shows of its picture.
    const timeline::Framing shown = {layer.in_frame.part, {0, 0, 1, 1}};
    const NormRect whole = timeline::to_frame(shown, timeline::to_picture(layer.in_list, {0, 0, 1, 1}));
    const NormRect seen = timeline::to_frame(shown, layer.in_list.part);
    const NormRect& place = layer.in_list.place;
    const double magnified = whole.w * layer.width / draft.edl.width;
    for (const auto& [track, item, mask] : timeline::items<MaskItem>(draft.edl)) {
        if (mask.track_id && mask.track_id != layer.reel.track->id)
            continue;
        const std::vector<Span> spans = covered(layer, item, draft.frames);
        if (spans.empty())
            continue;
        const auto size = timeline::mask_box(mask, 0, draft.edl.width, draft.edl.height);
        const Side across = {
            mask.x,  mask.w,  draft.edl.width,           size.width, {place.x, place.x + place.w},
            whole.x, whole.w, {seen.x, seen.x + seen.w}, layer.width};
        const Side down = {
            mask.y,  mask.h,  draft.edl.height,          size.height, {place.y, place.y + place.h},
            whole.y, whole.h, {seen.y, seen.y + seen.h}, layer.height};
        if (!lies_on_layer(across) || !lies_on_layer(down))
            continue;
        const std::vector<Cover> covers = covers_of(across, down, spans, draft.frames);
        std::vector<Cover>& alike =
            mask.effect == MaskEffect::SOLID ? black : hidden[effect(mask, magnified, size)];
        alike.insert(alike.end(), covers.begin(), covers.end());
    }
    std::string left = picture;
    for (const auto& [effect, covers] : hidden)
        if (!covers.empty())
            left = MaskLayer(covers).hide(writer, left, draft.frames, effect);
    // What is black must stay so.
    return black.empty() ? left : MaskLayer(black).blacken(writer, left, draft.frames, layer);
}

}
