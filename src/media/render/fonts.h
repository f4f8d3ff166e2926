#pragma once

#include "core/paths.h"

#include <span>

namespace vellamor::media
{

struct FontFile {
    std::string_view name;
    std::string_view contents;
};

// IBM Plex, the font of every text whose author has chosen no other.
std::span<const FontFile> packed_fonts();

// Those that come with the program, and those of the brand.
void write_fonts(const DataPaths& paths, const std::filesystem::path& folder);

}
