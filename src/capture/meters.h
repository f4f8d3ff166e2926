#pragma once

#include "core/time.h"
#include "domain/records/sessions.h"

#include <deque>
#include <filesystem>

namespace vellamor::capture
{

// A text file that a program keeps writing.
class GrowingFile
{
public:
    explicit GrowingFile(std::filesystem::path path) : path(std::move(path)) {}

    // The whole lines that were added since the last call; empty when the file can't be read.
    std::string read_new_lines();

private:
    std::filesystem::path path;
    std::uint64_t position = 0;
};

inline constexpr double SILENCE_DB = -120;

// How loud it is, in decibels below the loudest that can be recorded. Nothing before the first sound; silence
// as soon as no more comes.
struct SoundLevel {
    // Of the last moments: whoever looks now and then misses no short sound.
    std::optional<double> peak_db;
    std::optional<double> rms_db;
    Deadline clipping_until = Deadline::min();
    Deadline heard_at = Deadline::min();

    void read(std::string_view lines, Deadline now);

private:
    std::deque<std::pair<Deadline, double>> peaks;
};

// The counters that ffmpeg writes down while it records.
struct CaptureProgress {
    std::optional<double> fps;
    std::int64_t frames = 0;
    // How much it has recorded.
    std::int64_t length_ns = 0;
    // What the counters showed every two seconds.
    std::vector<std::pair<std::int64_t, std::int64_t>> earlier = {{0, 0}};

    void read(std::string_view lines);
    // After a leap of the clocks: it went on counting from there, as if that had been recorded too.
    void cut_at(std::int64_t longest_ns);
    // The pictures that should be there and aren't, in all or in some stretch. A camera whose clock runs a
    // little slow has lost none.
    std::int64_t missing_frames(double wanted_fps) const;
};

class DiskWatch
{
public:
    // -1 when it can't be found out.
    std::int64_t free_bytes = -1;

    void measure(const std::filesystem::path& folder);
    // Remembers how much was recorded until now.
    void add_sample(std::int64_t bytes_written, Deadline now);
    // At the speed of the last half minute. Nothing while that isn't known.
    std::optional<double> seconds_left(std::int64_t reserved_bytes) const;

private:
    struct Sample {
        Deadline moment;
        std::int64_t bytes_written = 0;
    };

    std::deque<Sample> samples;
};

}
