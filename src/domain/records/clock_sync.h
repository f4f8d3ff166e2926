#pragma once

#include "domain/records/sessions.h"

namespace vellamor
{

// How the clock of a track ran against that of its session.
struct TrackSync {
    std::string track_id;
    TrackKind kind{};
    std::string method;
    bool reliable = false;
    std::uint32_t points = 0;
    double span_s = 0;
    double drift_ppm = 0;
    double initial_offset_ms = 0;
    double residual_rms_ms = 0;
    double drift_end_ms = 0;
    std::optional<double> timeline_vs_wallclock_ppm;
};
RECORD(TrackSync, track_id, DEFAULTED(kind), DEFAULTED(method), DEFAULTED(reliable), DEFAULTED(points),
       DEFAULTED(span_s), DEFAULTED(drift_ppm), DEFAULTED(initial_offset_ms), DEFAULTED(residual_rms_ms),
       DEFAULTED(drift_end_ms), LEFT_OUT(timeline_vs_wallclock_ppm))

// The file sync.json in a session's folder.
struct SessionSync {
    std::uint32_t schema_version = 0;
    std::string session_id;
    std::string updated_at;
    std::string reference;
    std::vector<TrackSync> tracks;
};
RECORD(SessionSync, DEFAULTED(schema_version), DEFAULTED(session_id), DEFAULTED(updated_at),
       DEFAULTED(reference), DEFAULTED(tracks))

}
