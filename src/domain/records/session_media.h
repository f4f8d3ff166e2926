#pragma once

#include "domain/records/sessions.h"

namespace vellamor
{

CHOICE(PipelineStepState, PENDING, RUNNING, DONE, WARNING, SKIPPED, FAILED, CANCELLED)

struct PipelineStep {
    std::string id;
    std::string label;
    PipelineStepState state{};
    std::optional<std::string> job_id;
    std::optional<std::string> message;
};
RECORD(PipelineStep, id, label, state, job_id, message)

// How far the work that follows a recording has come.
struct PipelineStatus {
    std::string session_id;
    std::vector<PipelineStep> steps;
    bool running = false;
    std::optional<std::string> job_id;
    std::string updated_at;
};
RECORD(PipelineStatus, session_id, steps, running, job_id, updated_at)

// Whether the original files of a recording are all there, unchanged and readable.
struct IngestReport {
    std::string session_id;
    std::uint32_t tracks_ok = 0;
    std::uint32_t segments_checked = 0;
    std::vector<std::string> segments_hash_mismatch;
    std::vector<std::string> segments_missing;
    std::vector<std::string> segments_unreadable;
    // Those that end well before they should. What they hold can be used.
    std::vector<std::string> segments_short;
    std::optional<double> av_offset_start_ms;
    std::optional<double> av_offset_end_ms;
    double duration_ms = 0;
    bool passed = false;
};
RECORD(IngestReport, session_id, tracks_ok, segments_checked, segments_hash_mismatch, segments_missing,
       segments_unreadable, DEFAULTED(segments_short), av_offset_start_ms, av_offset_end_ms, duration_ms,
       passed)

struct TrackProxy {
    std::string track_id;
    TrackKind kind{};
    std::string path;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};
RECORD(TrackProxy, track_id, kind, path, width, height)

struct WaveformRef {
    std::string track_id;
    std::string path;
    std::uint32_t bucket_ms = 0;
};
RECORD(WaveformRef, track_id, path, bucket_ms)

struct ThumbsRef {
    std::string track_id;
    std::string dir;
    std::uint32_t interval_ms = 0;
    std::uint32_t count = 0;
};
RECORD(ThumbsRef, track_id, dir, interval_ms, count)

// The light files made from a recording for working with it. They count only while the fingerprint is still
// that of the recording.
struct Derivatives {
    std::string session_id;
    std::string built_at;
    std::int64_t duration_ns = 0;
    std::optional<std::string> preview;
    bool preview_has_video = false;
    std::optional<std::string> preview_track_id;
    std::vector<TrackProxy> tracks;
    std::vector<WaveformRef> waveforms;
    std::vector<ThumbsRef> thumbs;
    std::string fingerprint;
};
RECORD(Derivatives, session_id, built_at, duration_ns, preview, preview_has_video, preview_track_id, tracks,
       waveforms, thumbs, fingerprint)

}
