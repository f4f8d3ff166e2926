#pragma once

#include "domain/records/edls.h"

namespace vellamor::media
{

// How wide and high a piece is made, and what that is called in names of files. The page has the same table
// (ui/src/labels/formats.ts); format_cases.json holds both to it.
struct Format {
    AspectPreset aspect{};
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::string_view name;

    // "9:16"
    std::string ratio() const;
};

const Format& format_of(AspectPreset aspect);

}
