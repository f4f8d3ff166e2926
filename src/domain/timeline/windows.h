#pragma once

#include "domain/records/edls.h"

// What a zoom shows, a mask hides, a region highlights and a transition takes. The page works them out in the
// same way (ui/src/views/montaje/list); cases.json holds both to it.
namespace vellamor::timeline
{

// The part of the frame that fills it. It never leaves the frame.
NormRect zoom_window(const ZoomItem& zoom, std::int64_t time);

struct PixelBox {
    std::uint32_t x = 0;
    std::uint32_t y = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};
RECORD(PixelBox, x, y, width, height)

// As large as the largest keys for the whole time of the mask, around the middle of the keyed rectangle, and
// inside the frame.
PixelBox mask_box(const MaskItem& mask, std::int64_t time, std::uint32_t width, std::uint32_t height);

// At least 8 pixels wide and high, and inside the frame.
PixelBox region_box(const RegionHighlightItem& region, std::int64_t time, std::uint32_t width,
                    std::uint32_t height);

struct TransitionWindow {
    TransitionStyle style{};
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
};
RECORD(TransitionWindow, style, start_ns, end_ns)

// Of all transitions that are shown, in the order of the tracks.
std::vector<TransitionWindow> transition_windows(const EditDecisionList& edl);

}
