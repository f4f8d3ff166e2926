#pragma once

#include "domain/records/sessions.h"

namespace vellamor
{

struct JournalHeader {
    std::uint32_t schema_version = 1;
    std::string session_id;
    std::string created_at;
};
RECORD(JournalHeader, schema_version, session_id, created_at)

// Each start of the capture processes begins a run; the first is 1.
struct RunStarted {
    std::uint32_t run = 0;
    std::int64_t at_ns = 0;
    std::string wallclock;
    std::uint32_t pid = 0;
};
RECORD(RunStarted, run, at_ns, wallclock, pid)

struct TrackStarted {
    std::uint32_t run = 0;
    std::string track_id;
    std::int64_t start_ns = 0;
    std::string clock_source;
};
RECORD(TrackStarted, run, track_id, start_ns, clock_source)

struct SegmentSealed {
    std::uint32_t run = 0;
    std::string track_id;
    Segment segment;
};
RECORD(SegmentSealed, run, track_id, segment)

struct MarkerSet {
    SessionMarker marker;
};
RECORD(MarkerSet, marker)

struct IncidentMet {
    CaptureIncident incident;
};
RECORD(IncidentMet, incident)

struct RecordingPaused {
    std::int64_t at_ns = 0;
};
RECORD(RecordingPaused, at_ns)

struct RecordingResumed {
    std::int64_t at_ns = 0;
    std::int64_t paused_from_ns = 0;
};
RECORD(RecordingResumed, at_ns, paused_from_ns)

struct RecordingStopped {
    std::int64_t at_ns = 0;
};
RECORD(RecordingStopped, at_ns)

// A line of the journal that lies in a session's folder: what happened, written down as it happened, so that
// a recording that was cut off can be put together again.
VARIANT(JournalEntry, "t", (header, JournalHeader), (run_started, RunStarted), (track_start, TrackStarted),
        (segment, SegmentSealed), (marker, MarkerSet), (incident, IncidentMet), (paused, RecordingPaused),
        (resumed, RecordingResumed), (stopped, RecordingStopped))

}
