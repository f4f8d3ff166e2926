#include "brand/video/sample.h"

#include "core/capitals.h"
#include "core/error.h"
#include "core/text.h"
#include "domain/subtitle_script/piece_script.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace vellamor::brand
{

namespace
{

constexpr std::string_view SUBTITLE = "¿Sabías que caminar a diario\nreduce la tensión? Señal: 25 %";

Frame frame_of(AspectPreset aspect)
{
    constexpr Frame FRAMES[] = {{1080, 1920}, {1080, 1080}, {1080, 1350}, {1920, 1080}};
    return entry_of(FRAMES, aspect);
}

EditDecisionList sample_list(const VideoFrameLayout& sample)
{
    constexpr TimeRange ALWAYS = {0, 2'000'000'000};
    const auto track = [&](EdlTrackKind kind, const std::string& name, EdlItemKind content) {
        return EdlTrack{.id = name,
                        .kind = kind,
                        .name = name,
                        .items = {{.id = name + "-1", .timeline = ALWAYS, .kind = std::move(content)}}};
    };
    return {
        .id = "marca-muestra",
        .piece_id = "marca-muestra",
        .session_id = "marca-muestra",
        .title = "Muestra de marca",
        .aspect = sample.aspect,
        .width = sample.width,
        .height = sample.height,
        .duration_ns = ALWAYS.end_ns,
        .tracks = {track(EdlTrackKind::SUBTITLES, "subtitulos", SubtitleItem{.text = std::string(SUBTITLE)}),
                   track(EdlTrackKind::TITLES, "titulos",
                         TitleItem{.text = sample.lower_third_title,
                                   .subtitle = sample.lower_third_subtitle,
                                   .style = "LOWER_THIRD"})}};
}

// "&H30FF8800": how transparent it is, and the colour backwards.
std::string color_in(std::string_view text)
{
    return fmt::format("#{}{}{}", text.substr(8, 2), text.substr(6, 2), text.substr(4, 2));
}

double opacity_in(std::string_view text)
{
    int transparency = 0;
    std::from_chars(text.data() + 2, text.data() + 4, transparency, 16);
    return 1 - transparency / 255.0;
}

VideoTextStyle style_in(std::string_view script, std::string_view name)
{
    const std::string begin = fmt::format("Style: {},", name);
    for (const std::string_view line : text::split(script, '\n')) {
        if (!line.starts_with(begin))
            continue;
        const auto fields = text::split(line, ',');
        const auto number = [&](std::size_t field) {
            return text::to_number<double>(fields.at(field)).value_or(0);
        };
        return {.font = std::string(fields.at(1)),
                .size = number(2),
                .color = color_in(fields.at(3)),
                .outline_color = color_in(fields.at(5)),
                .outline_opacity = opacity_in(fields.at(5)),
                .boxed = fields.at(15) == "3",
                .outline = number(16),
                .bold = fields.at(7) != "0",
                .alignment = static_cast<std::uint8_t>(number(18)),
                .margin_side = static_cast<std::uint32_t>(number(19)),
                .margin_v = static_cast<std::uint32_t>(number(21))};
    }
    throw AppError::internal(fmt::format("estilo ASS «{}» no encontrado o ilegible", name));
}

std::string or_else(std::string_view text, std::string_view otherwise)
{
    const std::string_view trimmed = text::trim(text);
    return std::string(trimmed.empty() ? otherwise : trimmed);
}

}

VideoFrameLayout sample_frame(AspectPreset aspect, const VisualIdentity& look, std::string_view name,
                              std::string_view tagline)
{
    const Frame frame = frame_of(aspect);
    const auto margins = subtitle_script::safe_margins(aspect, frame, look);
    VideoFrameLayout sample = {.aspect = aspect,
                               .width = frame.width,
                               .height = frame.height,
                               .safe_side = static_cast<std::uint32_t>(margins.side),
                               .safe_top = static_cast<std::uint32_t>(margins.top),
                               .safe_bottom = static_cast<std::uint32_t>(margins.bottom),
                               .lower_third_title = or_else(name, "Tu nombre público"),
                               .lower_third_subtitle = or_else(tagline, "Tu lema o especialidad")};
    sample.script = subtitle_script::piece_script(sample_list(sample), frame, look, true);
    sample.subtitle = style_in(sample.script, "Sub");
    sample.lower_third = style_in(sample.script, "Lower");
    const std::string subtitle =
        look.subtitle_style.uppercase ? text::in_capitals(SUBTITLE) : std::string(SUBTITLE);
    for (const std::string_view line : text::split(subtitle, '\n'))
        sample.subtitle_lines.emplace_back(line);
    return sample;
}

}
