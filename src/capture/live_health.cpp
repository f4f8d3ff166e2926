#include "capture/live_session.h"

#include "domain/records/events.h"
#include "domain/sessions/timeline.h"

#include <fmt/format.h>

#include <algorithm>

// How a session looks after itself between the user's wishes.
namespace vellamor::capture
{

namespace
{

using namespace std::chrono_literals;

constexpr auto BETWEEN_METERS = 400ms;
constexpr auto BETWEEN_DISK_MEASUREMENTS = 1s;
constexpr auto LONGEST_CLOCK_JUMP = 5s;
constexpr auto PATIENCE_WITH_A_BROKEN_RUN = 3s;

}

CaptureMeters LiveSession::meters() const
{
    const RecordingSession& session = record.session;
    const SoundLevel level = main_sound ? main_sound->sound_level() : SoundLevel();
    CaptureMeters meters = {.session_id = session.id,
                            .starting = is_starting,
                            .elapsed_ns =
                                sessions::recorded_ns(session.pauses, paused_from.value_or(record.now_ns())),
                            .audio_peak_db = level.peak_db,
                            .audio_rms_db = level.rms_db,
                            .audio_clipping = std::chrono::steady_clock::now() < level.clipping_until,
                            .video_fps = main_picture ? main_picture->fps() : std::nullopt,
                            .disk_free_bytes = disk.free_bytes,
                            .disk_seconds_left = disk.seconds_left(reserved_bytes),
                            .bytes_written = record.bytes_written};
    for (const auto& track : tracks)
        meters.frames_dropped += track->missing_frames();
    for (const Track& track : session.tracks)
        meters.track_health.push_back(
            {track.id, track.kind, track.health, static_cast<std::uint32_t>(track.segments.size())});
    return meters;
}

void LiveSession::tick()
{
    switch (record.session.state) {
    case SessionState::PREFLIGHT:
    case SessionState::READY:
    case SessionState::PAUSED:
        watch_preview();
        break;
    case SessionState::RECORDING:
        watch_recording();
        break;
    case SessionState::READY_TO_EDIT:
    case SessionState::RECOVERABLE:
    case SessionState::FAILED:
        // The disk was full, or the database busy.
        if (!record.is_saved() && is_due(disk_due, BETWEEN_DISK_MEASUREMENTS))
            record.save_everywhere();
        break;
    default:
        break;
    }
}

void LiveSession::tell_meters()
{
    if (is_due(meters_due, BETWEEN_METERS))
        publish(context.events, meters());
}

void LiveSession::watch_preview()
{
    for (const auto& track : tracks)
        if (const auto found = track->watch_preview(); found && !failure)
            failure = found;
    if (is_due(disk_due, BETWEEN_DISK_MEASUREMENTS))
        disk.measure(record.session.root_dir);
    tell_meters();
}

void LiveSession::watch_recording()
{
    watch_clocks();
    for (const auto& track : tracks)
        track->watch(is_starting);
    note_processes();
    note_begin(first_data());
    tell_meters();
    record.save_if_due();
    if (std::ranges::any_of(tracks, [](const auto& track) { return track->has_full_disk(); }))
        return finish_by_itself(
            IncidentKind::DISK_FULL, "El disco de destino se ha llenado.",
            "La grabación se ha detenido. Lo grabado está a salvo; libera espacio antes de volver a grabar.",
            "Disco lleno.");
    if (std::ranges::all_of(tracks, [](const auto& track) { return track->is_lost(); }))
        return finish_by_itself(
            IncidentKind::PROCESS_CRASHED, "Ninguna pista recibe datos desde hace más de 15 segundos.",
            "La grabación se ha detenido y la sesión se cierra con todo lo grabado hasta ese momento.",
            "Todas las pistas se han detenido.");
    watch_disk();
}

// While the computer sleeps, the time of day goes on and the other clock stands still.
void LiveSession::watch_clocks()
{
    const Clocks now = Clocks::now();
    const std::chrono::nanoseconds jump =
        (now.time_of_day - last_look.time_of_day) - (now.since_boot - last_look.since_boot);
    last_look = now;
    if (jump > LONGEST_CLOCK_JUMP)
        record.add_incident(
            IncidentKind::SYSTEM_SUSPEND, {},
            fmt::format("El equipo ha estado en reposo unos {} s (o se ajustó el reloj del sistema).",
                        std::chrono::floor<std::chrono::seconds>(jump).count()),
            "La grabación continúa si los dispositivos responden; en ese punto hay un salto. Revisa el corte "
            "en Montaje.");
}

void LiveSession::watch_disk()
{
    if (!is_due(disk_due, BETWEEN_DISK_MEASUREMENTS))
        return;
    disk.measure(record.session.root_dir);
    disk.add_sample(record.bytes_written, std::chrono::steady_clock::now());
    if (disk.free_bytes >= 0 && disk.free_bytes < reserved_bytes)
        finish_by_itself(
            IncidentKind::DISK_LOW,
            fmt::format("Quedan menos de {} MB libres en el disco de destino.", reserved_bytes >> 20),
            "La grabación se ha detenido de forma segura antes de llenar el disco; todo lo grabado se "
            "conserva.",
            "Espacio en disco insuficiente.");
}

void LiveSession::finish_by_itself(IncidentKind kind, std::string message, std::string outcome,
                                   const std::string& reason)
{
    end_run(PATIENCE_WITH_A_BROKEN_RUN);
    record.add_incident(kind, {}, std::move(message), std::move(outcome));
    stop(reason);
}

}
