#include "analysis/speech/silence.h"

#include <algorithm>
#include <cmath>

namespace vellamor::analysis
{

namespace
{

// Frames of 20 ms, one every 10.
constexpr std::int64_t STEP_MS = 10;
constexpr std::int64_t STEP_NS = STEP_MS * 1'000'000;

constexpr float ABOVE_NOISE_DB = 12;
constexpr float BELOW_LOUDEST_DB = 10;
constexpr float LOWEST_THRESHOLD_DB = -50;
constexpr std::int64_t SHORTEST_SPEECH_MS = 120;
constexpr std::int64_t LONGEST_GAP_MS = 220;
constexpr std::int64_t MARGIN_MS = 40;

std::vector<float> loudness(const Sound& sound)
{
    const std::size_t step = sound.sample_rate / 100;
    const std::size_t length = sound.sample_rate / 50;
    std::vector<float> frames;
    if (step == 0)
        return frames;
    for (std::size_t start = 0; start + length <= sound.samples.size(); start += step) {
        double energy = 0;
        for (const float sample : std::span(sound.samples).subspan(start, length))
            energy += static_cast<double>(sample) * sample;
        frames.push_back(static_cast<float>(10 * std::log10(energy / static_cast<double>(length) + 1e-12)));
    }
    return frames;
}

std::vector<float> recorded_frames(const std::vector<float>& frames, std::span<const TimeRange> recorded)
{
    std::vector<float> inside;
    for (const TimeRange& range : recorded) {
        const auto count = static_cast<std::int64_t>(frames.size());
        const std::int64_t first =
            std::clamp<std::int64_t>((range.start_ns + STEP_NS - 1) / STEP_NS, 0, count);
        // The last frame reaches one step further.
        const std::int64_t end = std::clamp<std::int64_t>(range.end_ns / STEP_NS - 1, first, count);
        inside.insert(inside.end(), frames.begin() + first, frames.begin() + end);
    }
    return inside.empty() ? frames : inside;
}

float threshold(std::vector<float> frames)
{
    const auto quiet = frames.begin() + static_cast<std::ptrdiff_t>(frames.size() / 10);
    std::ranges::nth_element(frames, quiet);
    const float loudest = std::ranges::max(frames);
    return std::max(LOWEST_THRESHOLD_DB, std::min(*quiet + ABOVE_NOISE_DB, loudest - BELOW_LOUDEST_DB));
}

std::vector<VadRegion> loud_regions(const std::vector<float>& frames, float threshold, std::int64_t end_ms)
{
    std::vector<VadRegion> regions;
    bool is_loud = false;
    for (std::size_t index = 0; index < frames.size(); ++index) {
        const std::int64_t at = static_cast<std::int64_t>(index) * STEP_MS;
        if (is_loud == (frames[index] >= threshold))
            continue;
        is_loud = !is_loud;
        if (!is_loud)
            regions.back().t1_ms = at + STEP_MS;
        else if (!regions.empty() && at - regions.back().t1_ms < LONGEST_GAP_MS)
            regions.back().t1_ms = end_ms;
        else
            regions.push_back({.t0_ms = at, .t1_ms = end_ms});
    }
    return regions;
}

}

std::int64_t duration_ms(const Sound& sound)
{
    return sound.sample_rate == 0
               ? 0
               : static_cast<std::int64_t>(sound.samples.size()) * 1000 / sound.sample_rate;
}

std::vector<VadRegion> find_loud_parts(const Sound& sound, std::span<const TimeRange> recorded)
{
    const std::vector<float> frames = loudness(sound);
    if (frames.empty())
        return {};
    const std::int64_t end = duration_ms(sound);
    std::vector<VadRegion> speech;
    for (const VadRegion& loud : loud_regions(frames, threshold(recorded_frames(frames, recorded)), end)) {
        if (loud.t1_ms - loud.t0_ms < SHORTEST_SPEECH_MS)
            continue;
        const std::int64_t from = std::max<std::int64_t>(loud.t0_ms - MARGIN_MS, 0);
        const std::int64_t to = std::min(loud.t1_ms + MARGIN_MS, end);
        if (!speech.empty() && from <= speech.back().t1_ms)
            speech.back().t1_ms = to;
        else
            speech.push_back({.t0_ms = from, .t1_ms = to});
    }
    return speech;
}

std::vector<TimeRange> silences_between(std::span<const VadRegion> speech, std::int64_t duration_ms,
                                        std::int64_t shortest_ms)
{
    constexpr std::int64_t MILLISECOND = 1'000'000;
    std::vector<TimeRange> silences;
    std::int64_t last_end = 0;
    const auto add_until = [&](std::int64_t end) {
        if (end - last_end >= shortest_ms)
            silences.push_back({last_end * MILLISECOND, end * MILLISECOND});
    };
    for (const VadRegion& region : speech) {
        add_until(region.t0_ms);
        last_end = std::max(last_end, region.t1_ms);
    }
    add_until(duration_ms);
    return silences;
}

}
