#pragma once

#include "core/paths.h"

#include <span>

namespace vellamor
{

struct FontFile {
    std::string_view name;
    // As texts name it.
    std::string_view family;
    int weight = 400;
    std::string_view contents;
};

// IBM Plex, the font of every text whose author has chosen no other.
std::span<const FontFile> packed_fonts();

// Where those lie that the author has imported, as far as videos can be written in them.
std::filesystem::path brand_fonts_folder(const DataPaths& paths);

// What ffmpeg writes texts with: the fonts that come with the program, and those of the brand. Gives the
// variables with which it must run: else it would take other weights of the brand's families from this
// computer, and no sample, nor another computer, would show the same.
std::vector<std::pair<std::string, std::string>> write_fonts(const DataPaths& paths,
                                                             const std::filesystem::path& folder);

}
