#pragma once

#include "core/files.h"

#include <array>

namespace vellamor::media
{

// How telephones write that a film was taken upside down, or seen in a mirror.
inline void turn(const std::filesystem::path& film, const std::array<std::int32_t, 4>& matrix)
{
    constexpr std::size_t BEFORE_MATRIX = 44;
    std::string bytes = read_file(film);
    std::size_t place = bytes.find("tkhd") + BEFORE_MATRIX;
    const auto [a, b, c, d] = matrix;
    for (const std::int32_t value : {a << 16, b << 16, 0, c << 16, d << 16})
        for (int shift = 24; shift >= 0; shift -= 8)
            bytes[place++] = static_cast<char>(value >> shift);
    write_file_atomic(film, bytes);
}

}
