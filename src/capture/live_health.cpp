/*
 * Does the regular work of a session: by its state, tick() watches the preview, watches the
 * recording, or tries again to save a session that has ended. While recording, a leap of the
 * clocks is handled first, then the tracks, the beginning of the data and the disk. Trouble leads
 * either to a new run after an interruption, or to finish_by_itself(), which ends the run, notes
 * the incident and stops the session. Meters and disk have due times of their own, so not each
 * tick does all the work.
 */
#include "capture/live_session.h"

#include "core/error.h"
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
constexpr auto PATIENCE_WITH_A_BROKEN_RUN = 3s;

}

CaptureMeters LiveSession::meters() const
{
    const RecordingSession& session = record.session;
    const SoundLevel level = main_sound ? main_sound->sound_level() : SoundLevel();
    // During a pause, the elapsed time is measured up to its beginning and so stands still. That
    // also holds after resume(), until the first data closes the pause.
    CaptureMeters meters = {
        .session_id = session.id,
        .starting = is_starting,
        .elapsed_ns = sessions::recorded_ns(session.pauses, record.paused_from.value_or(record.now_ns())),
        .audio_peak_db = level.peak_db,
        .audio_rms_db = level.rms_db,
        .audio_clipping = std::chrono::steady_clock::now() < level.clipping_until,
        .video_fps = main_picture ? main_picture->fps() : std::nullopt,
        .disk_free_bytes = disk.free_bytes,
        .disk_seconds_left = disk.seconds_left(reserved_bytes),
        .bytes_written = record.bytes_written};
    for (const auto& track : tracks)
        meters.frames_dropped += track->missing_frames();
    // A lost preview shows as LOST in the meters, while the health stored in the track stays as it
    // is.
    const auto is_gone = [&](const Track& track) {
        return std::ranges::any_of(tracks, [&](const auto& recorder) {
            return recorder->plan().track_id == track.id && recorder->has_lost_preview();
        });
    };
    for (const Track& track : session.tracks)
        meters.track_health.push_back({track.id, track.kind,
                                       is_gone(track) ? TrackHealth::LOST : track.health,
                                       static_cast<std::uint32_t>(track.segments.size())});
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
    // An ended session isn't over until it is saved. The new attempts share disk_due with the
    // measuring of the disk, which doesn't run in these states.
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
    // A preview that waits for the old time would show one picture for hours.
    if (record.clocks.take_leap())
        start_preview();
    // The first failure is kept until start_preview() clears it, but the other tracks are still
    // watched.
    for (const auto& track : tracks)
        if (const auto found = track->watch_preview(); found && !failure)
            failure = found;
    if (is_due(disk_due, BETWEEN_DISK_MEASUREMENTS))
        disk.measure(record.session.root_dir);
    tell_meters();
}

void LiveSession::watch_recording()
{
    // Comes first, since begin_anew() can replace the run or end the session. If no new run could
    // be started, is_running is false and there is nothing left to watch.
    if (const auto leap = record.clocks.take_leap())
        begin_anew(*leap);
    if (!is_running)
        return;
    for (const auto& track : tracks)
        track->watch(is_starting);
    note_processes();
    note_begin(first_data());
    tell_meters();
    record.save_if_due();
    // Finishing has to return at once: the state is no longer RECORDING, and stop() would throw if
    // a later check called it again.
    if (std::ranges::any_of(tracks, [](const auto& track) { return track->has_full_disk(); }))
        return finish_by_itself(
            IncidentKind::DISK_FULL, "El disco de destino se ha llenado.",
            "La grabación se ha detenido. Lo grabado está a salvo; libera espacio antes de volver a grabar.",
            "Disco lleno.");
    // One track that still records is enough to go on.
    if (std::ranges::all_of(tracks, [](const auto& track) { return track->is_lost(); }))
        return finish_by_itself(
            IncidentKind::PROCESS_CRASHED, "Ninguna pista recibe datos desde hace más de 15 segundos.",
            "La grabación se ha detenido y la sesión se cierra con todo lo grabado hasta ese momento.",
            "Todas las pistas se han detenido.");
    watch_disk();
}

// From then on, the times of what is being recorded would be wrong.
void LiveSession::begin_anew(const ClockWatch::Leap& leap)
{
    constexpr auto PATIENCE = 2s;
    const std::int64_t from = record.ns_at(leap.at);
    for (const auto& track : tracks)
        track->cut_at(from);
    // One that waits for the old time never ends by itself.
    close_run(PATIENCE);
    // Read after close_run(), which may just have noted the beginning. If there still was no data,
    // a pause left open by an earlier interruption keeps its start, and one pause covers both.
    if (!is_starting) {
        record.paused_from = std::max(from, sessions::media_end_ns(record.session));
        record.write_journal(RecordingPaused{*record.paused_from});
        record.add_marker(MarkerKind::PAUSE, *record.paused_from, "Interrupción");
        tell_missing(from, "la interrupción");
    }
    // A laptop that falls asleep again at once, or sets its clock when it wakes, is told of once.
    const bool has_slept = leap.slept > leap.slept.zero();
    // An interruption stays open until data comes again. A sleep of 600 s and, before any data,
    // another of 30 s give one incident with 630 s. A sleep that follows a mere change of the
    // clock gets an incident of its own.
    if (interruption && (!has_slept || interruption->slept > leap.slept.zero()))
        interruption->slept += leap.slept;
    else
        interruption = {
            .incident = record.add_incident(
                has_slept ? IncidentKind::SYSTEM_SUSPEND : IncidentKind::OTHER, {},
                has_slept ? "El equipo ha estado en reposo." : "Se ha cambiado la hora del equipo.",
                "La grabación vuelve a empezar.", from),
            .from_ns = from,
            .slept = leap.slept};
    try {
        start_run();
    } catch (const std::exception& failure) {
        // A failed start_run() leaves is_running false, so no run is ended twice here, and stop()
        // closes the pause that is still open.
        finish_by_itself(IncidentKind::DEVICE_DISCONNECTED, to_app_error(failure).text(),
                         "La grabación se ha detenido. Lo grabado se conserva.",
                         "No se ha podido seguir grabando.");
    }
}

void LiveSession::watch_disk()
{
    if (!is_due(disk_due, BETWEEN_DISK_MEASUREMENTS))
        return;
    disk.measure(record.session.root_dir);
    disk.add_sample(record.bytes_written, std::chrono::steady_clock::now());
    // A negative number of free bytes isn't taken for a full disk. The shift turns bytes into
    // units of 1024 x 1024: 536,870,912 gives 512.
    if (disk.free_bytes >= 0 && disk.free_bytes < reserved_bytes)
        finish_by_itself(
            IncidentKind::DISK_LOW,
            fmt::format("Quedan menos de {} MB libres en el disco de destino.", reserved_bytes >> 20),
            "La grabación se ha detenido de forma segura antes de llenar el disco; todo lo grabado se "
            "conserva.",
            "Espacio en disco insuficiente.");
}

// The run is ended here with a short patience, where stop() could grant up to 10 s; stop() then
// finds it closed. The incident goes in before stop(), which saves the session with it. The state
// must be RECORDING or PAUSED, or stop() throws.
void LiveSession::finish_by_itself(IncidentKind kind, std::string message, std::string outcome,
                                   const std::string& reason)
{
    end_run(PATIENCE_WITH_A_BROKEN_RUN);
    record.add_incident(kind, {}, std::move(message), std::move(outcome));
    stop(reason);
}

}
