#pragma once

#include "core/describe.h"

#include <filesystem>

namespace vellamor::media
{

inline constexpr std::uint32_t WAVEFORM_BUCKET_MS = 40;

// How loud a recording is: the highest peak of each bucket, from 0 to 255.
struct Waveform {
    std::uint32_t bucket_ms = WAVEFORM_BUCKET_MS;
    std::vector<std::uint8_t> peaks;
    std::uint32_t schema_version = 1;
    std::string track_id;
};
RECORD(Waveform, bucket_ms, peaks, schema_version, track_id)

// What ffmpeg has to make of a sound: a file with nothing but the samples from which a waveform is drawn.
std::vector<std::string> samples_output_args(const std::filesystem::path& samples);
Waveform waveform_of(const std::filesystem::path& samples, const std::string& track_id);

// The peak of each bucket of 16-bit samples that arrive in pieces of any size.
class Peaks
{
public:
    explicit Peaks(std::size_t samples_in_bucket) : samples_in_bucket(samples_in_bucket) {}

    void add(std::string_view bytes);
    std::vector<std::uint8_t> take();

private:
    void add_sample(int sample);

    const std::size_t samples_in_bucket;
    std::vector<std::uint8_t> peaks;
    std::size_t samples = 0;
    int highest = 0;
    std::optional<unsigned char> first_half;
};

}
