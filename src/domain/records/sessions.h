#pragma once

#include "domain/records/frame.h"

namespace vellamor
{

CHOICE(SessionState, IDLE, PREFLIGHT, READY, RECORDING, PAUSED, FINALIZING, RECOVERABLE, READY_TO_EDIT,
       FAILED)
CHOICE(TrackKind, CAMERA, SCREEN, MICROPHONE, SYSTEM_AUDIO, CLICKS)
CHOICE(CaptureBackend, LINUX_V4L2, LINUX_ALSA, LINUX_PULSE, LINUX_X11, LINUX_PORTAL, MACOS_AVFOUNDATION,
       MACOS_SCREEN_CAPTURE_KIT, WINDOWS_DSHOW, WINDOWS_WASAPI, WINDOWS_GRAPHICS_CAPTURE, BROWSER, SYNTHETIC,
       IMPORTED)
CHOICE(TrackHealth, OK, DEGRADED, STALLED, LOST, STOPPED)
CHOICE(MarkerKind, SCRIPT_CHANGE, SCENE_START, GOOD_TAKE, BAD_TAKE, IMPROVISATION, PAUSE, RESUME, INCIDENT,
       USER)
CHOICE(IncidentKind, DEVICE_DISCONNECTED, DEVICE_CHANGED, DEVICE_BUSY, PERMISSION_REVOKED, DROPPED_FRAMES,
       ENCODER_OVERLOAD, DISK_LOW, DISK_FULL, PROCESS_CRASHED, SYSTEM_SUSPEND, DISPLAY_CHANGED, BATTERY_LOW,
       PROTECTED_WINDOW, OTHER)

// Every time in nanoseconds of these records counts from the moment at which the session began to record,
// pauses included.

// A complete media file of a track; what was recorded is what is sealed.
struct Segment {
    std::uint32_t index = 0;
    std::string file;
    std::int64_t start_ns = 0;
    std::int64_t end_ns = 0;
    std::int64_t size_bytes = 0;
    std::string sha256;
    bool recovered = false;
};
RECORD(Segment, index, file, start_ns, end_ns, size_bytes, sha256, DEFAULTED(recovered))

// How an imported film keeps what it shows and says.
struct FilmForm {
    // As ffprobe names them: "bt709", "arib-std-b67". Empty where it doesn't tell.
    std::string colors;
    // Which of its sounds is heard, counted from 0.
    std::uint32_t sound = 0;
};
RECORD(FilmForm, colors, sound)

// Its files lie in the folder dir of the session's folder. The size is that of the picture as it is shown,
// however the file keeps it.
struct Track {
    std::string id;
    std::string session_id;
    TrackKind kind{};
    CaptureBackend backend{};
    std::string device_id;
    std::string device_label;
    std::string dir;
    std::string codec;
    std::string container;
    std::optional<std::uint32_t> width;
    std::optional<std::uint32_t> height;
    std::optional<double> fps;
    std::optional<std::uint32_t> sample_rate;
    std::optional<std::uint8_t> channels;
    std::int64_t offset_ns = 0;
    std::string clock_source;
    TrackHealth health{};
    std::vector<Segment> segments;
    std::int64_t frames_captured = 0;
    std::int64_t frames_dropped = 0;
    bool synthetic = false;
    // Nothing for what was recorded here, or imported before anybody looked at it.
    std::optional<FilmForm> film;
};
RECORD(Track, id, session_id, kind, backend, device_id, device_label, dir, codec, container, width, height,
       fps, sample_rate, channels, offset_ns, clock_source, health, segments, frames_captured, frames_dropped,
       DEFAULTED(synthetic), LEFT_OUT(film))

struct SessionMarker {
    std::string id;
    std::int64_t at_ns = 0;
    MarkerKind kind{};
    std::string label;
    std::optional<std::string> script_id;
    std::optional<std::string> scene_id;
};
RECORD(SessionMarker, id, at_ns, kind, label, script_id, scene_id)

// The message tells the user what happened, the outcome what was done about it.
struct CaptureIncident {
    std::int64_t at_ns = 0;
    std::string wallclock;
    IncidentKind kind{};
    std::optional<std::string> track_id;
    std::string message;
    std::string outcome;
};
RECORD(CaptureIncident, at_ns, wallclock, kind, track_id, message, outcome)

struct RecordingSession {
    std::uint32_t schema_version = 1;
    std::string id;
    std::optional<std::string> project_id;
    std::string title;
    SessionState state{};
    std::string root_dir;
    std::string started_at;
    std::optional<std::string> ended_at;
    std::int64_t duration_ns = 0;
    std::uint32_t segment_ms = 0;
    std::vector<Track> tracks;
    std::vector<SessionMarker> markers;
    std::vector<CaptureIncident> incidents;
    std::vector<TimeRange> pauses;
    bool recovered = false;
    std::string app_version;
    std::string platform;
};
RECORD(RecordingSession, schema_version, id, project_id, title, state, root_dir, started_at, ended_at,
       duration_ns, segment_ms, tracks, markers, incidents, pauses, DEFAULTED(recovered), app_version,
       platform)
DOCUMENT(RecordingSession)

struct TrackStatus {
    std::string track_id;
    TrackKind kind{};
    TrackHealth health{};
    std::uint32_t segments = 0;
};
RECORD(TrackStatus, track_id, kind, health, segments)

// How a running recording is doing, told a few times a second. It is starting until there is picture and
// sound. disk_free_bytes is -1 when unknown.
struct CaptureMeters {
    std::string session_id;
    bool starting = false;
    std::int64_t elapsed_ns = 0;
    std::optional<double> audio_peak_db;
    std::optional<double> audio_rms_db;
    bool audio_clipping = false;
    std::optional<double> video_fps;
    std::int64_t frames_dropped = 0;
    std::int64_t disk_free_bytes = 0;
    std::optional<double> disk_seconds_left;
    std::int64_t bytes_written = 0;
    std::vector<TrackStatus> track_health;
};
RECORD(CaptureMeters, session_id, starting, elapsed_ns, audio_peak_db, audio_rms_db, audio_clipping,
       video_fps, frames_dropped, disk_free_bytes, disk_seconds_left, bytes_written, track_health)

}
