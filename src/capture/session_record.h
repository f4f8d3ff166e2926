#pragma once

#include "capture/clock_drift.h"
#include "capture/clocks.h"
#include "capture/segments.h"
#include "core/context.h"
#include "core/time.h"
#include "domain/records/journal.h"

namespace vellamor::capture
{

// What is known of a session while it is recorded, and its copies on the disk. A copy that can't be written
// stops no recording: the next one holds everything again.
class SessionRecord
{
public:
    SessionRecord(AppContext& context, RecordingSession session, std::function<Clocks()> clocks);

    RecordingSession session;
    RunStarts starts;
    ClockWatch clocks;
    std::int64_t bytes_written = 0;
    // Since when nothing is recorded, until it goes on.
    std::optional<std::int64_t> paused_from;

    // Makes this moment second 0 of the session, unless there is one already.
    void begin(Deadline moment);

    bool has_begun() const { return origin.has_value(); }

    // The number of a run that begins now.
    std::uint32_t next_run();
    void tell_run(std::uint32_t run, pid_t process);
    // 0 before it began.
    std::int64_t ns_at(Deadline moment) const;

    std::int64_t now_ns() const { return ns_at(std::chrono::steady_clock::now()); }

    void set_state(SessionState state);
    void announce_state() const;
    void write_journal(const JournalEntry& entry);
    // Of this moment, unless it is told of later. Returns its place among the incidents.
    std::size_t add_incident(IncidentKind kind, const std::optional<std::string>& track_id,
                             std::string message, std::string outcome,
                             std::optional<std::int64_t> at_ns = {});
    // Once it is known what became of it.
    void change_outcome(std::size_t incident, std::string outcome);
    // As the user sees the time while he records: without the pauses.
    std::string shown_time(std::int64_t at_ns) const;
    SessionMarker add_marker(MarkerKind kind, std::int64_t at_ns, std::string label);
    // Of a sealed segment that is in its track already.
    void tell_segment(const Track& track, const Segment& segment);
    Track& track(const std::string& id);

    void change() { is_changed = true; }

    // The manifest, and the measured clocks beside it.
    void save_to_folder();
    void save_everywhere();
    void save_if_due();

    // Waits until the clocks are measured, or the time is up. Gives the seconds of sound that tracks lack
    // between their beginning and their end.
    std::map<std::string, double> finish_measuring(Deadline until) { return drift.finish(until); }

    // Whether the last copies could be written.
    bool is_saved() const { return is_in_folder && is_in_database; }

private:
    AppContext& context;
    std::optional<Deadline> origin;
    std::uint32_t last_run = 0;
    DriftWatch drift;
    Deadline saved_at = Deadline::min();
    bool is_changed = false;
    bool is_in_folder = false;
    bool is_in_database = false;
};

}
