#include "media/render/masks.h"

#include "domain/time_ranges.h"
#include "domain/timeline/reading.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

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

Edges edges_at(const Side& side, std::int64_t time)
{
    constexpr double CLOSE = 0.01;
    if (!shows_more(side) || side.is_beside())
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
    const std::string in_list =
        fmt::format("({}+{}/2)*{}-{}", keyed("t", frames, side.starts), keyed("t", frames, side.lengths),
                    side.frame_pixels, side.mask_pixels / 2.0);
    const std::string start = fmt::format(
        "st(1,2*floor(({:.6f}+{:.6f}*({}-{}))/2))", side.shift * side.layer_pixels, magnified,
        side.is_beside() ? in_list
                         : fmt::format("clip({},0,{})", in_list, side.frame_pixels - side.mask_pixels),
        before);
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

// The filters that cut it out of the picture, hide what it shows, and lay it over the picture.
struct Patch {
    std::string cut;
    std::string lay;
    std::vector<Span> times;
    bool is_black = false;
};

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

std::string lay_over(GraphWriter& writer, const std::string& picture,
                     const std::vector<const Patch*>& patches)
{
    if (patches.empty())
        return picture;
    std::string rest = writer.new_label();
    std::string copies;
    std::vector<std::string> labels;
    for (std::size_t index = 0; index < patches.size(); ++index)
        copies += labels.emplace_back(writer.new_label());
    writer.add(picture, fmt::format("split={}", patches.size() + 1), rest + copies);
    for (std::size_t index = 0; index < patches.size(); ++index)
        rest = writer.add(rest + writer.add(labels[index], patches[index]->cut), patches[index]->lay);
    return rest;
}

// Each patch takes time for every picture that goes by, seen or not. So where there are many, the pictures go
// different ways: past those only that are seen at their time.
std::string add_patches(GraphWriter& writer, const std::string& picture, const std::vector<Patch>& patches,
                        const Span& span, const Grid& frames)
{
    constexpr std::size_t FEW = 2;
    std::set<std::int64_t> limits = {span.start, span.end};
    std::vector<const Patch*> all;
    for (const Patch& patch : patches) {
        all.push_back(&patch);
        for (const Span& time : patch.times)
            limits.insert({time.start, time.end});
    }
    if (patches.size() <= FEW)
        return lay_over(writer, picture, all);
    std::string ways;
    std::vector<std::string> labels;
    for (std::size_t index = 1; index < limits.size(); ++index)
        ways += labels.emplace_back(writer.new_label());
    writer.add(picture, fmt::format("split={}", labels.size()), ways);
    std::string ends;
    auto start = limits.begin();
    for (const std::string& label : labels) {
        const std::int64_t from = *start;
        const std::int64_t to = *++start;
        std::vector<const Patch*> seen;
        std::ranges::copy_if(all, std::back_inserter(seen), [&](const Patch* patch) {
            return std::ranges::any_of(
                patch->times, [&](const Span& time) { return time.start <= from && to <= time.end; });
        });
        const std::string part = writer.add(label, fmt::format("trim=start_pts={}:end_pts={}", from, to));
        ends += writer.add(lay_over(writer, part, seen), "setpts=PTS-STARTPTS");
    }
    // The parts count from 0, and in other units.
    return writer.add(ends, fmt::format("concat=n={},settb=1/{:.6f},setpts=PTS+{}", labels.size(),
                                        frames.per_second, span.start));
}

}

std::string hide_masked(GraphWriter& writer, const Draft& draft, const Layer& layer, const Span& span,
                        const std::string& picture)
{
    std::vector<Patch> patches;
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
            patches.push_back({fmt::format("crop={}:{}:'{}':'{}',{}:{}", x->length, y->length, x->source,
                                           y->source, effect(mask, magnified, x->length, y->length), time),
                               fmt::format("overlay='{}':'{}':{}", x->place, y->place, time), times,
                               mask.effect == MaskEffect::SOLID});
        }
    }
    // What is black must stay so.
    std::ranges::stable_partition(patches, [](const Patch& patch) { return !patch.is_black; });
    return add_patches(writer, picture, patches, span, draft.frames);
}

}
