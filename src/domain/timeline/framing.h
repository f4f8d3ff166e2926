#pragma once

#include "domain/records/edl_items.h"
#include "domain/records/frame.h"

// How a recorded picture stands in the frame of a piece. Each format frames it anew, so what lies on a
// picture is carried through it: from the frame of the list into the picture, and from there into another
// frame. The page works it out in the same way (ui/src/views/montaje/list); cases.json holds both to it.
namespace vellamor::timeline
{

// The part of the picture that is seen fills the place in the frame. Both are fractions.
struct Framing {
    NormRect part;
    NormRect place;
};
RECORD(Framing, part, place)

// A picture covers its place. What doesn't fit is cut off on both sides.
Framing framing(const MediaItem& media, const Frame& source, const Frame& frame);

// Rectangles may reach beyond what is seen.
NormRect to_picture(const Framing& framing, const NormRect& in_frame);
NormRect to_frame(const Framing& framing, const NormRect& in_picture);

}
