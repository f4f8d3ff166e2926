#include "capture/recorder.h"

#include "core/error.h"
#include "core/store/store.h"

#include <spdlog/spdlog.h>

namespace vellamor::capture
{

namespace
{

constexpr std::chrono::milliseconds BETWEEN_TICKS{200};

}

Recorder::Recorder(AppContext& context, std::shared_ptr<const Adapters> adapters,
                   std::function<Clocks()> clocks)
    : context(context), adapters(std::move(adapters)), clocks(std::move(clocks))
{
}

Recorder::~Recorder()
{
    closing.request_stop();
    run([this] { live.reset(); });
}

LiveSession& Recorder::prepared_session()
{
    // The program is closing.
    if (!live)
        throw AppError::cancelled();
    return *live;
}

LiveSession& Recorder::live_session(const std::string& session_id)
{
    if (!live || live->session().id != session_id || live->session().state == SessionState::PREFLIGHT)
        throw AppError::conflict("Esa sesión no está activa en este momento.")
            .with_recovery("Prepara de nuevo la grabación o recupera la sesión desde Inicio.");
    return *live;
}

void Recorder::install(LiveSession::Plan plan)
{
    if (closing.stop_requested())
        throw AppError::cancelled();
    plan.clocks = clocks;
    live = std::make_unique<LiveSession>(context, std::move(plan));
    if (!std::exchange(is_ticking, true))
        tick();
}

void Recorder::tick()
{
    is_ticking = live && !closing.stop_requested();
    if (!is_ticking)
        return;
    try {
        live->tick();
    } catch (const std::exception& failure) {
        spdlog::error("la grabación no se ha podido vigilar: {}", to_app_error(failure).text());
    }
    drop_if_over();
    recording.post_at(std::chrono::steady_clock::now() + BETWEEN_TICKS, [this] { tick(); });
}

void Recorder::drop_if_over()
{
    if (live && live->is_over())
        live.reset();
}

RecordingSession Recorder::start(const std::string& session_id)
{
    return run([&] {
        LiveSession& session = live_session(session_id);
        session.start();
        return session.session();
    });
}

RecordingSession Recorder::pause(const std::string& session_id)
{
    return run([&] {
        LiveSession& session = live_session(session_id);
        session.pause();
        return session.session();
    });
}

RecordingSession Recorder::resume(const std::string& session_id)
{
    return run([&] {
        LiveSession& session = live_session(session_id);
        session.resume();
        return session.session();
    });
}

RecordingSession Recorder::stop(const std::string& session_id)
{
    return run([&] {
        LiveSession& session = live_session(session_id);
        session.stop("Detenida por el usuario.");
        RecordingSession result = session.session();
        drop_if_over();
        return result;
    });
}

void Recorder::cancel(const std::string& session_id)
{
    run([&] {
        live_session(session_id).cancel();
        live.reset();
    });
}

SessionMarker Recorder::mark(const MarkerArgs& marker)
{
    return run([&] { return live_session(marker.session_id).mark(marker); });
}

CaptureStatus Recorder::status(const std::optional<std::string>& session_id)
{
    CaptureStatus status = run([&] {
        CaptureStatus status;
        if (live && live->session().state != SessionState::PREFLIGHT &&
            (!session_id || live->session().id == *session_id))
            status = {.session = live->session(),
                      .active = live->is_prepared() || live->is_recording(),
                      .meters = live->meters(),
                      .preview_streams = preview_streams(live->session())};
        return status;
    });
    if (!status.session && session_id)
        status.session = store::find<RecordingSession>(context.database, *session_id);
    return status;
}

bool Recorder::is_live(const std::string& session_id)
{
    return run([&] { return live && live->session().id == session_id; });
}

void Recorder::close(Deadline until)
{
    closing.request_stop();
    run([&] {
        if (live && live->is_recording())
            live->stop("La aplicación se está cerrando.", until);
        else if (live && live->is_prepared())
            live->cancel();
        live.reset();
    });
}

}
