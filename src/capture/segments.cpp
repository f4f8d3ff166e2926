#include "capture/segments.h"

#include "capture/capture_arguments.h"
#include "core/error.h"
#include "core/process/probed_file.h"
#include "core/text.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"

#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>

namespace vellamor::capture
{

namespace
{

constexpr std::int64_t LONGEST_PICTURE_NS = 2'000'000'000;

using Place = std::pair<std::uint32_t, std::uint32_t>;

// By the numbers in its name, since r100 comes after r99.
Place place_of(std::string_view file)
{
    const auto name = sessions::parse_segment_name(file);
    return name ? Place(name->run, name->index) : Place();
}

Place place_of_segment(const Segment& segment)
{
    return place_of(segment.file);
}

// All segment files of a track in their order.
std::map<Place, std::string> segment_files(const RecordingSession& session, const Track& track)
{
    std::map<Place, std::string> files;
    const std::string_view extension = segment_extension(track.kind);
    const auto folder = sessions::file_in_session(session, track, {});
    if (!std::filesystem::exists(folder))
        return files;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        const std::string file = entry.path().filename();
        if (file.ends_with(extension) && sessions::parse_segment_name(file) &&
            entry.symlink_status().type() == std::filesystem::file_type::regular)
            files.emplace(place_of(file), file);
    }
    return files;
}

// Every segment but the last of a run is as long as all others, so those that can't be read leave a gap of
// their length.
std::int64_t start_of(const RecordingSession& session, const Track& track, const RunStarts& starts,
                      const Place& place, std::uint32_t first_index_of_run)
{
    const auto next = std::ranges::lower_bound(track.segments, place, {}, place_of_segment);
    std::int64_t start = starts.of(place.first, track.id);
    std::uint32_t lost = place.second - first_index_of_run;
    if (next != track.segments.begin())
        if (const Place before = place_of_segment(*std::prev(next)); before.first == place.first) {
            start = std::prev(next)->end_ns;
            lost = place.second - before.second - 1;
        }
    return start + std::int64_t(lost) * session.segment_ms * 1'000'000;
}

std::int64_t end_of(const Track& track, const Place& place, std::int64_t start, double length_s)
{
    const std::int64_t end = start + std::llround(std::min(length_s, 1e9) * 1e9);
    const auto next = std::ranges::lower_bound(track.segments, place, {}, place_of_segment);
    const bool has_next = next != track.segments.end() && place_of_segment(*next).first == place.first;
    return has_next && next->start_ns > start ? std::min(end, next->start_ns) : end;
}

// A picture stays until the next one, and on a busy computer that may take its time.
void close_gap(const Track& track, Segment& segment, const Segment& next)
{
    const auto [run, index] = place_of_segment(segment);
    const std::int64_t gap = next.start_ns - segment.end_ns;
    if (is_picture(track.kind) && place_of_segment(next) == Place(run, index + 1) && gap > 0 &&
        gap < LONGEST_PICTURE_NS)
        segment.end_ns = next.start_ns;
}

// What the file doesn't tell stays as it was.
void refresh_media_facts(Track& track, const ProbedStream& stream)
{
    if (stream.codec_name != ProbedStream().codec_name)
        track.codec = stream.codec_name;
    const auto take = [](auto& fact, const auto& told) {
        if (told)
            fact = *told;
    };
    if (stream.codec_type == "video") {
        take(track.width, stream.width);
        take(track.height, stream.height);
        take(track.fps, frame_rate(stream.r_frame_rate));
    } else {
        take(track.sample_rate, text::to_number<std::uint32_t>(stream.sample_rate));
        take(track.channels, stream.channels);
    }
}

}

std::int64_t RunStarts::of(std::uint32_t run, const std::string& track_id) const
{
    if (const auto track = tracks.find({run, track_id}); track != tracks.end())
        return track->second;
    const auto start = runs.find(run);
    return start == runs.end() ? 0 : start->second;
}

void insert_segment(Track& track, Segment segment)
{
    const auto next =
        std::ranges::upper_bound(track.segments, place_of_segment(segment), {}, place_of_segment);
    const auto added = track.segments.insert(next, std::move(segment));
    if (added != track.segments.begin())
        close_gap(track, *std::prev(added), *added);
    if (std::next(added) != track.segments.end())
        close_gap(track, *added, *std::next(added));
}

std::uint32_t next_segment_index(const RecordingSession& session, const Track& track)
{
    std::uint32_t next = 0;
    for (const auto& [place, file] : segment_files(session, track))
        next = std::max(next, place.second + 1);
    for (const Segment& segment : track.segments)
        next = std::max(next, segment.index + 1);
    return next;
}

TakenUp take_up_segments(const RecordingSession& session, Track& track, const RunStarts& starts,
                         const std::function<bool(const std::string& file)>& is_wanted)
{
    TakenUp result;
    std::set<std::string> known;
    for (const Segment& segment : track.segments)
        known.insert(segment.file);
    std::map<Place, std::string> files;
    try {
        files = segment_files(session, track);
    } catch (const std::system_error& failure) {
        spdlog::warn("no se pudo leer la carpeta de una pista: {}", failure.what());
        result.missing.emplace_back();
    } catch (const AppError&) {
        // A manifest from elsewhere names a folder that isn't the session's.
    }
    for (const auto& [place, file] : files) {
        if (known.contains(file) || !is_wanted(file))
            continue;
        const auto path = sessions::file_in_session(session, track, file);
        try {
            const auto length =
                std::filesystem::file_size(path) > 0 ? sessions::length_by_packets(path) : std::nullopt;
            if (!length) {
                result.unreadable.push_back(file);
                continue;
            }
            const auto sealed = sessions::seal(path);
            const std::uint32_t first_index = files.lower_bound({place.first, 0})->first.second;
            const std::int64_t start = start_of(session, track, starts, place, first_index);
            Segment segment = {.index = place.second,
                               .file = file,
                               .start_ns = start,
                               .end_ns = end_of(track, place, start, *length),
                               .size_bytes = sealed.size_bytes,
                               .sha256 = sealed.sha256,
                               .recovered = true};
            if (track.segments.empty())
                track.offset_ns = start;
            insert_segment(track, segment);
            result.segments.push_back(std::move(segment));
        } catch (const std::exception& failure) {
            spdlog::warn("no se pudo incorporar un segmento: {}", to_app_error(failure).text());
            result.missing.push_back(file);
        }
    }
    return result;
}

void refresh_media_facts(RecordingSession& session)
{
    for (Track& track : session.tracks) {
        if (track.kind == TrackKind::CLICKS || track.segments.empty())
            continue;
        try {
            const auto first = sessions::file_in_session(session, track, track.segments.front().file);
            refresh_media_facts(track, probe_file(first).streams.at(0));
        } catch (const std::exception& failure) {
            spdlog::warn("no se pudo leer el formato de una pista: {}", to_app_error(failure).text());
        }
    }
}

}
