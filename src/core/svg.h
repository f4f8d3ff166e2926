#pragma once

#include <string_view>

namespace vellamor
{

enum class SvgContent {
    // It is no picture at all.
    NONE,
    // Nothing but a drawing.
    DRAWING,
    // Also what runs, or asks for things outside the file.
    ACTIVE,
};

SvgContent judge_svg(std::string_view bytes);

}
