#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor::brand
{

struct CheckedLogo {
    std::string_view format;
    // Of an SVG only the drawing is left.
    std::string contents;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    // What was left out.
    std::vector<std::string> notes;
};

// Fails on what is no logo.
CheckedLogo check_logo(std::string_view contents);

}
