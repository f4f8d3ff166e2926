#include "domain/subtitle_script/writing.h"

#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::subtitle_script
{

const std::string_view EVENTS =
    "\n[Events]\nFormat: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text\n";
const std::string_view SHAPE_STYLE =
    "Style: Shape,Arial,20,&H00FFFFFF,&H000000FF,&H00000000,&H00000000,0,0,0,0,"
    "100,100,0,0,1,0,0,7,0,0,0,1\n";

std::optional<Rgb> parse_color(std::string_view text)
{
    text = text::trim(text);
    text.remove_prefix(std::min(text.find_first_not_of('#'), text.size()));
    std::uint32_t value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, 16);
    if (text.size() != 6 || error != std::errc() || end != text.data() + text.size())
        return {};
    return Rgb{static_cast<double>(value >> 16), static_cast<double>(value >> 8 & 0xFF),
               static_cast<double>(value & 0xFF)};
}

double color_distance(const Rgb& a, const Rgb& b)
{
    return std::hypot(a.red - b.red, a.green - b.green, a.blue - b.blue);
}

std::string color(std::string_view text, unsigned alpha)
{
    return fmt::format("&H{:02X}{}", alpha, inline_color(text).substr(2));
}

std::string inline_color(std::string_view text)
{
    const Rgb rgb = parse_color(text).value_or(Rgb{255, 255, 255});
    return fmt::format("&H{:02X}{:02X}{:02X}", static_cast<int>(rgb.blue), static_cast<int>(rgb.green),
                       static_cast<int>(rgb.red));
}

std::string time(std::int64_t ns)
{
    const std::int64_t centiseconds = (std::max<std::int64_t>(ns, 0) + 5'000'000) / 10'000'000;
    return fmt::format("{}:{:02}:{:02}.{:02}", centiseconds / 360'000, centiseconds / 6'000 % 60,
                       centiseconds / 100 % 60, centiseconds % 100);
}

std::string escape(std::string_view text)
{
    std::string escaped;
    for (std::size_t index = 0; index < text.size(); ++index) {
        switch (text[index]) {
        case '\\':
            escaped += "⧵";
            break;
        case '{':
            escaped += '(';
            break;
        case '}':
            escaped += ')';
            break;
        case '\r':
            // Alone it would end the line of the script too.
            if (!text.substr(index + 1).starts_with('\n'))
                escaped += "\\N";
            break;
        case '\n':
            escaped += "\\N";
            break;
        default:
            escaped += text[index];
        }
    }
    return escaped;
}

std::string font(std::string_view name)
{
    std::string kept(name);
    std::erase_if(kept,
                  [](char character) { return character == ',' || character == '\n' || character == '\r'; });
    const std::string_view trimmed = text::trim(kept);
    return trimmed.empty() ? "IBM Plex Sans" : std::string(trimmed);
}

std::string header(const Frame& frame, std::string_view settings)
{
    return fmt::format(
        "[Script Info]\nScriptType: v4.00+\nPlayResX: {}\nPlayResY: {}\nWrapStyle: 2\n{}\n[V4+ "
        "Styles]\nFormat: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, "
        "BackColour, Bold, Italic, Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, "
        "BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV, Encoding\n",
        frame.width, frame.height, settings);
}

std::string shape(int layer, const std::string& start, const std::string& end, std::string_view fill,
                  unsigned alpha, std::string_view fade, const std::string& path)
{
    return fmt::format(
        "Dialogue: {},{},{},Shape,,0,0,0,,{{\\an7\\pos(0,0)\\bord0\\shad0\\1c{}&\\1a&H{:02X}&{}"
        "\\p1}}{}{{\\p0}}\n",
        layer, start, end, inline_color(fill), alpha, fade, path);
}

std::string rectangle(const Box& box)
{
    return fmt::format("m {0:.0f} {1:.0f} l {2:.0f} {1:.0f} l {2:.0f} {3:.0f} l {0:.0f} {3:.0f}", box.left,
                       box.top, box.right, box.bottom);
}

std::string hole(const Box& box)
{
    return fmt::format("m {0:.0f} {1:.0f} l {0:.0f} {3:.0f} l {2:.0f} {3:.0f} l {2:.0f} {1:.0f}", box.left,
                       box.top, box.right, box.bottom);
}

}
