#include "media/formats.h"

#include <algorithm>

namespace vellamor::media
{

std::string Format::ratio() const
{
    std::string ratio(name);
    std::ranges::replace(ratio, 'x', ':');
    return ratio;
}

const Format& format_of(AspectPreset aspect)
{
    static constexpr Format FORMATS[] = {
        {AspectPreset::VERTICAL9X16, 1080, 1920, "9x16"},
        {AspectPreset::SQUARE1X1, 1080, 1080, "1x1"},
        {AspectPreset::PORTRAIT4X5, 1080, 1350, "4x5"},
        {AspectPreset::HORIZONTAL16X9, 1920, 1080, "16x9"},
    };
    return *std::ranges::find(FORMATS, aspect, &Format::aspect);
}

}
