#include "media/render/masks.h"

#include "core/time_ranges.h"
#include "core/timeline/reading.h"

#include <algorithm>
#include <cmath>

namespace vellamor::media
{

namespace
{

using timeline::Keys;

// Where a mask lies from left to right, or from top to bottom.
struct Side {
    // Of the mask in the list's frame, in its pixels.
    const Keys& starts;
    const Keys& lengths;
    std::uint32_t frame;
    std::uint32_t length;
    // The layer in that frame, as a part of it.
    double layer_start;
    double layer_length;
    // How a place in the list's frame becomes one in the layer.
    double shift;
    double scale;
    // Of the layer, in the pixels in which it is drawn.
    std::uint32_t drawn;
};

struct Reach {
    double start;
    double end;
};

struct Box {
    // Of ffmpeg: where the hidden rectangle lies in the layer, and where it is cut out of it.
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

// All that it hides at some time, as a part of the list's frame.
Reach reach(const Side& side)
{
    const Reach starts = values(side.starts);
    const Reach lengths = values(side.lengths);
    const double length = static_cast<double>(side.length) / side.frame;
    const auto start = [&](double middle) { return std::clamp(middle - length / 2, 0.0, 1 - length); };
    return {start(starts.start + lengths.start / 2), start(starts.end + lengths.end / 2) + length};
}

bool lies_on_layer(const Side& side)
{
    const Reach hidden = reach(side);
    return hidden.start < side.layer_start + side.layer_length && side.layer_start < hidden.end;
}

std::uint32_t even_up(double length)
{
    return static_cast<std::uint32_t>(2 * std::ceil(length / 2));
}

// Nothing when it lies beside what the layer shows.
std::optional<Box> fixed_box(const Side& side)
{
    const Reach hidden = reach(side);
    const double start =
        std::max(std::floor((side.shift + side.scale * hidden.start) * side.drawn / 2) * 2, 0.0);
    const double end =
        std::min<double>(even_up((side.shift + side.scale * hidden.end) * side.drawn - 0.001), side.drawn);
    if (end <= start)
        return {};
    const std::string place = fmt::format("{}", start);
    return Box{place, place, static_cast<std::uint32_t>(end - start)};
}

Box moving_box(const Side& side, const Grid& frames)
{
    const double magnified = side.scale * side.drawn / side.frame;
    const std::uint32_t length = even_up(side.length * magnified) + 2;
    const std::uint32_t patch = std::min(length, side.drawn);
    const std::string start =
        fmt::format("st(1,2*floor(({:.6f}+{:.6f}*clip(({}+{}/2)*{}-{},0,{}))/2))", side.shift * side.drawn,
                    magnified, keyed("t", frames, side.starts), keyed("t", frames, side.lengths), side.frame,
                    side.length / 2.0, side.frame - side.length);
    return {fmt::format("{};max(ld(1),min(0,ld(1)+{}))", start, length - patch),
            fmt::format("{};clip(ld(1),0,{})", start, side.drawn - patch), patch};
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

}

std::string hide_masked(GraphWriter& writer, const Draft& draft, const Layer& layer, std::string picture)
{
    // From the list's frame into what the layer shows of its picture.
    const timeline::Framing shown = {layer.in_frame.part, {0, 0, 1, 1}};
    const NormRect whole = timeline::to_frame(shown, timeline::to_picture(layer.in_list, {0, 0, 1, 1}));
    const NormRect& place = layer.in_list.place;
    for (const auto& [track, item, mask] : timeline::items<MaskItem>(draft.edl)) {
        const std::vector<Span> spans = covered(layer, item, draft.frames);
        if (spans.empty())
            continue;
        const auto size = timeline::mask_box(mask, 0, draft.edl.width, draft.edl.height);
        const Side across = {mask.x,  mask.w,  draft.edl.width, size.width, place.x,
                             place.w, whole.x, whole.w,         layer.width};
        const Side down = {mask.y,  mask.h,  draft.edl.height, size.height, place.y,
                           place.h, whole.y, whole.h,          layer.height};
        if (!lies_on_layer(across) || !lies_on_layer(down))
            continue;
        const bool is_fixed = !moves(across) && !moves(down);
        const auto x = is_fixed ? fixed_box(across) : moving_box(across, draft.frames);
        const auto y = is_fixed ? fixed_box(down) : moving_box(down, draft.frames);
        if (!x || !y)
            continue;
        const std::string time = enabled(draft.frames, spans);
        const std::string rest = writer.new_label();
        const std::string copy = writer.new_label();
        writer.add(picture, "split", rest + copy);
        const double magnified = whole.w * layer.width / draft.edl.width;
        const std::string hidden =
            writer.add(copy, fmt::format("crop={}:{}:'{}':'{}',{}:{}", x->length, y->length, x->source,
                                         y->source, effect(mask, magnified, x->length, y->length), time));
        picture = writer.add(rest + hidden, fmt::format("overlay='{}':'{}':{}", x->place, y->place, time));
    }
    return picture;
}

}
