#pragma once

#include "domain/records/visual_identity.h"

namespace vellamor
{

CHOICE(LogoShape, CIRCLE, ROUNDED_SQUARE, NONE)
CHOICE(LogoLayout, MARK, HORIZONTAL, STACKED)
CHOICE(LogoColor, PRIMARY, ACCENT, TEXT)
CHOICE(SubtitleLook, OUTLINE, BRAND_BOX, DARK_BOX)
CHOICE(FontRole, HEADING, BODY)
CHOICE(BarColor, PRIMARY, ACCENT, DARK)
CHOICE(FooterMode, NONE, NAME, NAME_AND_TAGLINE)

struct BuiltinFont {
    FontFamily family{};
};
RECORD(BuiltinFont, family)

struct ImportedFontChoice {
    std::string font_id;
};
RECORD(ImportedFontChoice, font_id)

VARIANT(FontChoice, "source", (BUILTIN, BuiltinFont), (IMPORTED, ImportedFontChoice))

struct LogoDesign {
    std::string initials;
    LogoShape shape{};
    LogoLayout layout{};
    LogoColor color{};
    bool show_tagline = false;
};
RECORD(LogoDesign, initials, shape, layout, color, show_tagline)

struct NoLogo {
};
RECORD(NoLogo)

struct GeneratedLogo {
    LogoDesign design;
};
RECORD(GeneratedLogo, design)

struct ImportedLogo {
    std::string asset_id;
};
RECORD(ImportedLogo, asset_id)

VARIANT(LogoChoice, "kind", (NONE, NoLogo), (GENERATED, GeneratedLogo), (IMPORTED, ImportedLogo))

struct Palette {
    std::string primary;
    std::string secondary;
    std::string accent;
    std::string text;
    std::string background;
};
RECORD(Palette, primary, secondary, accent, text, background)

struct Typography {
    FontChoice heading;
    FontChoice body;
};
RECORD(Typography, heading, body)

struct SubtitleOptions {
    SubtitleLook look{};
    FontRole font{};
    double size_rel = 0;
    VerticalPosition position{};
    bool uppercase = false;
    std::uint16_t max_chars_per_line = 0;
    std::uint8_t max_lines = 0;
};
RECORD(SubtitleOptions, look, font, size_rel, position, uppercase, max_chars_per_line, max_lines)

struct LowerThirdOptions {
    BarColor bar{};
    bool show_logo = false;
};
RECORD(LowerThirdOptions, bar, show_logo)

struct SlideOptions {
    bool show_logo = false;
    bool show_page_number = false;
    FooterMode footer{};
};
RECORD(SlideOptions, show_logo, show_page_number, footer)

// What the author chose; the visual identity in the profile is worked out from it.
struct BrandKit {
    std::uint32_t schema_version = 1;
    std::string public_name;
    std::string tagline;
    Palette palette;
    std::optional<std::string> seed_color;
    Typography typography;
    LogoChoice logo;
    SubtitleOptions subtitles;
    LowerThirdOptions lower_third;
    double safe_margin_pct = 0;
    SlideOptions slide;
};
RECORD(BrandKit, schema_version, public_name, tagline, palette, LEFT_OUT(seed_color), typography, logo,
       subtitles, lower_third, safe_margin_pct, slide)

}
