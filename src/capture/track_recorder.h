#pragma once

#include "capture/track_gaps.h"
#include "capture/track_run.h"

namespace vellamor::capture
{

// Whether the moment has come. The next one is set an interval later.
bool is_due(Deadline& moment, std::chrono::nanoseconds interval);

// Records one track for as long as the session lasts. When its process ends by itself or its device falls
// silent, the other tracks go on, and this one tries again until there is something.
class TrackRecorder
{
public:
    TrackRecorder(AppContext& context, SessionRecord& record, TrackPlan plan, bool has_old_vsync);

    const TrackPlan& plan() const { return track_plan; }

    // Pictures or levels alone, until there is a recording.
    void show();

    void hide() { preview.reset(); }

    // For the recording, as most devices can be opened only once. A sound system goes on at once for somebody
    // who is already listening, and needs two seconds for the first.
    void make_way()
    {
        if (!track_plan.learns_delay)
            hide();
    }

    // Why there are none any more.
    std::optional<CaptureFailure> watch_preview();

    // They have ended by themselves, as when a device is pulled out after it was checked.
    bool has_lost_preview() const { return is_preview_lost; }

    void start(std::uint32_t run_number);
    // Called a few times a second while the session is being recorded. Nobody misses anything in a track as
    // long as the session is starting.
    void watch(bool is_starting);

    // A microphone that nobody has plugged in is none that the others wait for.
    bool has_device() const { return !track_plan.input.empty(); }

    // None between the end of a process and the next.
    std::optional<pid_t> process_id() const;

    // When the first picture or sound of this run came, if it has.
    std::optional<Deadline> first_data() { return run ? run->first_data() : std::nullopt; }

    // Whether it has had nothing for so long that nothing is expected any more.
    bool is_lost() const;

    bool has_full_disk() const { return is_disk_full; }

    // Whether it is still writing what came before that time of the session.
    bool is_behind(std::int64_t time_ns);

    // After a leap of the clocks: what this run gives later doesn't count.
    void cut_at(std::int64_t time_ns)
    {
        if (run)
            run->cut_at(time_ns);
    }

    // All tracks are asked before any is waited for.
    void ask_to_end();
    TrackRun::End finish(std::chrono::milliseconds patience);
    // Tells what the track lacks of a stretch that has been recorded, and why. It was ended by "la pausa".
    void tell_missing(const TimeRange& stretch, std::string_view its_end);

    std::uint64_t pictures() const;

    const SoundLevel& sound_level() const { return level; }

    std::optional<double> fps() const { return run ? run->progress().fps : std::nullopt; }

    std::int64_t missing_frames() const;

private:
    std::chrono::nanoseconds silence() const { return std::chrono::steady_clock::now() - last_data; }

    void launch(std::uint32_t run_number);
    void replace_broken_run();
    void close(TrackRun& ended);
    bool follow_source();
    void reopen();
    void try_again();
    void note_silence(bool is_starting);
    // Why the device gives nothing any more, if it never will again.
    std::optional<CaptureFailure> end_of_source() const;
    void interrupt(IncidentKind kind, std::string message);
    void watch_pictures();
    void note_size();
    void note_substitute();
    void note_device(const std::string& label, std::int64_t moment);
    TrackHealth judge(bool is_starting) const;
    std::string silent_text() const;

    AppContext& context;
    SessionRecord& record;
    TrackPlan track_plan;
    const std::vector<std::string> first_input;
    const bool has_old_vsync;

    std::optional<CaptureProcess> preview;
    bool is_preview_lost = false;
    std::unique_ptr<TrackRun> run;
    std::uint32_t run_number = 0;
    Deadline retry_at = NEVER;
    Deadline tried_at{};
    Deadline last_data = Deadline::min();
    bool is_disk_full = false;
    TrackGaps gaps;
    std::optional<std::string> substitute;
    // What it was recorded with last.
    std::string device;
    // The user doesn't know yet.
    bool is_resized = false;

    GrowingFile level_lines{{}};
    SoundLevel level;
    std::int64_t earlier_frames = 0;
    std::int64_t earlier_missing = 0;
    // What the run had recorded when its pictures were last counted.
    CaptureProgress counted;
    bool has_few_pictures = false;
    Deadline overload_due = Deadline::min();
};

}
