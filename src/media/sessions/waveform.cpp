#include "media/sessions/waveform.h"

#include "core/files.h"

#include <cstdlib>

#include <fcntl.h>

namespace vellamor::media
{

namespace
{

constexpr std::uint32_t SAMPLE_RATE = 8000;

}

void Peaks::add(std::string_view bytes)
{
    for (const char byte : bytes) {
        const auto half = static_cast<unsigned char>(byte);
        if (!first_half) {
            first_half = half;
            continue;
        }
        add_sample(static_cast<std::int16_t>(*first_half | half << 8));
        first_half.reset();
    }
}

void Peaks::add_sample(int sample)
{
    highest = std::max(highest, std::abs(sample));
    if (++samples < samples_in_bucket)
        return;
    peaks.push_back(static_cast<std::uint8_t>(highest * 255 >> 15));
    samples = 0;
    highest = 0;
}

std::vector<std::uint8_t> Peaks::take()
{
    if (samples > 0 || first_half)
        peaks.push_back(static_cast<std::uint8_t>(highest * 255 >> 15));
    return std::move(peaks);
}

std::vector<std::string> samples_output_args(const std::filesystem::path& samples)
{
    return {"-ac", "1", "-ar", std::to_string(SAMPLE_RATE), "-f", "s16le", samples};
}

Waveform waveform_of(const std::filesystem::path& samples, const std::string& track_id)
{
    Peaks peaks(SAMPLE_RATE * WAVEFORM_BUCKET_MS / 1000);
    read_in_pieces(FileHandle(samples, O_RDONLY), [&](std::string_view bytes) { peaks.add(bytes); });
    return {.peaks = peaks.take(), .track_id = track_id};
}

}
