/*
 * Turns what ffmpeg writes while it records, and what the disk says, into levels, counters and the
 * time that is left. GrowingFile gives out whole new lines, in the form that SoundLevel::read()
 * and CaptureProgress::read() take apart. Both keep what they learned before, so lines may come in
 * pieces of any number. DiskWatch stands apart: seconds_left() needs both a measure() and samples
 * that span some time.
 */
#include "capture/meters.h"

#include "core/files.h"
#include "core/text.h"

#include <fcntl.h>

#include <algorithm>
#include <cmath>
#include <ranges>

namespace vellamor::capture
{

namespace
{

// Bounds the memory of one call; what lies beyond it in the file is left for the next.
constexpr std::size_t MOST_AT_ONCE = 1 << 20;
constexpr std::chrono::milliseconds LONGEST_SILENCE{400};
// Longer than from one drawing of the level to the next.
constexpr std::chrono::milliseconds PEAKS_SHOWN{450};
constexpr double CLIPPING_DB = -0.1;
constexpr std::chrono::seconds CLIPPING_SHOWN{2};
// The share of pictures that may be missing in all before it counts: at 30 a second, 36 of the
// 1800 of a minute.
constexpr double LEAST_MISSING = 0.02;
constexpr std::int64_t STRETCH_NS = 2'000'000'000;
constexpr std::size_t MOST_SAMPLES = 30;
constexpr std::chrono::seconds SHORTEST_MEASUREMENT{4};

// ffmpeg writes "-inf" for silence.
std::optional<double> level(std::string_view text)
{
    const auto number = text::to_number<double>(text::trim(text));
    if (!number)
        return std::nullopt;
    // What isn't finite becomes SILENCE_DB, and what is lower is raised to it, so -150 gives -120.
    return std::isfinite(*number) ? std::max(*number, SILENCE_DB) : SILENCE_DB;
}

}

std::string GrowingFile::read_new_lines()
{
    try {
        const FileHandle file(path, O_RDONLY);
        const std::uint64_t size = file.size().value_or(0);
        // A file shorter than what was read has been begun anew, so it is read from its start.
        if (size < position)
            position = 0;
        std::string text(std::min<std::uint64_t>(size - position, MOST_AT_ONCE), '\0');
        file.seek(position);
        std::size_t length = 0;
        while (const std::size_t count = file.read(text.data() + length, text.size() - length))
            length += count;
        // Cuts off a line that is still being written. Without any line break rfind() gives npos,
        // and npos + 1 is 0, which leaves nothing.
        text.resize(text.substr(0, length).rfind('\n') + 1);
        // Counts the bytes of the file, so it has to come before valid_utf8(). The half line isn't
        // counted and is read again next time.
        position += text.size();
        return text::valid_utf8(text);
    } catch (const std::system_error&) {
        return {};
    }
}

void SoundLevel::read(std::string_view lines, Deadline now)
{
    constexpr std::string_view PEAK = "lavfi.astats.Overall.Peak_level=";
    constexpr std::string_view RMS = "lavfi.astats.Overall.RMS_level=";
    std::optional<double> highest;
    for (const std::string_view line : text::split(lines, '\n')) {
        if (line.starts_with(PEAK)) {
            if (const auto peak = level(line.substr(PEAK.size())))
                highest = std::max(highest.value_or(SILENCE_DB), *peak);
        } else if (line.starts_with(RMS)) {
            if (const auto rms = level(line.substr(RMS.size())))
                rms_db = rms;
        }
    }
    // One entry for each call, with the loudest peak of its lines.
    if (highest) {
        peaks.emplace_back(now, *highest);
        heard_at = now;
    }
    while (!peaks.empty() && now - peaks.front().first > PEAKS_SHOWN)
        peaks.pop_front();
    // The peak shown is the highest of the last 450 ms. Once they hold none, both levels fall to
    // silence, but not before a first peak was heard: until then they stay empty.
    if (!peaks.empty()) {
        peak_db = std::ranges::max(peaks | std::views::values);
    } else if (peak_db && now - heard_at > LONGEST_SILENCE) {
        peak_db = rms_db = SILENCE_DB;
    }
    // An empty optional compares as less than any number, so a call without a peak doesn't prolong
    // the warning.
    if (highest >= CLIPPING_DB)
        clipping_until = now + CLIPPING_SHOWN;
}

void CaptureProgress::read(std::string_view lines)
{
    // ffmpeg ends each block of counters with "progress", so by then frames and length_ns belong
    // to the same moment and can be kept as a pair. A value that is no number leaves its counter
    // as it was.
    for (const std::string_view line : text::split(lines, '\n')) {
        const std::size_t equals = line.find('=');
        if (equals == std::string_view::npos)
            continue;
        const std::string_view key = line.substr(0, equals);
        const std::string_view value = text::trim(line.substr(equals + 1));
        if (key == "fps")
            fps = text::to_number<double>(value).has_value() ? text::to_number<double>(value) : fps;
        else if (key == "frame")
            frames = text::to_number<std::int64_t>(value).value_or(frames);
        else if (key == "out_time_us")
            length_ns = text::to_number<std::int64_t>(value).value_or(length_ns / 1000) * 1000;
        else if (key == "progress" && length_ns - earlier.back().second >= STRETCH_NS)
            earlier.emplace_back(frames, length_ns);
    }
}

void CaptureProgress::cut_at(std::int64_t longest_ns)
{
    length_ns = std::min(length_ns, longest_ns);
    // The pair {0, 0} stays as long as longest_ns isn't negative; read() and missing_frames()
    // count from it.
    std::erase_if(earlier, [&](const auto& counted) { return counted.second > longest_ns; });
}

std::int64_t CaptureProgress::missing_frames(double wanted_fps) const
{
    // The counters may differ by a picture or two.
    constexpr double fewest_of_a_stretch = 2.5;
    // 57 pictures in 2 s at 30 a second give 60 - 57 = 3, which counts; 58 give 2, which doesn't.
    const auto missing = [&](std::int64_t count, std::int64_t length) {
        return static_cast<double>(length) * 1e-9 * wanted_fps - static_cast<double>(count);
    };
    double in_stretches = 0;
    for (std::size_t at = 1; at < earlier.size(); ++at)
        if (const double lost = missing(earlier[at].first - earlier[at - 1].first,
                                        earlier[at].second - earlier[at - 1].second);
            lost > fewest_of_a_stretch)
            in_stretches += lost;
    const double in_all = missing(frames, length_ns);
    const bool is_slow = in_all > static_cast<double>(length_ns) * 1e-9 * wanted_fps * LEAST_MISSING;
    // Both sums may hold the same pictures, so the larger is taken and they aren't added. In an
    // hour with 36 lost to a slow clock and 27 at once, 63 in all are below the 2160 allowed, and
    // the one bad stretch gives 28.
    return std::llround(std::max(in_stretches, is_slow ? in_all : 0));
}

void DiskWatch::measure(const std::filesystem::path& folder)
{
    std::error_code failure;
    const auto space = std::filesystem::space(folder, failure);
    // The space comes as an unsigned number, so it is capped before it becomes a signed one.
    free_bytes =
        failure ? -1 : static_cast<std::int64_t>(std::min<std::uintmax_t>(space.available, INT64_MAX));
}

void DiskWatch::add_sample(std::int64_t bytes_written, Deadline now)
{
    samples.push_back({now, bytes_written});
    if (samples.size() > MOST_SAMPLES)
        samples.pop_front();
}

std::optional<double> DiskWatch::seconds_left(std::int64_t reserved_bytes) const
{
    if (samples.empty() || free_bytes < 0)
        return std::nullopt;
    const auto duration = samples.back().moment - samples.front().moment;
    const std::int64_t written = samples.back().bytes_written - samples.front().bytes_written;
    // With too short a time or nothing written there is no speed to divide by. 40 MB in 20 s are 2
    // MB/s; with 1000 MB free and 200 reserved, 400 s are left.
    if (duration < SHORTEST_MEASUREMENT || written <= 0)
        return std::nullopt;
    const double speed = static_cast<double>(written) / std::chrono::duration<double>(duration).count();
    return static_cast<double>(std::max<std::int64_t>(free_bytes - reserved_bytes, 0)) / speed;
}

}
