#pragma once

#include "capture/capture_arguments.h"
#include "capture/capture_process.h"
#include "capture/meters.h"
#include "capture/session_record.h"
#include "domain/sessions/segment_files.h"

#include <deque>
#include <limits>

namespace vellamor::capture
{

// One life of the process that records a track. Takes every segment into the session as soon as it is
// complete.
class TrackRun
{
public:
    TrackRun(AppContext& context, SessionRecord& record, const TrackPlan& plan, const RunPlan& run);

    pid_t process_id() const { return process.id(); }

    std::uint64_t pictures() const { return process.pictures(); }

    const CaptureProgress& progress() const { return counters; }

    // When the first picture or sound came, if it has.
    std::optional<Deadline> first_data();

    // When the last one was written.
    Deadline last_data() const { return written_at; }

    // Up to which time of the session its complete segments reach.
    std::int64_t held_until() const { return held_until_ns; }

    // Up to which time of the session everything has been written.
    std::int64_t written_until() const { return start_ns() + counters.length_ns; }

    bool has_ended() { return process.has_ended(); }

    bool was_killed() { return process.was_killed(); }

    // What the process has said since the last call.
    std::vector<std::string> read_lines();
    // Takes up the segments that are complete, once the session has begun.
    void look();

    // What it said last, for finding out why it ended.
    const std::deque<std::string>& last_lines() const { return recent_lines; }

    void ask_to_end() { process.ask_to_end(); }

    // What comes after that time of the session has wrong times, and doesn't count.
    void cut_at(std::int64_t time_ns) { cut_ns = time_ns; }

    struct End {
        bool was_forced = false;
        // Segments that were not complete, but can be read.
        std::uint32_t rescued = 0;
    };

    // Ends the process if it still runs, and takes up everything that it has left.
    End finish(std::chrono::milliseconds patience);

private:
    std::int64_t start_ns() const { return record.starts.of(run, track_id); }

    void note_start();
    void seal_complete_segments();
    void seal(const sessions::ListedSegment& complete);
    // Says whether something is left of it.
    bool cut_short(Segment& segment) const;

    SessionRecord& record;
    const std::string track_id;
    const std::uint32_t run;
    const bool learns_delay;
    GrowingFile list;
    std::string unread_list;
    GrowingFile progress_lines;
    CaptureProgress counters;
    Deadline written_at = std::chrono::steady_clock::now();
    std::int64_t held_until_ns;
    // Complete, but not yet in the session.
    std::vector<sessions::ListedSegment> waiting;
    bool has_failed = false;
    std::int64_t cut_ns = std::numeric_limits<std::int64_t>::max();
    std::deque<std::string> recent_lines;
    CaptureProcess process;
};

}
