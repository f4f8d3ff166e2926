#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <span>
#include <string>

namespace vellamor
{

// One channel of 16-bit PCM.
inline void write_wav(const std::filesystem::path& path, std::uint32_t sample_rate,
                      std::span<const std::int16_t> samples)
{
    const auto size = static_cast<std::uint32_t>(samples.size_bytes());
    std::string header = "RIFF";
    const auto append = [&](auto number) {
        header.append(reinterpret_cast<const char*>(&number), sizeof(number));
    };
    append(std::uint32_t(36 + size));
    header += "WAVEfmt ";
    append(std::uint32_t(16));
    append(std::uint16_t(1));
    append(std::uint16_t(1));
    append(std::uint32_t(sample_rate));
    append(std::uint32_t(sample_rate * 2));
    append(std::uint16_t(2));
    append(std::uint16_t(16));
    header += "data";
    append(std::uint32_t(size));

    std::ofstream file(path, std::ios::binary);
    file.write(header.data(), static_cast<std::streamsize>(header.size()));
    file.write(reinterpret_cast<const char*>(samples.data()),
               static_cast<std::streamsize>(samples.size_bytes()));
}

}
