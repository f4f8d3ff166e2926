#pragma once

#include <span>
#include <string>
#include <string_view>

// The built page, which is part of the programs that show it.
namespace vellamor::page
{

// The security policy under which the page is served: nothing comes from anywhere but the page's own origin
// and this machine.
inline constexpr std::string_view PAGE_POLICY =
    "default-src 'self'; base-uri 'self'; form-action 'none'; frame-ancestors 'none'; object-src 'none'; "
    "connect-src 'self' http://127.0.0.1:*; font-src 'self' data:; img-src 'self' data: blob: "
    "http://127.0.0.1:*; "
    "media-src 'self' blob: http://127.0.0.1:*; script-src 'self' 'wasm-unsafe-eval'; "
    "style-src 'self' 'unsafe-inline'; worker-src 'self' blob:";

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
