#pragma once

#include "core/worker.h"
#include "domain/records/clock_sync.h"
#include "domain/records/sessions.h"

#include <atomic>
#include <filesystem>
#include <map>
#include <optional>
#include <span>

namespace vellamor::capture
{

// In seconds: a time, and how far a clock was ahead of it then.
struct ClockPoint {
    double time = 0;
    double ahead = 0;
};

struct DriftFit {
    double drift_ppm = 0;
    double initial_offset_ms = 0;
    double residual_rms_ms = 0;
};

// The line through the points, without those that lie far off it. Nothing unless there are enough of them
// over a long enough time.
std::optional<DriftFit> fit_drift(std::span<const ClockPoint> points);

// Every device has a clock of its own. Counts what the tracks of a recording hold against the time in which
// they were recorded, segment by segment.
class DriftTracker
{
public:
    // Of a segment that was sealed and lies in that file. It is measured together with others.
    void observe(const std::string& track_id, TrackKind kind, const Segment& segment,
                 const std::filesystem::path& file);
    // Measures those that still wait. Leaves out what can't be measured.
    void measure();
    bool has_points() const;
    // The seconds of sound that are missing within what was observed of each track.
    std::map<std::string, double> missing_s() const;
    SessionSync sync(const std::string& session_id) const;
    // Into the session's folder, unless nothing could be measured.
    void save(const std::filesystem::path& folder, const std::string& session_id) const;

private:
    struct Waiting {
        std::string track_id;
        TrackKind kind{};
        Segment segment;
        std::filesystem::path file;
    };

    struct SampleCount {
        std::int64_t samples = 0;
        std::uint32_t rate = 0;
    };

    struct TrackClock {
        std::string track_id;
        TrackKind kind{};
        std::optional<std::uint32_t> run;
        std::int64_t run_start_ns = 0;
        std::int64_t run_length_ns = 0;
        std::int64_t earlier_runs_ns = 0;
        std::int64_t samples = 0;
        std::uint32_t sample_rate = 0;
        std::vector<ClockPoint> points;
        // When the first file was completed, and what time of the session that was.
        std::optional<std::pair<double, std::int64_t>> wall_clock_start;
        std::vector<ClockPoint> wall_clock_points;
    };

    static std::vector<std::optional<SampleCount>>
    count_samples(const std::vector<std::filesystem::path>& files);
    void measure(const Waiting& sealed, const std::optional<SampleCount>& count);
    static TrackSync sync(const TrackClock& clock);

    // In the order in which they were first observed.
    std::vector<TrackClock> clocks;
    std::vector<Waiting> waiting;
};

// Measures while a session is recorded, on a thread of its own: looking into a file takes its time, and the
// recording doesn't wait.
class DriftWatch
{
public:
    DriftWatch(std::filesystem::path folder, std::string session_id);
    // Leaves out what isn't measured yet.
    ~DriftWatch();

    void observe(const Track& track, const Segment& segment, const std::filesystem::path& file);
    void save();
    // Returns once everything is measured and saved, with what is missing; or with nothing when the time is
    // up.
    std::map<std::string, double> finish(Deadline until);

private:
    void post(std::function<void()> work);

    const std::filesystem::path folder;
    const std::string session_id;
    std::atomic<bool> has_ended = false;
    DriftTracker drift;
    Worker worker;
};

}
