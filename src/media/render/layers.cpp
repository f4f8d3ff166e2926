#include "media/render/layers.h"

#include <algorithm>
#include <cmath>

namespace vellamor::media
{

namespace
{

// The colours of a picture are kept for two pixels at a time.
std::uint32_t even_length(double length, std::uint32_t most)
{
    return static_cast<std::uint32_t>(std::clamp<double>(std::round(length), 2, std::max(most, 2U))) & ~1U;
}

std::uint32_t even_start(double start, std::uint32_t length, std::uint32_t whole)
{
    return static_cast<std::uint32_t>(
               std::clamp<double>(std::round(start), 0, whole - std::min(length, whole))) &
           ~1U;
}

}

Layer layer_of(Reel reel, EdlTrackKind track, const Draft& draft)
{
    const MediaItem& in_list = reel.look();
    const Frame source = {reel.track->width.value_or(0), reel.track->height.value_or(0)};
    const MediaItem media = timeline::laid_out_anew(in_list, track, source, draft.list_layout, draft.layout);
    const Frame& frame = draft.frame;
    const auto in_frame = timeline::framing(media, source, frame);
    const auto& [part, place] = in_frame;
    const std::uint32_t part_width = even_length(part.w * source.width, source.width);
    const std::uint32_t part_height = even_length(part.h * source.height, source.height);
    const auto list_framing = timeline::framing(in_list, source, draft.list_frame);
    return {.reel = std::move(reel),
            .in_list = list_framing,
            .in_frame = in_frame,
            .part = {even_start(part.x * source.width, part_width, source.width),
                     even_start(part.y * source.height, part_height, source.height), part_width, part_height},
            .x = std::llround(place.x * frame.width),
            .y = std::llround(place.y * frame.height),
            .width = even_length(place.w * frame.width, frame.width),
            .height = even_length(place.h * frame.height, frame.height),
            .shape = media.shape.value_or(MediaShape::RECTANGLE)};
}

}
