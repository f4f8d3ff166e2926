#include "domain/subtitle_script/visual_style.h"

#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/records/profiles.h"
#include "domain/subtitle_script/writing.h"

namespace vellamor::subtitle_script
{

const VisualIdentity& default_visual_identity()
{
    static const VisualIdentity visual = {
        .logo_asset_id = {},
        .primary_color = "#F4C542",
        .secondary_color = "#7FD4FF",
        .text_color = "#F5F5F2",
        .background_color = "#16171A",
        .heading_font = "IBM Plex Sans",
        .body_font = "IBM Plex Sans",
        .safe_margin_pct = 6,
        .subtitle_style = {.font = "IBM Plex Sans",
                           .size_rel = 0.042,
                           .color = "#FFFFFF",
                           .outline_color = "#000000",
                           .background_color = {},
                           .max_chars_per_line = 32,
                           .max_lines = 2,
                           .position = VerticalPosition::BOTTOM},
        .lower_third_style = {.font = "IBM Plex Sans", .text_color = "#16171A", .bar_color = "#F4C542"},
        .asset_licenses = {},
    };
    return visual;
}

AuthorStyle author_style(Transaction& transaction)
{
    const auto profile = store::find<BrandProfile>(transaction, projects::current_identity(transaction).id);
    return profile ? AuthorStyle{profile->visual, true} : AuthorStyle{default_visual_identity(), false};
}

std::string_view text_color_on(std::string_view background)
{
    const auto rgb = parse_color(background);
    const bool is_dark = rgb && 0.2126 * rgb->red + 0.7152 * rgb->green + 0.0722 * rgb->blue <= 150;
    return is_dark ? "#FFFFFF" : "#16171A";
}

std::string emphasis_color(const VisualIdentity& visual)
{
    constexpr double CLOSE = 90;
    const SubtitleStyle& subtitles = visual.subtitle_style;
    const auto text = parse_color(subtitles.color);
    const auto background = parse_color(subtitles.background_color.value_or(""));
    for (const std::string& candidate :
         {visual.primary_color, visual.secondary_color, default_visual_identity().primary_color,
          default_visual_identity().secondary_color}) {
        const auto color = parse_color(candidate);
        if (color && !(text && color_distance(*color, *text) < CLOSE) &&
            !(background && color_distance(*color, *background) < CLOSE))
            return candidate;
    }
    return default_visual_identity().primary_color;
}

}
