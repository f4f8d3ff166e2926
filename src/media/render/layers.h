#pragma once

#include "domain/timeline/framing.h"
#include "domain/timeline/windows.h"
#include "media/render/graph_writer.h"
#include "media/render/reels.h"

namespace vellamor::media
{

// A reel's picture and where it stands. It may begin left of the frame, or above it.
struct Layer {
    Reel reel;
    // In the frame for which the list was made, and in the one that is drawn.
    timeline::Framing in_list;
    timeline::Framing in_frame;
    // In pixels: what is cut out of the recorded picture, and what it fills.
    timeline::PixelBox part;
    std::int64_t x = 0;
    std::int64_t y = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    MediaShape shape{};
};

Layer layer_of(Reel reel, EdlTrackKind track, const Draft& draft);
}
