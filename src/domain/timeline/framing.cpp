#include "domain/timeline/framing.h"

#include <algorithm>

namespace vellamor::timeline
{

namespace
{

constexpr NormRect WHOLE = {0, 0, 1, 1};

// Where a rectangle lies that stands in one as it stands in the other.
NormRect carry(const NormRect& rect, const NormRect& from, const NormRect& to)
{
    constexpr double LEAST = 1e-6;
    const double across = to.w / std::max(from.w, LEAST);
    const double down = to.h / std::max(from.h, LEAST);
    return {to.x + (rect.x - from.x) * across, to.y + (rect.y - from.y) * down, rect.w * across,
            rect.h * down};
}

}

Framing framing(const MediaItem& media, const Frame& source, const Frame& frame)
{
    const NormRect place = media.placement.value_or(WHOLE);
    NormRect part = media.crop.value_or(WHOLE);
    // Wider than its place, or higher.
    const double excess = part.w * std::max(source.width, 1U) * place.h * std::max(frame.height, 1U) /
                          (part.h * std::max(source.height, 1U) * place.w * std::max(frame.width, 1U));
    if (excess > 1) {
        part.x += part.w * (1 - 1 / excess) / 2;
        part.w /= excess;
    } else {
        part.y += part.h * (1 - excess) / 2;
        part.h *= excess;
    }
    return {part, place};
}

NormRect to_picture(const Framing& framing, const NormRect& in_frame)
{
    return carry(in_frame, framing.place, framing.part);
}

NormRect to_frame(const Framing& framing, const NormRect& in_picture)
{
    return carry(in_picture, framing.part, framing.place);
}

}
