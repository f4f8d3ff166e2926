#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>

namespace vellamor
{

struct ByteRange {
    std::uint64_t first = 0;
    std::uint64_t last = 0;
};

// What a Range header asks of a file; nothing when it is malformed, asks for several ranges or for bytes that
// the file doesn't have.
std::optional<ByteRange> parse_range(std::string_view header, std::uint64_t file_size);

std::string_view content_type_for(const std::filesystem::path& path);

}
