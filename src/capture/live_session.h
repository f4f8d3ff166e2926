#pragma once

#include "capture/preparation.h"
#include "capture/recording_run.h"

namespace vellamor::capture
{

struct MarkerArgs {
    std::string session_id;
    MarkerKind kind{};
    std::string label;
    std::optional<std::string> script_id;
    std::optional<std::string> scene_id;
};
RECORD(MarkerArgs, session_id, kind, label, script_id, scene_id)

// A session from its preparation to its end. One thread owns it, gives it the user's wishes and calls tick()
// a few times a second.
class LiveSession
{
public:
    struct Plan {
        RecordingSession session;
        std::vector<TrackPlan> tracks;
        std::int64_t reserved_bytes = 0;
        bool has_old_vsync = false;
    };

    // Shows pictures and levels from now on.
    LiveSession(AppContext& context, Plan plan);
    ~LiveSession();

    const RecordingSession& session() const { return record.session; }

    CaptureMeters meters() const;
    std::uint64_t pictures() const;

    const std::optional<CaptureFailure>& preview_failure() const { return failure; }

    void set_ready();
    void start();
    void pause();
    void resume();
    // Leaves a session that is ready for editing, or one to be recovered.
    void stop(const std::string& reason, Deadline until = NEVER);
    void cancel();
    SessionMarker mark(const MarkerArgs& wanted);

    void tick();
    // It waits for its start, and nothing is lost without it.
    bool is_prepared() const;
    bool is_recording() const;
    // Nothing is left to be done for it.
    bool is_over() const;

private:
    void require(bool is_possible, std::string_view action) const;
    void start_preview();
    void start_run();
    RecordingRun::End end_run(std::chrono::milliseconds patience);
    RecordingRun::End end_run(const std::unique_ptr<RecordingRun>& ended, std::chrono::milliseconds patience);
    // The clock stands still until there is picture and sound.
    void note_begin(const RecordingRun& running);
    void wait_for_begin();
    // Says until when.
    std::int64_t wait_for_encoder(Deadline until);
    void watch_preview();
    void watch_recording();
    void watch_clocks();
    bool watch_tracks();
    TrackHealth health_of(const Track& track) const;
    void watch_pictures();
    void watch_disk();
    void go_on_after_crash();
    void show_previews();
    void finish_by_itself(IncidentKind kind, std::string message, std::string outcome,
                          const std::string& reason);
    bool take_up_what_is_missing();
    bool check_segments();
    void tell_bad_end(const RecordingRun::End& end);
    void tell_missing_end(std::int64_t asked_at);
    void tell_missing_sound(const std::map<std::string, double>& missing_s);
    std::int64_t missing_frames(const RecordingRun& running) const;
    void tell_audit(const std::string& reason);

    AppContext& context;
    const std::vector<TrackPlan> tracks;
    const std::int64_t reserved_bytes;
    const bool has_old_vsync;
    const std::optional<std::string> main_preview;
    SessionRecord record;

    std::unique_ptr<RecordingRun> run;
    std::optional<CaptureProcess> preview;
    std::optional<CaptureFailure> failure;
    std::uint32_t last_run = 0;
    bool is_starting = false;
    std::uint32_t resumed_by_itself = 0;
    std::optional<std::int64_t> paused_from;

    GrowingFile level_lines{{}};
    SoundLevel level;
    DiskWatch disk;
    std::int64_t earlier_frames = 0;
    std::int64_t earlier_dropped = 0;
    Deadline meters_due = Deadline::min();
    Deadline disk_due = Deadline::min();
    Deadline overload_due = Deadline::min();
    // What the run had recorded when its pictures were last counted.
    CaptureProgress counted;
    bool has_few_pictures = false;
    Clocks last_look = Clocks::now();
    std::map<TrackKind, std::filesystem::file_time_type> thumbnails;
};

// "cámara", as in "la pista de cámara".
std::string_view spanish_name(TrackKind kind);

// "ReadyToEdit" for READY_TO_EDIT, as details name such codes.
std::string code_name(std::string_view code);

// The live picture of a track.
std::string preview_id(const std::string& session_id, TrackKind kind);
std::vector<PreviewStream> preview_streams(const RecordingSession& session);

}
