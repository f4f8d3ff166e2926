#pragma once

#include "capture/live_session.h"
#include "core/worker.h"

#include <future>

namespace vellamor::capture
{

struct StatusArgs {
    std::optional<std::string> session_id;
};
RECORD(StatusArgs, session_id)

// active says that the session is prepared or being recorded at this moment.
struct CaptureStatus {
    std::optional<RecordingSession> session;
    bool active = false;
    std::optional<CaptureMeters> meters;
    std::vector<PreviewStream> preview_streams;
};
RECORD(CaptureStatus, session, active, meters, preview_streams)

// Has at most one session at a time. A thread of its own does everything with it, one thing after the other;
// whoever calls waits for his turn.
class Recorder
{
public:
    Recorder(AppContext& context, std::shared_ptr<const Adapters> adapters,
             std::function<Clocks()> clocks = &Clocks::now);
    // A running recording that nobody has finished is cut off.
    ~Recorder();

    // What stands in the way is part of the report. One that is prepared already gives way, one that records
    // doesn't.
    PreflightReport prepare(const RecordingConfig& config);

    RecordingSession start(const std::string& session_id);
    RecordingSession pause(const std::string& session_id);
    RecordingSession resume(const std::string& session_id);
    RecordingSession stop(const std::string& session_id);
    void cancel(const std::string& session_id);
    SessionMarker mark(const MarkerArgs& marker);
    CaptureStatus status(const std::optional<std::string>& session_id);
    bool is_live(const std::string& session_id);

    // Completes what is being recorded, for the end of the program. Nothing is prepared any more.
    void close(Deadline until);

private:
    // On the recorder's thread. Nothing else touches the session.
    template <class Function>
    auto run(Function function)
    {
        return run_on(recording, std::move(function));
    }

    template <class Function>
    static auto run_on(Worker& worker, Function function)
    {
        const auto task =
            std::make_shared<std::packaged_task<std::invoke_result_t<Function>()>>(std::move(function));
        auto result = task->get_future();
        worker.post([task] { (*task)(); });
        return result.get();
    }

    PreflightReport prepare_now(RecordingConfig config);
    void make_room();
    void install(LiveSession::Plan plan);
    void check_devices(PreflightReport& report, const RecordingConfig& config);
    bool is_silent();
    LiveSession& prepared_session();
    LiveSession& live_session(const std::string& session_id);
    void tick();
    void drop_if_over();

    AppContext& context;
    const std::shared_ptr<const Adapters> adapters;
    const std::function<Clocks()> clocks;
    std::stop_source closing;
    // Not offered to anybody before it is ready.
    std::unique_ptr<LiveSession> live;
    bool is_ticking = false;
    Worker recording;
    // One preparation after the other: each opens the devices.
    Worker preparing;
};

}
