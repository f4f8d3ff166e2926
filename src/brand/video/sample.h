#pragma once

#include "domain/records/edls.h"
#include "domain/records/visual_identity.h"

// How the brand looks on a video: a subtitle, and the author's name above it.
namespace vellamor::brand
{

// Sizes are pixels of the frame.
struct VideoTextStyle {
    std::string font;
    // The height of a line.
    double size = 0;
    std::string color;
    // Of the outline, or of the box.
    std::string outline_color;
    double outline_opacity = 1;
    bool boxed = false;
    double outline = 0;
    bool bold = false;
    // As on a keypad of numbers: 7 is the upper left corner.
    std::uint8_t alignment = 0;
    std::uint32_t margin_side = 0;
    std::uint32_t margin_v = 0;
};
RECORD(VideoTextStyle, font, size, color, outline_color, outline_opacity, boxed, outline, bold, alignment,
       margin_side, margin_v)

struct VideoFrameLayout {
    AspectPreset aspect{};
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint32_t safe_side = 0;
    std::uint32_t safe_top = 0;
    std::uint32_t safe_bottom = 0;
    VideoTextStyle subtitle;
    VideoTextStyle lower_third;
    std::vector<std::string> subtitle_lines;
    std::string lower_third_title;
    std::string lower_third_subtitle;
    // The subtitle script with which ffmpeg writes these texts, lines and places included.
    std::string script;
};
RECORD(VideoFrameLayout, aspect, width, height, safe_side, safe_top, safe_bottom, subtitle, lower_third,
       subtitle_lines, lower_third_title, lower_third_subtitle, script)

VideoFrameLayout sample_frame(AspectPreset aspect, const VisualIdentity& look, std::string_view name,
                              std::string_view tagline);

}
