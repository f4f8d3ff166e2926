#include "capture/clock_drift.h"

#include "capture/capture_arguments.h"
#include "core/error.h"
#include "core/files.h"
#include "core/json.h"
#include "core/process/ffmpeg.h"
#include "core/process/tools.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"

#include <spdlog/spdlog.h>
#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <future>
#include <limits>
#include <map>

namespace vellamor::capture
{

namespace
{

constexpr std::size_t FEWEST_POINTS = 5;
constexpr double SHORTEST_SPAN_S = 8;
constexpr double LEAST_TOLERANCE_S = 0.002;
constexpr std::size_t MEASURED_AT_ONCE = 30;

struct Line {
    double start = 0;
    double slope = 0;
    double rms = 0;

    double distance(const ClockPoint& point) const { return point.ahead - (start + slope * point.time); }
};

std::optional<Line> fit_line(std::span<const ClockPoint> points)
{
    if (points.size() < FEWEST_POINTS)
        return std::nullopt;
    const auto [first, last] = std::ranges::minmax(points, {}, &ClockPoint::time);
    const auto count = static_cast<double>(points.size());
    double mean_time = 0;
    double mean_ahead = 0;
    for (const ClockPoint& point : points) {
        mean_time += point.time / count;
        mean_ahead += point.ahead / count;
    }
    double spread = 0;
    double shared = 0;
    for (const ClockPoint& point : points) {
        spread += (point.time - mean_time) * (point.time - mean_time);
        shared += (point.time - mean_time) * (point.ahead - mean_ahead);
    }
    if (last.time - first.time < SHORTEST_SPAN_S || spread <= std::numeric_limits<double>::epsilon())
        return std::nullopt;
    Line line = {.start = mean_ahead - shared / spread * mean_time, .slope = shared / spread};
    double squares = 0;
    for (const ClockPoint& point : points)
        squares += line.distance(point) * line.distance(point);
    line.rms = std::sqrt(squares / count);
    return line;
}

struct SoundStream {
    std::string codec_name;
    std::string sample_rate;
    std::uint32_t channels = 0;
    std::uint32_t bits_per_sample = 0;
};
RECORD(SoundStream, codec_name, sample_rate, channels, bits_per_sample)

struct SoundPacket {
    std::string pts_time;
    std::string size;
};
RECORD(SoundPacket, pts_time, size)

struct SoundFile {
    std::vector<SoundStream> streams;
    std::vector<SoundPacket> packets;
};
RECORD(SoundFile, streams, packets)

std::optional<double> completed_at(const std::filesystem::path& file)
{
    struct stat status = {};
    if (stat(file.c_str(), &status) != 0 || status.st_mtim.tv_sec < 0)
        return std::nullopt;
    return static_cast<double>(status.st_mtim.tv_sec) + static_cast<double>(status.st_mtim.tv_nsec) * 1e-9;
}

}

std::optional<DriftFit> fit_drift(std::span<const ClockPoint> points)
{
    auto line = fit_line(points);
    if (!line)
        return std::nullopt;
    std::vector<ClockPoint> near;
    const double tolerance = std::max(3 * line->rms, LEAST_TOLERANCE_S);
    std::ranges::copy_if(points, std::back_inserter(near), [&](const ClockPoint& point) {
        return std::abs(line->distance(point)) <= tolerance;
    });
    if (near.size() < points.size())
        if (const auto better = fit_line(near))
            line = better;
    return DriftFit{.drift_ppm = line->slope * 1e6,
                    .initial_offset_ms = line->start * 1e3,
                    .residual_rms_ms = line->rms * 1e3};
}

// By the size of their packets. Nothing for what isn't sound whose samples can be counted so. The start of
// ffprobe takes more time than its work, so that it looks into all files of a track at once.
std::vector<std::optional<DriftTracker::SampleCount>>
DriftTracker::count_samples(const std::vector<std::filesystem::path>& files)
{
    // By the time of a packet its file is known.
    constexpr int BETWEEN_FILES_S = 100'000;
    std::vector<std::optional<SampleCount>> counts(files.size());
    try {
        std::string list = "data:text/plain,ffconcat version 1.0\n";
        for (const auto& file : files)
            list += fmt::format("{}duration {}\n", concat_line("file:" + file.string()), BETWEEN_FILES_S);
        const ToolOutput run = run_tool(
            {.program = ffprobe_path(),
             .arguments = {"-v", "error", "-protocol_whitelist", "file,data", "-f", "concat", "-safe", "0",
                           "-select_streams", "a:0", "-show_entries",
                           "stream=codec_name,sample_rate,channels,bits_per_sample:packet=pts_time,size",
                           "-of", "json", "-i", list}});
        const auto sound = from_json<SoundFile>(run.output);
        if (sound.streams.empty() || !sound.streams.front().codec_name.starts_with("pcm_"))
            return counts;
        const SoundStream& stream = sound.streams.front();
        const auto rate = text::to_number<std::uint32_t>(stream.sample_rate).value_or(0);
        const std::int64_t frame_size = std::int64_t(stream.bits_per_sample / 8) * stream.channels;
        if (rate == 0 || frame_size == 0)
            return counts;
        for (const SoundPacket& packet : sound.packets) {
            const double time = text::to_number<double>(packet.pts_time).value_or(-1);
            const auto size = text::to_number<std::int64_t>(packet.size).value_or(0);
            if (time < 0 || time >= static_cast<double>(BETWEEN_FILES_S) * static_cast<double>(files.size()))
                continue;
            auto& count = counts[static_cast<std::size_t>(time) / BETWEEN_FILES_S];
            count = SampleCount{(count ? count->samples : 0) + size / frame_size, rate};
        }
    } catch (const std::exception&) {
        // The segments stay as they are, and only add no points.
    }
    return counts;
}

void DriftTracker::observe(const std::string& track_id, TrackKind kind, const Segment& segment,
                           const std::filesystem::path& file)
{
    if (kind == TrackKind::CLICKS || segment.end_ns <= segment.start_ns)
        return;
    waiting.push_back({track_id, kind, segment, file});
    if (waiting.size() >= MEASURED_AT_ONCE)
        measure();
}

void DriftTracker::measure()
{
    const auto sealed = std::exchange(waiting, {});
    std::map<std::string, std::vector<std::filesystem::path>> sounds;
    for (const Waiting& one : sealed)
        if (is_sound(one.kind) && !one.segment.recovered)
            sounds[one.track_id].push_back(one.file);
    std::map<std::filesystem::path, std::optional<SampleCount>> counts;
    for (const auto& [track_id, files] : sounds) {
        const auto counted = count_samples(files);
        // One that can't be read hides those behind it.
        for (std::size_t index = 0; index < files.size(); ++index)
            counts[files[index]] =
                counted[index] || files.size() == 1 ? counted[index] : count_samples({files[index]}).front();
    }
    for (const Waiting& one : sealed)
        measure(one, counts[one.file]);
}

void DriftTracker::measure(const Waiting& sealed, const std::optional<SampleCount>& count)
{
    const auto& [track_id, kind, segment, file] = sealed;
    auto clock = std::ranges::find(clocks, track_id, &TrackClock::track_id);
    if (clock == clocks.end())
        clock = clocks.insert(clock, {.track_id = track_id, .kind = kind});
    const auto name = sessions::parse_segment_name(segment.file);
    const std::uint32_t run = name ? name->run : 0;
    if (clock->run != run) {
        clock->earlier_runs_ns += std::exchange(clock->run_length_ns, 0);
        clock->run = run;
        clock->run_start_ns = segment.start_ns;
    }
    clock->run_length_ns = segment.end_ns - clock->run_start_ns;
    if (segment.recovered) {
        // How long it is was taken from its samples, which so tell nothing about the clock.
        clock->samples +=
            std::llround(clock->sample_rate * 1e-9 * static_cast<double>(segment.end_ns - segment.start_ns));
        return;
    }
    const double time = static_cast<double>(clock->earlier_runs_ns + clock->run_length_ns) * 1e-9;
    if (!is_sound(kind)) {
        clock->points.push_back({time, 0});
    } else if (count) {
        if (clock->sample_rate == 0)
            clock->sample_rate = count->rate;
        clock->samples += count->samples;
        clock->points.push_back({time, static_cast<double>(clock->samples) / clock->sample_rate - time});
    }
    if (const auto completed = completed_at(file)) {
        if (!clock->wall_clock_start)
            clock->wall_clock_start = {*completed, segment.end_ns};
        const double passed = *completed - clock->wall_clock_start->first;
        const auto recorded = static_cast<double>(segment.end_ns - clock->wall_clock_start->second) * 1e-9;
        clock->wall_clock_points.push_back({passed, recorded - passed});
    }
}

bool DriftTracker::has_points() const
{
    return std::ranges::any_of(clocks, [](const TrackClock& clock) { return !clock.points.empty(); });
}

std::map<std::string, double> DriftTracker::missing_s() const
{
    // A clock that runs slow loses far less in the seconds of one segment.
    constexpr double SHORTEST_GAP_S = 0.1;
    std::map<std::string, double> missing;
    for (const TrackClock& clock : clocks) {
        double ahead = 0;
        for (const ClockPoint& point : clock.points) {
            if (const double gap = std::exchange(ahead, point.ahead) - point.ahead; gap > SHORTEST_GAP_S)
                missing[clock.track_id] += gap;
        }
    }
    return missing;
}

TrackSync DriftTracker::sync(const TrackClock& clock)
{
    TrackSync sync = {.track_id = clock.track_id,
                      .kind = clock.kind,
                      .method = is_sound(clock.kind) ? "pcm-samples" : "cfr-reference",
                      .points = static_cast<std::uint32_t>(clock.points.size())};
    if (!clock.points.empty())
        sync.span_s = clock.points.back().time - clock.points.front().time;
    if (const auto fit = fit_drift(clock.points)) {
        sync.reliable = true;
        sync.drift_ppm = fit->drift_ppm;
        sync.initial_offset_ms = fit->initial_offset_ms;
        sync.residual_rms_ms = fit->residual_rms_ms;
        sync.drift_end_ms = fit->drift_ppm * sync.span_s * 1e-3;
    }
    if (const auto fit = fit_drift(clock.wall_clock_points))
        sync.timeline_vs_wallclock_ppm = fit->drift_ppm;
    return sync;
}

SessionSync DriftTracker::sync(const std::string& session_id) const
{
    SessionSync session = {.schema_version = 1,
                           .session_id = session_id,
                           .updated_at = now_rfc3339(),
                           .reference = "session-clock",
                           .tracks = {}};
    for (const TrackClock& clock : clocks)
        session.tracks.push_back(sync(clock));
    return session;
}

void DriftTracker::save(const std::filesystem::path& folder, const std::string& session_id) const
{
    if (has_points() && std::filesystem::is_directory(folder))
        write_file_atomic(folder / sessions::CLOCK_SYNC, to_indented_json(sync(session_id)));
}

DriftWatch::DriftWatch(std::filesystem::path folder, std::string session_id)
    : folder(std::move(folder)), session_id(std::move(session_id))
{
}

DriftWatch::~DriftWatch()
{
    has_ended = true;
}

void DriftWatch::post(std::function<void()> work)
{
    worker.post([this, work = std::move(work)] {
        if (has_ended)
            return;
        try {
            work();
        } catch (const std::exception& failure) {
            spdlog::warn("no se pudo escribir la deriva de la sesión: {}", to_app_error(failure).text());
        }
    });
}

void DriftWatch::observe(const Track& track, const Segment& segment, const std::filesystem::path& file)
{
    post([this, track_id = track.id, kind = track.kind, segment, file] {
        drift.observe(track_id, kind, segment, file);
    });
}

void DriftWatch::save()
{
    post([this] { drift.save(folder, session_id); });
}

std::map<std::string, double> DriftWatch::finish(Deadline until)
{
    const auto missing = std::make_shared<std::promise<std::map<std::string, double>>>();
    post([this] { drift.measure(); });
    save();
    worker.post([this, missing] { missing->set_value(drift.missing_s()); });
    auto found = missing->get_future();
    if (found.wait_until(until) == std::future_status::ready)
        return found.get();
    has_ended = true;
    return {};
}

}
