#pragma once

#include "core/describe.h"

namespace vellamor
{

CHOICE(VerticalPosition, TOP, MIDDLE, BOTTOM)
// The typefaces that come with the program.
CHOICE(FontFamily, PLEX_SANS, PLEX_SERIF, PLEX_MONO)

// Colours are written "#1A2B3C". Without a background colour the text has an outline in place of a box.
struct SubtitleStyle {
    std::string font;
    double size_rel = 0;
    std::string color;
    std::string outline_color;
    std::optional<std::string> background_color;
    std::uint16_t max_chars_per_line = 0;
    std::uint8_t max_lines = 0;
    VerticalPosition position{};
    bool uppercase = false;
};
RECORD(SubtitleStyle, font, size_rel, color, outline_color, background_color, max_chars_per_line, max_lines,
       position, uppercase)

struct LowerThirdStyle {
    std::string font;
    std::string text_color;
    std::string bar_color;
    bool show_logo = false;
};
RECORD(LowerThirdStyle, font, text_color, bar_color, show_logo)

struct AssetLicense {
    std::string resource;
    std::string license;
    std::optional<std::string> source_url;
};
RECORD(AssetLicense, resource, license, source_url)

struct VisualIdentity {
    std::optional<std::string> logo_asset_id;
    std::string primary_color;
    std::string secondary_color;
    std::string text_color;
    std::string background_color;
    std::string heading_font;
    std::string body_font;
    double safe_margin_pct = 0;
    SubtitleStyle subtitle_style;
    LowerThirdStyle lower_third_style;
    std::vector<AssetLicense> asset_licenses;
};
RECORD(VisualIdentity, logo_asset_id, primary_color, secondary_color, text_color, background_color,
       heading_font, body_font, safe_margin_pct, subtitle_style, lower_third_style, asset_licenses)

}
