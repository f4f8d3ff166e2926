#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor::brand
{

struct Color {
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;
};

// Fails on what is not written as "#1A2B3C". Blanks around it don't count.
Color parse_color(std::string_view text);
// The same colour in capitals.
std::string normalize_color(std::string_view text);
// What is no colour counts as black.
Color color_or_black(std::string_view text);
std::string hex_of(const Color& color);
// A part of the way from one to the other.
std::string mixed(std::string_view from, std::string_view to, double part);

// As WCAG 2 defines them.
double luminance(const Color& color);
double contrast(const Color& one, const Color& other);
double contrast(std::string_view one, std::string_view other);

// A colour as the eye orders them (OKLCH): lightness from 0 to 1, chroma, hue in degrees.
struct Lch {
    double lightness = 0;
    double chroma = 0;
    double hue = 0;
};

Lch to_lch(const Color& color);
// Where a screen can't show it, with less chroma.
Color from_lch(Lch lch);

// Whether it could be taken for the red that means that the program records.
bool looks_like_recording(std::string_view color);

// The candidate that stands out most, if it does so enough; else black or white. Of two equal ones the later.
std::string readable_on(std::string_view background, const std::vector<std::string_view>& candidates,
                        double least);
// The closest colour of the same hue that stands out enough. Nothing when this one does.
std::optional<std::string> with_contrast(std::string_view foreground, std::string_view background,
                                         double least);

}
