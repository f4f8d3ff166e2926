#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <stop_token>
#include <vector>

namespace vellamor
{

struct Sound {
    // The mean of all channels, from -1 to 1.
    std::vector<float> samples;
    std::uint32_t sample_rate = 0;
};

// Takes PCM of 16, 24 and 32 bits and 32-bit floats.
Sound read_wav(const std::filesystem::path& path, const std::stop_token& stop = {});

}
