#pragma once

#include <algorithm>
#include <string_view>

namespace vellamor::privacy
{

// From 0 for a short text up to 1 for one that is about more than one thing.
inline double how_long(std::string_view text)
{
    // Bytes
    constexpr double SHORT = 700;
    constexpr double LONG = 1500;
    // The lines of slides say as much as paragraphs do.
    constexpr std::ptrdiff_t MANY_LINES = 8;
    if (std::ranges::count(text, '\n') >= MANY_LINES)
        return 1;
    return std::clamp((static_cast<double>(text.size()) - SHORT) / (LONG - SHORT), 0.0, 1.0);
}

inline bool is_long(std::string_view text)
{
    return how_long(text) > 0.5;
}

}
