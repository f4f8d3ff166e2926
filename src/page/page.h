#pragma once

#include <span>
#include <string>
#include <string_view>

// The built page, which is part of the programs that show it.
namespace vellamor
{

struct PackedFile {
    std::string_view path;
    std::string_view bytes;
    bool is_brotli;
};

std::span<const PackedFile> packed_files();

struct PageFile {
    std::string_view content_type;
    std::string contents;
};

// The file at an address path such as "/assets/index.js". Every other path belongs to the page's own
// navigation and gives index.html.
PageFile page_file(std::string_view path);

}
