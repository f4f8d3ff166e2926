#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

namespace vellamor::asr
{

// The samples of a WAV file of 16 kHz, the only rate that the recognition library takes.
std::vector<float> load_audio(const std::filesystem::path& path);

// Too short for a word. The library would read beyond its end.
bool is_too_short(const std::vector<float>& samples);

std::int64_t duration_ms(const std::vector<float>& samples);

}
