#pragma once

#include "domain/records/frame.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The pieces of which subtitle scripts for ffmpeg are written (Advanced SubStation Alpha, v4.00+).
namespace vellamor::subtitle_script
{

struct Rgb {
    double red = 0;
    double green = 0;
    double blue = 0;
};

// Of "#1A2B3C". Nothing else is a colour.
std::optional<Rgb> parse_color(std::string_view text);
double color_distance(const Rgb& a, const Rgb& b);

// "&H30FF8800", with the colour backwards. What is no colour is white.
std::string color(std::string_view text, unsigned alpha = 0);
// The form inside of texts: "&HFF8800".
std::string inline_color(std::string_view text);

// "0:01:02.35"; nothing lies before 0.
std::string time(std::int64_t ns);

// No text can become a command or another line of the script.
std::string escape(std::string_view text);
std::string font(std::string_view name);

// Up to and including the list of a style's fields. The script's own settings are lines of "Name: value".
std::string header(const Frame& frame, std::string_view settings = "");
// Stands between the styles and the events.
extern const std::string_view EVENTS;

// A drawing that fills what its path encloses. The alpha goes from 0, opaque, to 255.
std::string shape(int layer, const std::string& start, const std::string& end, std::string_view fill,
                  unsigned alpha, std::string_view fade, const std::string& path);
extern const std::string_view SHAPE_STYLE;

struct Box {
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;

    bool operator==(const Box&) const = default;
};

std::string rectangle(const Box& box);
// A rectangle drawn backwards is a hole in the one before it.
std::string hole(const Box& box);

}
