/*
 * Follows one recording process from its start to its last file. look() reads the growing segment
 * list and progress file, notes when the first data came, and seals each listed segment into the
 * session. The start must be noted before that, because the times in the list count from the start
 * of the run and are shifted by it. finish() ends the process, looks once more and takes up what
 * was never listed.
 */
#include "capture/track_run.h"

#include "core/error.h"
#include "domain/sessions/session_folder.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::capture
{

namespace
{

constexpr std::size_t MOST_RECENT_LINES = 60;

std::int64_t nanoseconds(double seconds)
{
    // The cap keeps the product at 1e18, which fits into 64 bits; a larger number of seconds could
    // overflow. 2.5 becomes 2,500,000,000.
    return std::llround(std::min(seconds, 1e9) * 1e9);
}

}

// The order of the members matters: start_ns() needs record, track_id and run, and the process
// comes last, when the readers of its files exist.
TrackRun::TrackRun(AppContext& context, SessionRecord& record, const TrackPlan& plan, const RunPlan& run)
    : record(record), track_id(plan.track_id), run(run.run), learns_delay(plan.learns_delay),
      list(record.session.root_dir / std::filesystem::path(list_file(plan.kind, run.run))),
      progress_lines(record.session.root_dir / std::filesystem::path(progress_file(plan.kind, run.run))),
      held_until_ns(start_ns()), process(context, record.session.root_dir, recording_arguments(plan, run),
                                         preview_id(record.session.id, plan.kind))
{
}

std::optional<Deadline> TrackRun::first_data()
{
    // What ffmpeg has heard of a sound system when it tells of its first sound.
    constexpr std::chrono::milliseconds heard_before(100);
    // A busy computer hears of it that much later.
    constexpr std::chrono::milliseconds usual_delay(150);
    const auto start = process.input_start();
    if (!start || !learns_delay)
        return start;
    const Deadline heard = *process.input_opened() - heard_before;
    // The later moment counts only if it is clearly later. Opened 400 ms after the start, the
    // sound was heard at 300 ms, which is over 150 and is taken; opened at 200 ms it gives 100,
    // and the start stands.
    return heard - *start > usual_delay ? heard : *start;
}

std::vector<std::string> TrackRun::read_lines()
{
    auto lines = process.take_lines();
    for (const std::string& line : lines) {
        // The caller gets each line once, so the latest are kept here for whoever asks later why
        // the process ended.
        recent_lines.push_back(line);
        if (recent_lines.size() > MOST_RECENT_LINES)
            recent_lines.pop_front();
    }
    return lines;
}

void TrackRun::look()
{
    const std::int64_t written = counters.length_ns;
    // Gathered even when this call returns early, so segments listed before the session begins are
    // sealed later.
    unread_list += list.read_new_lines();
    const std::string progress = progress_lines.read_new_lines();
    // Whoever looks at the clocks next cuts it off there.
    if (record.clocks.leap())
        return;
    counters.read(progress);
    // The cut is a time of the session, the counters measure the run: a cut at 50 s in a run that
    // began at 42 s leaves 8 s.
    counters.cut_at(cut_ns - start_ns());
    // Only growth counts as new data. A progress file that repeats the same length leaves the time
    // alone, and the silence goes on.
    if (counters.length_ns != written)
        written_at = std::chrono::steady_clock::now();
    if (!record.has_begun())
        return;
    note_start();
    seal_complete_segments();
}

// Written down at once, so that a crash before the first complete segment doesn't lose it.
void TrackRun::note_start()
{
    const auto moment = first_data();
    if (!moment || record.starts.tracks.contains({run, track_id}))
        return;
    Track& track = record.track(track_id);
    // Held at or above the start already known for the run, so the noted start can't move before
    // it.
    const std::int64_t start = std::max(record.ns_at(*moment), start_ns());
    record.starts.tracks[{run, track_id}] = start;
    held_until_ns = start;
    if (track.segments.empty())
        track.offset_ns = start;
    record.write_journal(TrackStarted{
        .run = run, .track_id = track_id, .start_ns = start, .clock_source = track.clock_source});
}

void TrackRun::seal_complete_segments()
{
    const std::string lines = std::exchange(unread_list, {});
    std::string_view unread = lines;
    for (sessions::ListedSegment& complete : sessions::take_listed_segments(unread)) {
        // Moves on even if sealing fails below, so a file that can't be checked doesn't make the
        // computer look slow.
        held_until_ns = start_ns() + nanoseconds(complete.end_s);
        waiting.push_back(std::move(complete));
    }
    std::erase_if(waiting, [&](const sessions::ListedSegment& complete) {
        // A single picture has no length here. The end of the run finds out how long it is.
        if (complete.end_s <= complete.start_s)
            return true;
        try {
            seal(complete);
        } catch (const std::exception& failure) {
            // It is tried again until the run ends, and then once more.
            if (!std::exchange(has_failed, true))
                record.add_incident(IncidentKind::OTHER, track_id,
                                    "Una parte de la grabación aún no se ha podido comprobar.",
                                    fmt::format("Se volverá a intentar; el archivo se conserva ({}).",
                                                to_app_error(failure).message));
            return false;
        }
        return true;
    });
}

void TrackRun::seal(const sessions::ListedSegment& complete)
{
    Track& track = record.track(track_id);
    const auto sealed = sessions::seal(sessions::file_in_session(record.session, track, complete.file));
    const auto name = sessions::parse_segment_name(complete.file);
    Segment segment = {.index = name ? name->index : 0,
                       .file = complete.file,
                       .start_ns = start_ns() + nanoseconds(complete.start_s),
                       .end_ns = start_ns() + nanoseconds(complete.end_s),
                       .size_bytes = sealed.size_bytes,
                       .sha256 = sealed.sha256};
    // Checked before the segment is entered: one that lies wholly behind the cut has lost its file
    // by now and must not appear in the session.
    if (!cut_short(segment))
        return;
    insert_segment(track, segment);
    record.tell_segment(track, segment);
}

bool TrackRun::cut_short(Segment& segment) const
{
    // With a cut at 50 s, a segment from 48 to 54 s stays and ends at 50, while one that starts at
    // 50 or later goes.
    if (segment.start_ns < cut_ns) {
        segment.end_ns = std::min(segment.end_ns, cut_ns);
        return true;
    }
    // Else a recovery would take it up.
    std::error_code ignored;
    std::filesystem::remove(sessions::file_in_session(record.session, record.track(track_id), segment.file),
                            ignored);
    return false;
}

TrackRun::End TrackRun::finish(std::chrono::milliseconds patience)
{
    End end = {.was_forced = !process.finish(patience)};
    // After the process has ended, so that its last words and the last listed segments are still
    // taken in.
    read_lines();
    look();
    // Another run may be going on already.
    const auto is_own = [prefix = sessions::run_prefix(run)](const std::string& file) {
        return file.starts_with(prefix);
    };
    Track& track = record.track(track_id);
    for (Segment& segment : take_up_segments(record.session, track, record.starts, is_own).segments) {
        // Looked up anew for each segment, as erasing one moves those behind it.
        const auto stored = std::ranges::find(track.segments, segment.file, &Segment::file);
        if (!cut_short(segment)) {
            track.segments.erase(stored);
            continue;
        }
        *stored = segment;
        // Told after the cut, so that the end that is passed on is the final one.
        record.tell_segment(track, segment);
        ++end.rescued;
    }
    return end;
}

}
