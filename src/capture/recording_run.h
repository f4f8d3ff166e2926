#pragma once

#include "capture/capture_arguments.h"
#include "capture/capture_process.h"
#include "capture/meters.h"
#include "capture/session_record.h"
#include "domain/sessions/segment_files.h"

#include <deque>

namespace vellamor::capture
{

// One life of the process that records: it begins at the start, after a pause and after a crash. Takes every
// segment into the session as soon as it is complete.
class RecordingRun
{
public:
    RecordingRun(AppContext& context, SessionRecord& record, const std::vector<TrackPlan>& tracks,
                 const RunPlan& plan, const std::optional<std::string>& preview_id);

    std::uint32_t number() const { return run; }

    std::uint64_t pictures() const { return process.pictures(); }

    const CaptureProgress& progress() const { return counters; }

    // When something of the track was last written.
    Deadline last_data(const std::string& track_id) const { return tracks.at(track_id).last_data; }

    // Up to which time of the session its complete segments reach.
    std::int64_t held_until(const std::string& track_id) const;

    // The process records nothing before it has all devices. Then this is when the first picture or sound
    // came, in the session's time.
    std::optional<std::int64_t> begin() const;

    // Up to which time of the session everything has been written.
    std::int64_t written_until() const { return begin().value_or(start_ns) + counters.length_ns; }

    bool has_ended() { return process.has_ended(); }

    // What the process has said since the last call.
    std::vector<std::string> read_lines();
    // Takes up the segments that are complete.
    void look();

    // What it said last, for finding out why it ended.
    const std::deque<std::string>& last_lines() const { return recent_lines; }

    struct End {
        bool was_forced = false;
        // The process had gone before anybody asked it to.
        bool had_crashed = false;
        // Segments that were not complete, but can be read.
        std::uint32_t rescued = 0;
    };

    // Ends the process if it still runs, and takes up everything that it has left.
    End finish(std::chrono::milliseconds patience);

private:
    struct TrackFiles {
        GrowingFile list;
        Deadline last_data;
        // The one that is being written.
        std::uint32_t next_index = 0;
        std::uintmax_t next_size = 0;
        std::int64_t held_until_ns = 0;
        // Complete, but not yet in the session.
        std::vector<sessions::ListedSegment> waiting = {};
        bool has_failed = false;
    };

    void note_start(const std::string& track_id, Deadline moment);
    void note_growth(TrackKind kind, TrackFiles& files) const;
    void seal_complete_segments(Track& track, TrackFiles& files);
    void seal(Track& track, const sessions::ListedSegment& complete);

    SessionRecord& record;
    const std::uint32_t run;
    const std::int64_t start_ns;
    // In the order of the inputs.
    std::vector<std::string> track_ids;
    std::map<std::string, TrackFiles> tracks;
    GrowingFile progress_lines;
    CaptureProgress counters;
    std::deque<std::string> recent_lines;
    CaptureProcess process;
};

}
