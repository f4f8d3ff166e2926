#pragma once

#include "capture/devices.h"

namespace vellamor::capture
{

struct RecordingConfig {
    std::optional<std::string> project_id;
    std::string title;
    std::vector<TrackRequest> tracks;
    std::uint32_t segment_ms = 0;
    std::uint32_t video_kbps_estimate = 0;
    std::optional<std::string> destination_dir;
    bool record_clicks = false;
    std::vector<std::string> script_queue;
    std::uint64_t min_free_disk_mib = 0;
};
RECORD(RecordingConfig, project_id, title, tracks, segment_ms, video_kbps_estimate, destination_dir,
       DEFAULTED(record_clicks), DEFAULTED(script_queue), min_free_disk_mib)

struct PreflightArgs {
    RecordingConfig config;
};
RECORD(PreflightArgs, config)

// A live picture that the local server shows under this id.
struct PreviewStream {
    TrackKind kind{};
    std::string stream_id;
};
RECORD(PreviewStream, kind, stream_id)

// The session is there when it is ready to start. disk_free_bytes is -1 when unknown.
struct PreflightReport {
    std::optional<RecordingSession> session;
    std::vector<PreflightCheck> checks;
    bool ready = false;
    std::vector<PreviewStream> preview_streams;
    std::int64_t estimated_bytes_per_minute = 0;
    std::int64_t disk_free_bytes = -1;
    double estimated_minutes_available = 0;
};
RECORD(PreflightReport, session, checks, ready, preview_streams, estimated_bytes_per_minute, disk_free_bytes,
       estimated_minutes_available)

}
