#include "capture/recording_run.h"

#include "core/error.h"
#include "domain/sessions/session_folder.h"

#include <fcntl.h>
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <ranges>

namespace vellamor::capture
{

namespace
{

constexpr std::size_t MOST_RECENT_LINES = 60;

std::int64_t nanoseconds(double seconds)
{
    return std::llround(std::min(seconds, 1e9) * 1e9);
}

}

RecordingRun::RecordingRun(AppContext& context, SessionRecord& record, const std::vector<TrackPlan>& plans,
                           const RunPlan& plan, const std::optional<std::string>& preview_id)
    : record(record), run(plan.run), start_ns(record.now_ns()),
      progress_lines(record.session.root_dir / std::filesystem::path(progress_file(run))),
      process(context, record.session.root_dir, recording_arguments(plans, plan), preview_id)
{
    const std::filesystem::path folder = record.session.root_dir;
    for (const TrackPlan& track : plans) {
        track_ids.push_back(track.track_id);
        const auto first_index = plan.first_index.find(track.track_id);
        tracks.emplace(
            track.track_id,
            TrackFiles{.list = GrowingFile(folder / list_file(track.kind, run)),
                       .last_data = std::chrono::steady_clock::now(),
                       .next_index = first_index == plan.first_index.end() ? 0 : first_index->second,
                       .held_until_ns = start_ns});
    }
    record.starts.runs[run] = start_ns;
    try {
        FileHandle(folder / sessions::PROCESS_ID, O_WRONLY | O_CREAT | O_TRUNC)
            .write(std::to_string(process.id()));
    } catch (const std::system_error&) {
        // Then a recovery doesn't wait for it.
    }
    record.write_journal(RunStarted{.run = run,
                                    .at_ns = start_ns,
                                    .wallclock = now_rfc3339(),
                                    .pid = static_cast<std::uint32_t>(process.id())});
}

std::vector<std::string> RecordingRun::read_lines()
{
    auto lines = process.take_lines();
    // Once all are known, since the session begins with the first of them, whichever that is.
    if (const auto starts = process.input_starts(); starts.size() == track_ids.size()) {
        record.begin(std::ranges::min(std::views::values(starts)));
        for (const auto& [input, moment] : starts)
            note_start(track_ids[input], moment);
    }
    for (const std::string& line : lines) {
        recent_lines.push_back(line);
        if (recent_lines.size() > MOST_RECENT_LINES)
            recent_lines.pop_front();
    }
    return lines;
}

void RecordingRun::look()
{
    for (auto& [track_id, files] : tracks) {
        Track& track = record.track(track_id);
        seal_complete_segments(track, files);
        note_growth(track.kind, files);
    }
    counters.read(progress_lines.read_new_lines());
}

// Written down at once, so that a crash before the first complete segment doesn't lose it.
void RecordingRun::note_start(const std::string& track_id, Deadline moment)
{
    if (record.starts.tracks.contains({run, track_id}))
        return;
    record.begin(moment);
    Track& track = record.track(track_id);
    const std::int64_t start = std::max(record.ns_at(moment), start_ns);
    record.starts.tracks[{run, track_id}] = start;
    tracks.at(track_id).held_until_ns = start;
    if (track.segments.empty())
        track.offset_ns = start;
    record.write_journal(TrackStarted{
        .run = run, .track_id = track_id, .start_ns = start, .clock_source = track.clock_source});
}

// A track that is only slow grows all the same.
void RecordingRun::note_growth(TrackKind kind, TrackFiles& files) const
{
    std::error_code failure;
    const auto size = std::filesystem::file_size(
        record.session.root_dir / std::filesystem::path(segment_file(kind, run, files.next_index)), failure);
    if (!failure && std::exchange(files.next_size, size) != size)
        files.last_data = std::chrono::steady_clock::now();
}

std::int64_t RecordingRun::held_until(const std::string& track_id) const
{
    return tracks.at(track_id).held_until_ns;
}

std::optional<std::int64_t> RecordingRun::begin() const
{
    std::optional<std::int64_t> first;
    for (const std::string& track_id : track_ids) {
        const auto start = record.starts.tracks.find({run, track_id});
        if (start == record.starts.tracks.end())
            return std::nullopt;
        first = std::min(first.value_or(start->second), start->second);
    }
    return first;
}

void RecordingRun::seal_complete_segments(Track& track, TrackFiles& files)
{
    const std::string lines = files.list.read_new_lines();
    std::string_view unread = lines;
    for (sessions::ListedSegment& complete : sessions::take_listed_segments(unread)) {
        note_start(track.id, process.started().since_boot);
        files.held_until_ns = record.starts.of(run, track.id) + nanoseconds(complete.end_s);
        files.last_data = std::chrono::steady_clock::now();
        ++files.next_index;
        files.waiting.push_back(std::move(complete));
    }
    std::erase_if(files.waiting, [&](const sessions::ListedSegment& complete) {
        // A single picture has no length here. The end of the run finds out how long it is.
        if (complete.end_s <= complete.start_s)
            return true;
        try {
            seal(track, complete);
        } catch (const std::exception& failure) {
            // It is tried again until the run ends, and then once more.
            if (!std::exchange(files.has_failed, true))
                record.add_incident(IncidentKind::OTHER, track.id,
                                    fmt::format("No se ha podido sellar el segmento {}.", complete.file),
                                    fmt::format("Se volverá a intentar; el archivo se conserva ({}).",
                                                to_app_error(failure).message));
            return false;
        }
        return true;
    });
}

void RecordingRun::seal(Track& track, const sessions::ListedSegment& complete)
{
    const auto sealed = sessions::seal(sessions::file_in_session(record.session, track, complete.file));
    const auto name = sessions::parse_segment_name(complete.file);
    const std::int64_t start = record.starts.of(run, track.id);
    const Segment segment = {.index = name ? name->index : 0,
                             .file = complete.file,
                             .start_ns = start + nanoseconds(complete.start_s),
                             .end_ns = start + nanoseconds(complete.end_s),
                             .size_bytes = sealed.size_bytes,
                             .sha256 = sealed.sha256};
    insert_segment(track, segment);
    record.tell_segment(track, segment);
}

RecordingRun::End RecordingRun::finish(std::chrono::milliseconds patience)
{
    End end = {.had_crashed = process.has_ended()};
    end.was_forced = !process.finish(patience);
    read_lines();
    look();
    // Another run may be going on already.
    const auto is_own = [prefix = sessions::run_prefix(run)](const std::string& file) {
        return file.starts_with(prefix);
    };
    for (const std::string& track_id : track_ids) {
        Track& track = record.track(track_id);
        for (const Segment& segment :
             take_up_segments(record.session, track, record.starts, is_own).segments) {
            record.tell_segment(track, segment);
            ++end.rescued;
        }
    }
    return end;
}

}
