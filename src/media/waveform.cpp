#include "media/waveform.h"

#include "core/process/ffmpeg.h"

#include <cstdlib>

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

Waveform waveform_of(const std::filesystem::path& file, const std::string& track_id,
                     const std::stop_token& stop)
{
    std::vector<std::string> arguments = {"-hide_banner", "-nostdin", "-nostats", "-loglevel", "error"};
    std::ranges::move(file_input_args(file), std::back_inserter(arguments));
    arguments.insert(arguments.end(),
                     {"-vn", "-ac", "1", "-ar", std::to_string(SAMPLE_RATE), "-f", "s16le", "-"});
    ChildProcess ffmpeg({.program = ffmpeg_path(), .arguments = std::move(arguments), .gives_output = true});
    Peaks peaks(SAMPLE_RATE * WAVEFORM_BUCKET_MS / 1000);
    for (auto bytes = ffmpeg.read(stop); !bytes.empty(); bytes = ffmpeg.read(stop))
        peaks.add(bytes);
    const int exit_code = ffmpeg.wait(stop).value();
    if (exit_code != 0)
        throw tool_error("FFmpeg", {.errors = ffmpeg.error_output(), .exit_code = exit_code});
    return {.peaks = peaks.take(), .track_id = track_id};
}

}
