#include "capture/live_session.h"

#include "core/error.h"
#include "core/files.h"
#include "domain/records/events.h"
#include "domain/sessions/session_folder.h"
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
constexpr auto BEFORE_RESUMING = 300ms;
constexpr auto PATIENCE_WITH_A_BROKEN_RUN = 3s;
constexpr std::uint32_t MOST_RESUMES = 3;
constexpr auto LONGEST_DELAY = 2s;
constexpr auto BETWEEN_WARNINGS = 60s;
constexpr std::int64_t PICTURES_COUNTED_NS = 10'000'000'000;
// Of those that are wanted. Who was told of too few hears nothing more until nearly all are there again.
constexpr double TOO_FEW_PICTURES = 2.0 / 3;
constexpr double ENOUGH_PICTURES = 0.95;

bool is_due(Deadline& moment, std::chrono::nanoseconds interval)
{
    const Deadline now = std::chrono::steady_clock::now();
    if (now < moment)
        return false;
    moment = now + interval;
    return true;
}

}

std::string_view spanish_name(TrackKind kind)
{
    switch (kind) {
    case TrackKind::CAMERA:
        return "cámara";
    case TrackKind::SCREEN:
        return "pantalla";
    case TrackKind::MICROPHONE:
        return "micrófono";
    case TrackKind::SYSTEM_AUDIO:
        return "audio del sistema";
    case TrackKind::CLICKS:
        return "clics";
    }
    return "";
}

CaptureMeters LiveSession::meters() const
{
    const RecordingSession& session = record.session;
    const bool has_sound = std::ranges::any_of(tracks, is_sound, &TrackPlan::kind);
    CaptureMeters meters = {.session_id = session.id,
                            .starting = is_starting,
                            .elapsed_ns =
                                sessions::recorded_ns(session.pauses, paused_from.value_or(record.now_ns())),
                            .audio_peak_db = has_sound ? level.peak_db : std::nullopt,
                            .audio_rms_db = has_sound ? level.rms_db : std::nullopt,
                            .audio_clipping = std::chrono::steady_clock::now() < level.clipping_until,
                            .frames_dropped = earlier_dropped,
                            .disk_free_bytes = disk.free_bytes,
                            .disk_seconds_left = disk.seconds_left(reserved_bytes),
                            .bytes_written = record.bytes_written};
    if (run) {
        meters.video_fps = run->progress().fps;
        meters.frames_dropped += missing_frames(*run);
    }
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

void LiveSession::show_previews()
{
    level.read(level_lines.read_new_lines(), std::chrono::steady_clock::now());
    for (const TrackPlan& track : tracks) {
        if (!is_picture(track.kind) || preview_id(record.session.id, track.kind) == main_preview)
            continue;
        const auto file = record.session.root_dir / std::filesystem::path(thumbnail_file(track.kind));
        std::error_code failure;
        const auto written = std::filesystem::last_write_time(file, failure);
        if (failure || std::exchange(thumbnails[track.kind], written) == written)
            continue;
        try {
            if (std::string picture = read_file(file); !picture.empty())
                context.previews.put(preview_id(record.session.id, track.kind), std::move(picture));
        } catch (const std::system_error&) {
            // The next one comes soon.
        }
    }
    if (is_due(meters_due, BETWEEN_METERS))
        publish(context.events, meters());
}

void LiveSession::watch_preview()
{
    if (!preview)
        return;
    const bool has_ended = preview->has_ended();
    if (const auto found = classify_failure(preview->take_lines()); found && !failure)
        failure = found;
    if (has_ended) {
        preview.reset();
        if (!failure)
            failure = {IncidentKind::OTHER, "El proceso de vista previa se ha detenido de forma inesperada.",
                       "Vuelve a comprobar los dispositivos."};
    }
    if (is_due(disk_due, BETWEEN_DISK_MEASUREMENTS))
        disk.measure(record.session.root_dir);
    show_previews();
}

void LiveSession::watch_recording()
{
    watch_clocks();
    const bool has_ended = run->has_ended();
    const auto lines = run->read_lines();
    if (has_ended)
        return go_on_after_crash();
    run->look();
    note_begin(*run);
    watch_pictures();
    const bool has_data = watch_tracks();
    show_previews();
    record.save_if_due();
    if (const auto found = classify_failure(lines); found && found->kind == IncidentKind::DISK_FULL)
        return finish_by_itself(found->kind, found->message,
                                "La grabación se ha detenido. Los segmentos ya sellados están íntegros; "
                                "libera espacio antes de volver a grabar.",
                                "Disco lleno.");
    if (!has_data)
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

std::int64_t LiveSession::missing_frames(const RecordingRun& running) const
{
    const TrackPlan* main = main_picture(tracks);
    return main ? running.progress().missing_frames(main->fps) : 0;
}

void LiveSession::watch_pictures()
{
    const TrackPlan* main = main_picture(tracks);
    if (!main)
        return;
    Track& track = record.track(main->track_id);
    const CaptureProgress& progress = run->progress();
    track.frames_captured = earlier_frames + progress.frames;
    track.frames_dropped = earlier_dropped + missing_frames(*run);
    const std::int64_t length = progress.length_ns - counted.length_ns;
    if (length < PICTURES_COUNTED_NS)
        return;
    const double fps =
        static_cast<double>(progress.frames - counted.frames) / static_cast<double>(length) * 1e9;
    counted = progress;
    const double fewest = has_few_pictures ? ENOUGH_PICTURES : TOO_FEW_PICTURES;
    const bool had_few = std::exchange(has_few_pictures, fps < main->fps * fewest);
    if (has_few_pictures && !had_few)
        record.add_incident(
            IncidentKind::DROPPED_FRAMES, track.id,
            fmt::format("La pista de {} solo recibe {} por segundo, en lugar de {:.0f}.",
                        spanish_name(track.kind),
                        fps < 1.5 ? "una imagen" : fmt::format("{:.0f} imágenes", fps), main->fps),
            "Se sigue grabando, pero la imagen irá a saltos. Cierra otros programas; si es la cámara, puede "
            "que "
            "le falte luz.");
}

TrackHealth LiveSession::health_of(const Track& track) const
{
    const auto segment_length = std::chrono::milliseconds(record.session.segment_ms);
    const auto silence = std::chrono::steady_clock::now() - run->last_data(track.id);
    if (silence > std::max<std::chrono::nanoseconds>(8 * segment_length, 16s))
        return TrackHealth::LOST;
    if (silence > std::max<std::chrono::nanoseconds>(4 * segment_length, 8s))
        return TrackHealth::STALLED;
    const auto delay = std::chrono::nanoseconds(record.now_ns() - run->held_until(track.id)) - segment_length;
    // One that receives nothing at the moment isn't slow.
    const bool is_slow = !is_starting && delay > LONGEST_DELAY &&
                         (silence < BETWEEN_METERS || track.health == TrackHealth::DEGRADED);
    return is_slow ? TrackHealth::DEGRADED : TrackHealth::OK;
}

// False when no track receives anything any more.
bool LiveSession::watch_tracks()
{
    bool has_data = false;
    for (const TrackPlan& plan : tracks) {
        Track& track = record.track(plan.track_id);
        const TrackHealth health = health_of(track);
        has_data = has_data || health != TrackHealth::LOST;
        if (std::exchange(track.health, health) == health)
            continue;
        record.change();
        if (health == TrackHealth::LOST)
            record.add_incident(
                IncidentKind::DEVICE_DISCONNECTED, track.id,
                fmt::format("La pista de {}: ha dejado de recibir datos (¿dispositivo desconectado?).",
                            spanish_name(track.kind)),
                "Las demás pistas siguen grabando. Lo ya grabado de esta pista se conserva.");
        else if (health == TrackHealth::DEGRADED && is_due(overload_due, BETWEEN_WARNINGS))
            record.add_incident(IncidentKind::ENCODER_OVERLOAD, track.id,
                                "El equipo no da abasto: la grabación se está retrasando.",
                                "Se sigue grabando. Cierra otros programas ahora: si el retraso sigue, puede "
                                "faltar el final.");
    }
    return has_data;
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
            fmt::format("Quedan menos de {} MiB libres en el disco de destino.", reserved_bytes >> 20),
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

void LiveSession::go_on_after_crash()
{
    const auto broken = std::exchange(run, nullptr);
    const auto& lines = broken->last_lines();
    const CaptureFailure found =
        classify_failure({lines.begin(), lines.end()})
            .value_or(CaptureFailure{IncidentKind::PROCESS_CRASHED,
                                     "El proceso de captura se ha detenido de forma inesperada.",
                                     {}});
    std::optional<std::string> problem;
    if (found.kind == IncidentKind::DISK_FULL) {
        problem = "La grabación se ha detenido. Los segmentos ya escritos están íntegros y la sesión queda "
                  "lista para montar.";
    } else if (resumed_by_itself == MOST_RESUMES) {
        problem = "No se ha podido reanudar tras varios intentos. La sesión se cierra con todo lo grabado "
                  "hasta ahora.";
    } else {
        // What the broken run has left can wait, the speaker can't.
        ++resumed_by_itself;
        std::this_thread::sleep_for(BEFORE_RESUMING);
        try {
            start_run();
        } catch (const std::exception& failure) {
            problem =
                fmt::format("No se ha podido reanudar la captura ({}). La sesión se cierra con lo grabado.",
                            to_app_error(failure).message);
        }
    }
    const std::uint32_t rescued = end_run(broken, PATIENCE_WITH_A_BROKEN_RUN).rescued;
    if (problem)
        return finish_by_itself(
            found.kind, found.message,
            fmt::format("{} Segmentos rescatados del tramo en curso: {}.", *problem, rescued),
            "Captura detenida por un error.");
    record.add_incident(found.kind, {}, found.message,
                        fmt::format("La captura se ha reanudado automáticamente (intento {} de {}). Puede "
                                    "faltar hasta un segundo de grabación; segmentos rescatados del tramo "
                                    "interrumpido: {}.",
                                    resumed_by_itself, MOST_RESUMES, rescued));
    record.save_to_folder();
}

}
