#pragma once

#include "capture/preparation.h"
#include "capture/track_recorder.h"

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
        std::function<Clocks()> clocks = &Clocks::now;
    };

    // Shows pictures and levels from now on.
    LiveSession(AppContext& context, Plan plan);
    ~LiveSession();

    const RecordingSession& session() const { return record.session; }

    CaptureMeters meters() const;
    // Whether all devices that give such a thing do.
    bool has_pictures() const;
    bool has_sound() const;
    // Whether the microphone gives a signal in which nothing is heard at all, as a muted one does.
    bool has_silent_microphone() const;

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
    void end_run(std::chrono::milliseconds patience);
    TrackRun::End close_run(std::chrono::milliseconds patience);

    void begin_anew(const ClockWatch::Leap& leap);
    // Tells how much was lost by it, once that is known.
    void tell_interruption(std::int64_t until, std::string_view afterwards);
    // When the first picture or sound of this run came. Which device gave it is known once all have told, or
    // after a moment; then the others join later.
    std::optional<Deadline> first_data();
    // The clock stands still until there is picture and sound.
    void note_begin(const std::optional<Deadline>& first);
    void wait_for_begin();
    // Says until when.
    std::int64_t wait_for_encoder(Deadline until);
    void note_processes();
    void watch_preview();
    void watch_recording();
    void watch_disk();
    void tell_meters();
    void finish_by_itself(IncidentKind kind, std::string message, std::string outcome,
                          const std::string& reason);
    bool take_up_what_is_missing();
    bool check_segments();
    void tell_missing(std::int64_t asked_at, std::string_view end);
    void tell_missing_sound(const std::map<std::string, double>& missing_s);
    void tell_audit(const std::string& reason);

    AppContext& context;
    const std::int64_t reserved_bytes;
    SessionRecord record;
    std::vector<std::unique_ptr<TrackRecorder>> tracks;
    // The one that is shown large, and the one whose level is shown.
    const TrackRecorder* main_picture = nullptr;
    const TrackRecorder* main_sound = nullptr;

    std::optional<CaptureFailure> failure;
    bool is_running = false;
    bool is_starting = false;
    // When the run that is going on gave its first picture or sound.
    std::int64_t begun_at = 0;
    std::string processes;

    DiskWatch disk;
    Deadline meters_due = Deadline::min();
    Deadline disk_due = Deadline::min();

    // After a leap of the clocks, until there is something again.
    struct Interruption {
        std::size_t incident = 0;
        std::int64_t from_ns = 0;
        std::chrono::nanoseconds slept{};
    };

    std::optional<Interruption> interruption;
};

// "ReadyToEdit" for READY_TO_EDIT, as details name such codes.
std::string code_name(std::string_view code);

std::vector<PreviewStream> preview_streams(const RecordingSession& session);

}
