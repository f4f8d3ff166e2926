#include "media/render/masks.h"

#include "core/time_ranges.h"
#include "core/timeline/reading.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace vellamor::media
{

namespace
{

using timeline::Keys;

// From where to where, as a part of a frame.
struct Reach {
    double start;
    double end;
};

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

    double start(double middle) const { return std::clamp(middle - length() / 2, 0.0, 1 - length()); }
};

// At the edge of what the list shows of a picture, the hidden thing may go on behind it, where the new frame
// shows more. There the mask is as long again.
struct Edges {
    bool before = false;
    bool after = false;

    auto operator<=>(const Edges&) const = default;
};

struct Box {
    // For ffmpeg: where it lies in the layer, and where it is cut out of it.
    std::string place;
    std::string source;
    std::uint32_t length = 0;
};

Reach values(const Keys& keys)
{
    const auto [least, most] = std::ranges::minmax(keys, {}, &Keyframe::value);
    return {least.value, most.value};
}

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

bool lies_on_layer(const Side& side)
{
    const Reach hidden = reach(side);
    return hidden.start < side.layer.end && side.layer.start < hidden.end;
}

bool shows_more(const Side& side)
{
    return side.seen.start > 0.001 || side.seen.end < 0.999;
}

Edges edges_at(const Side& side, std::int64_t time)
{
    constexpr double CLOSE = 0.01;
    if (!shows_more(side))
        return {};
    const double start =
        side.start(timeline::value_at(side.starts, time, 0) + timeline::value_at(side.lengths, time, 0) / 2);
    return {start<side.layer.start + CLOSE, start + side.length()> side.layer.end - CLOSE};
}

std::uint32_t even_up(double length)
{
    return static_cast<std::uint32_t>(2 * std::ceil(length / 2));
}

// Nothing when it lies beside what the layer shows.
std::optional<Box> fixed_box(const Side& side, const Edges& edges)
{
    const Reach hidden = reach(side);
    const auto pixels = [&](double place) { return (side.shift + side.scale * place) * side.layer_pixels; };
    const double first = pixels(hidden.start - (edges.before ? side.length() : 0));
    const double last = pixels(hidden.end + (edges.after ? side.length() : 0));
    const double start = std::max(std::floor(first / 2) * 2, 0.0);
    const double end = std::min<double>(std::ceil((last - 0.001) / 2) * 2, side.layer_pixels);
    if (end <= start)
        return {};
    const std::string place = fmt::format("{}", start);
    return Box{place, place, static_cast<std::uint32_t>(end - start)};
}

Box moving_box(const Side& side, const Edges& edges, const Grid& frames)
{
    const double magnified = side.scale * side.layer_pixels / side.frame_pixels;
    const std::uint32_t before = edges.before ? side.mask_pixels : 0;
    const std::uint32_t after = edges.after ? side.mask_pixels : 0;
    const std::uint32_t length = even_up((before + side.mask_pixels + after) * magnified) + 2;
    const std::uint32_t patch = std::min(length, side.layer_pixels);
    const std::string start = fmt::format(
        "st(1,2*floor(({:.6f}+{:.6f}*(clip(({}+{}/2)*{}-{},0,{})-{}))/2))", side.shift * side.layer_pixels,
        magnified, keyed("t", frames, side.starts), keyed("t", frames, side.lengths), side.frame_pixels,
        side.mask_pixels / 2.0, side.frame_pixels - side.mask_pixels, before);
    return {fmt::format("{};max(ld(1),min(0,ld(1)+{}))", start, length - patch),
            fmt::format("{};clip(ld(1),0,{})", start, side.layer_pixels - patch), patch};
}

std::string effect(const MaskItem& mask, double magnified, std::uint32_t width, std::uint32_t height)
{
    const double strength = std::clamp(mask.strength, 0.0, 1.0);
    if (mask.effect == MaskEffect::SOLID)
        return "drawbox=color=black:t=fill";
    if (mask.effect == MaskEffect::BLUR)
        return fmt::format("gblur=sigma={:.6f}:steps=2", (strength * 40 + 8) * magnified);
    const double block = std::max(std::round(std::min(width, height) / 3.0 * strength + 8 * magnified), 2.0);
    return fmt::format("pixelize=w={0}:h={0}", std::min<double>(block, std::min(width, height)));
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

using BothEdges = std::pair<Edges, Edges>;

std::map<BothEdges, std::vector<Span>> by_edges(const Side& across, const Side& down,
                                                const std::vector<Span>& spans, const Grid& frames)
{
    const auto edges = [&](std::int64_t time) {
        return BothEdges(edges_at(across, time), edges_at(down, time));
    };
    if ((!moves(across) && !moves(down)) || (!shows_more(across) && !shows_more(down)))
        return {{edges(0), spans}};
    std::map<BothEdges, std::vector<Span>> found;
    for (const Span& span : spans)
        for (std::int64_t frame = span.start; frame < span.end; ++frame) {
            std::vector<Span>& alike = found[edges(frames.ns(frame))];
            if (!alike.empty() && alike.back().end == frame)
                ++alike.back().end;
            else
                alike.push_back({frame, frame + 1});
        }
    return found;
}

}

std::string hide_masked(GraphWriter& writer, const Draft& draft, const Layer& layer, std::string picture)
{
    // From the list's frame into what the layer shows of its picture.
    const timeline::Framing shown = {layer.in_frame.part, {0, 0, 1, 1}};
    const NormRect whole = timeline::to_frame(shown, timeline::to_picture(layer.in_list, {0, 0, 1, 1}));
    const NormRect seen = timeline::to_frame(shown, layer.in_list.part);
    const NormRect& place = layer.in_list.place;
    const double magnified = whole.w * layer.width / draft.edl.width;
    for (const auto& [track, item, mask] : timeline::items<MaskItem>(draft.edl)) {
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
        const bool is_fixed = !moves(across) && !moves(down);
        for (const auto& [edges, times] : by_edges(across, down, spans, draft.frames)) {
            const auto x =
                is_fixed ? fixed_box(across, edges.first) : moving_box(across, edges.first, draft.frames);
            const auto y =
                is_fixed ? fixed_box(down, edges.second) : moving_box(down, edges.second, draft.frames);
            if (!x || !y)
                continue;
            const std::string time = enabled(draft.frames, times);
            const std::string rest = writer.new_label();
            const std::string copy = writer.new_label();
            writer.add(picture, "split", rest + copy);
            const std::string hidden =
                writer.add(copy, fmt::format("crop={}:{}:'{}':'{}',{}:{}", x->length, y->length, x->source,
                                             y->source, effect(mask, magnified, x->length, y->length), time));
            picture =
                writer.add(rest + hidden, fmt::format("overlay='{}':'{}':{}", x->place, y->place, time));
        }
    }
    return picture;
}

}
