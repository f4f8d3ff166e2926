#pragma once

#include "brand/kit/storage.h"
#include "domain/records/edls.h"

namespace vellamor::brand
{

struct FrameArgs {
    BrandKit kit;
    AspectPreset aspect{};
};
RECORD(FrameArgs, kit, aspect)

struct VideoFrameImage {
    std::string path;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    AspectPreset aspect{};
};
RECORD(VideoFrameImage, path, width, height, aspect)

// The sample as an export writes it into a video, half as large. One of each aspect is kept.
VideoFrameImage video_frame(AppContext& context, const FrameArgs& args);

}
