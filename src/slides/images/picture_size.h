#pragma once

#include <cstdint>
#include <string_view>

namespace vellamor::slides
{

struct PictureSize {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    // Otherwise it is a PNG.
    bool is_jpeg = false;
};

// As the file's header has it. Phones store upright photos lying down, with a note to turn them. Refuses what
// is no PNG or JPEG, and what is too large to be drawn.
PictureSize picture_size(std::string_view bytes);

}
