#include "asr/audio.h"

#include "core/error.h"
#include "core/wav.h"

#include <fmt/format.h>

namespace vellamor::asr
{

namespace
{

constexpr std::uint32_t SAMPLE_RATE = 16000;

Sound read_sound(const std::filesystem::path& path)
{
    try {
        return read_wav(path);
    } catch (const std::exception& failure) {
        throw std::runtime_error("no se puede leer el audio: " + to_app_error(failure).detail.value_or(""));
    }
}

}

std::vector<float> load_audio(const std::filesystem::path& path)
{
    Sound sound = read_sound(path);
    if (sound.sample_rate != SAMPLE_RATE)
        throw std::runtime_error(
            fmt::format("el audio debe estar a 16 kHz (está a {} Hz)", sound.sample_rate));
    return std::move(sound.samples);
}

bool is_too_short(const std::vector<float>& samples)
{
    return samples.size() < SAMPLE_RATE / 10;
}

std::int64_t duration_ms(const std::vector<float>& samples)
{
    return static_cast<std::int64_t>(samples.size()) * 1000 / SAMPLE_RATE;
}

}
