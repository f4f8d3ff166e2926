#include "brand/kit/colors.h"

#include "core/error.h"
#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <numbers>

namespace vellamor::brand
{

namespace
{

constexpr std::string_view WHITE = "#FFFFFF";
constexpr std::string_view BLACK = "#000000";

bool is_color(std::string_view text)
{
    return text.size() == 7 && text[0] == '#' &&
           text.find_first_not_of("0123456789abcdefABCDEF", 1) == text.npos;
}

Color read(std::string_view text)
{
    const auto channel = [&](std::size_t place) {
        std::uint8_t value = 0;
        std::from_chars(text.data() + place, text.data() + place + 2, value, 16);
        return value;
    };
    return {channel(1), channel(3), channel(5)};
}

// The light that a channel stands for. The two standards name different limits for the dark end.
double linear(std::uint8_t channel, double limit)
{
    const double share = channel / 255.0;
    return share <= limit ? share / 12.92 : std::pow((share + 0.055) / 1.055, 2.4);
}

double radians(double degrees)
{
    return degrees * std::numbers::pi / 180;
}

using Light = std::array<double, 3>;

Light light_of(const Lch& lch)
{
    const double a = lch.chroma * std::cos(radians(lch.hue));
    const double b = lch.chroma * std::sin(radians(lch.hue));
    const auto cubed = [](double value) { return value * value * value; };
    const double l = cubed(lch.lightness + 0.3963377774 * a + 0.2158037573 * b);
    const double m = cubed(lch.lightness - 0.1055613458 * a - 0.0638541728 * b);
    const double s = cubed(lch.lightness - 0.0894841775 * a - 1.2914855480 * b);
    return {4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
            -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
            -0.0041960863 * l - 0.7034186147 * m + 1.7076147010 * s};
}

bool can_be_shown(const Light& light)
{
    return std::ranges::all_of(light, [](double channel) { return channel >= -0.0005 && channel <= 1.0005; });
}

std::uint8_t encoded(double light)
{
    const double clamped = std::clamp(light, 0.0, 1.0);
    const double share = clamped <= 0.0031308 ? 12.92 * clamped : 1.055 * std::pow(clamped, 1 / 2.4) - 0.055;
    return static_cast<std::uint8_t>(std::clamp(std::round(share * 255), 0.0, 255.0));
}

std::string_view black_or_white_on(const Color& background)
{
    return contrast({255, 255, 255}, background) >= contrast(Color(), background) ? WHITE : BLACK;
}

// A lightness at which the colour stands out, as close to its own as possible, on the way to an end.
std::optional<double> lightness_towards(double end, const Lch& color, const Color& background, double least)
{
    const double behind = luminance(background);
    const auto stands_out = [&](double lightness) {
        const Color tried = from_lch({lightness, color.chroma, color.hue});
        const double own = luminance(tried);
        return (end > 0 ? own > behind : own < behind) && contrast(tried, background) >= least;
    };
    if (!stands_out(end))
        return std::nullopt;
    double found = end;
    double other = color.lightness;
    for (int round = 0; round < 40; ++round) {
        const double middle = (found + other) / 2;
        (stands_out(middle) ? found : other) = middle;
    }
    // Rounding to whole channels can undo the last step.
    for (int test = 0; test < 200; ++test) {
        if (stands_out(found))
            return found;
        found = end > 0 ? std::min(found + 0.002, 1.0) : std::max(found - 0.002, 0.0);
    }
    return end;
}

}

Color parse_color(std::string_view text)
{
    const std::string_view trimmed = text::trim(text);
    if (!is_color(trimmed))
        throw AppError::invalid_input(
            fmt::format("«{}» no es un color válido. Usa el formato #RRGGBB.", text));
    return read(trimmed);
}

std::string normalize_color(std::string_view text)
{
    return hex_of(parse_color(text));
}

Color color_or_black(std::string_view text)
{
    const std::string_view trimmed = text::trim(text);
    return is_color(trimmed) ? read(trimmed) : Color();
}

std::string hex_of(const Color& color)
{
    return fmt::format("#{:02X}{:02X}{:02X}", color.red, color.green, color.blue);
}

std::string mixed(std::string_view from, std::string_view to, double part)
{
    const Color a = color_or_black(from);
    const Color b = color_or_black(to);
    const auto channel = [&](int one, int other) {
        return static_cast<std::uint8_t>(std::clamp(std::round(one + (other - one) * part), 0.0, 255.0));
    };
    return hex_of({channel(a.red, b.red), channel(a.green, b.green), channel(a.blue, b.blue)});
}

double luminance(const Color& color)
{
    constexpr double LIMIT = 0.03928;
    return 0.2126 * linear(color.red, LIMIT) + 0.7152 * linear(color.green, LIMIT) +
           0.0722 * linear(color.blue, LIMIT);
}

double contrast(const Color& one, const Color& other)
{
    const auto [darker, lighter] = std::minmax({luminance(one), luminance(other)});
    return (lighter + 0.05) / (darker + 0.05);
}

double contrast(std::string_view one, std::string_view other)
{
    return contrast(color_or_black(one), color_or_black(other));
}

Lch to_lch(const Color& color)
{
    constexpr double LIMIT = 0.04045;
    const double red = linear(color.red, LIMIT);
    const double green = linear(color.green, LIMIT);
    const double blue = linear(color.blue, LIMIT);
    const double l = std::cbrt(0.4122214708 * red + 0.5363325363 * green + 0.0514459929 * blue);
    const double m = std::cbrt(0.2119034982 * red + 0.6806995451 * green + 0.1073969566 * blue);
    const double s = std::cbrt(0.0883024619 * red + 0.2817188376 * green + 0.6299787005 * blue);
    const double a = 1.9779984951 * l - 2.4285922050 * m + 0.4505937099 * s;
    const double b = 0.0259040371 * l + 0.7827717662 * m - 0.8086757660 * s;
    const double chroma = std::hypot(a, b);
    const double hue = std::atan2(b, a) * 180 / std::numbers::pi;
    return {0.2104542553 * l + 0.7936177850 * m - 0.0040720468 * s, chroma,
            chroma < 0.0001 ? 0 : hue + (hue < 0 ? 360 : 0)};
}

Color from_lch(Lch lch)
{
    lch.lightness = std::clamp(lch.lightness, 0.0, 1.0);
    lch.chroma = std::max(lch.chroma, 0.0);
    if (!can_be_shown(light_of(lch))) {
        double low = 0;
        double high = lch.chroma;
        for (int round = 0; round < 24; ++round) {
            lch.chroma = (low + high) / 2;
            (can_be_shown(light_of(lch)) ? low : high) = lch.chroma;
        }
        lch.chroma = low;
    }
    const Light light = light_of(lch);
    return {encoded(light[0]), encoded(light[1]), encoded(light[2])};
}

bool looks_like_recording(std::string_view color)
{
    const Lch one = to_lch(color_or_black(color));
    const Lch red = to_lch(color_or_black("#E33A37"));
    const double distance =
        std::hypot(one.lightness - red.lightness,
                   one.chroma * std::cos(radians(one.hue)) - red.chroma * std::cos(radians(red.hue)),
                   one.chroma * std::sin(radians(one.hue)) - red.chroma * std::sin(radians(red.hue)));
    const double turn = std::abs(one.hue - red.hue);
    return distance < 0.1 || (std::min(turn, 360 - turn) <= 18 && one.lightness >= 0.4 &&
                              one.lightness <= 0.8 && one.chroma >= 0.13);
}

std::string readable_on(std::string_view background, const std::vector<std::string_view>& candidates,
                        double least)
{
    const Color behind = color_or_black(background);
    std::string_view best;
    double most = 0;
    for (const std::string_view candidate : candidates) {
        if (!is_color(candidate))
            continue;
        const double ratio = contrast(read(candidate), behind);
        if (ratio >= most) {
            best = candidate;
            most = ratio;
        }
    }
    return std::string(!best.empty() && most >= least ? best : black_or_white_on(behind));
}

std::optional<std::string> with_contrast(std::string_view foreground, std::string_view background,
                                         double least)
{
    const Color behind = color_or_black(background);
    const Color own = color_or_black(foreground);
    if (contrast(own, behind) >= least)
        return std::nullopt;
    const Lch color = to_lch(own);
    auto chosen = lightness_towards(1, color, behind, least);
    const auto darker = lightness_towards(0, color, behind, least);
    if (darker && (!chosen || color.lightness - *darker < *chosen - color.lightness))
        chosen = darker;
    if (!chosen)
        return std::string(black_or_white_on(behind));
    return hex_of(from_lch({*chosen, color.chroma, color.hue}));
}

}
