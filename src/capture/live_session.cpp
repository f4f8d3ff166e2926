#include "capture/live_session.h"

#include "core/audit.h"
#include "core/error.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/undisturbed_work.h"
#include "domain/projects.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>

namespace vellamor::capture
{

namespace
{

constexpr std::chrono::seconds PATIENCE{10};
// What is left to do once the process has ended.
constexpr std::chrono::seconds TIME_TO_CLOSE{4};
constexpr std::chrono::seconds LONGEST_MEASURING{10};
constexpr std::size_t LONGEST_LABEL = 200;
constexpr std::chrono::milliseconds BETWEEN_LOOKS{50};
constexpr std::chrono::seconds LONGEST_START{10};
// What a computer that keeps up has not written yet, and how long one that doesn't gets for it.
constexpr std::int64_t USUAL_DELAY_NS = 500'000'000;
constexpr std::chrono::seconds PATIENCE_WITH_ENCODER{10};
constexpr std::int64_t LONGEST_MISSING_END_NS = 1'000'000'000;
constexpr double LONGEST_MISSING_SOUND_S = 0.5;

std::optional<std::string> main_preview_of(const LiveSession::Plan& plan)
{
    const TrackPlan* main = main_picture(plan.tracks);
    return main ? std::optional(preview_id(plan.session.id, main->kind)) : std::nullopt;
}

}

std::string code_name(std::string_view code)
{
    std::string name;
    bool starts_word = true;
    for (const char letter : code) {
        if (letter != '_')
            name += static_cast<char>(starts_word ? letter : std::tolower(letter));
        starts_word = letter == '_';
    }
    return name;
}

std::string preview_id(const std::string& session_id, TrackKind kind)
{
    return fmt::format("captura-{}-{}", session_id, sessions::track_folder(kind));
}

std::vector<PreviewStream> preview_streams(const RecordingSession& session)
{
    std::vector<PreviewStream> streams;
    for (const Track& track : session.tracks)
        if (is_picture(track.kind))
            streams.push_back({track.kind, preview_id(session.id, track.kind)});
    return streams;
}

LiveSession::LiveSession(AppContext& context, Plan plan)
    : context(context), tracks(plan.tracks), reserved_bytes(plan.reserved_bytes),
      has_old_vsync(plan.has_old_vsync), main_preview(main_preview_of(plan)),
      record(context, std::move(plan.session))
{
    start_preview();
}

LiveSession::~LiveSession()
{
    run.reset();
    preview.reset();
    context.recording_active = false;
    for (const PreviewStream& stream : preview_streams(record.session))
        context.previews.remove(stream.stream_id);
}

bool LiveSession::is_prepared() const
{
    return record.session.state == SessionState::PREFLIGHT || record.session.state == SessionState::READY;
}

bool LiveSession::is_recording() const
{
    const SessionState state = record.session.state;
    return state == SessionState::RECORDING || state == SessionState::PAUSED ||
           state == SessionState::FINALIZING;
}

bool LiveSession::is_over() const
{
    const SessionState state = record.session.state;
    const bool has_ended = state == SessionState::READY_TO_EDIT || state == SessionState::RECOVERABLE ||
                           state == SessionState::FAILED;
    return state == SessionState::IDLE || (has_ended && record.is_saved());
}

std::uint64_t LiveSession::pictures() const
{
    return run ? run->pictures() : preview ? preview->pictures() : 0;
}

void LiveSession::require(bool is_possible, std::string_view action) const
{
    if (!is_possible)
        throw AppError::conflict(fmt::format("No se puede {} en el estado actual de la sesión.", action))
            .with_detail(code_name(to_text(record.session.state)));
}

void LiveSession::start_preview()
{
    const std::filesystem::path folder = record.session.root_dir;
    std::error_code ignored;
    std::filesystem::remove(folder / level_file(0), ignored);
    level_lines = GrowingFile(folder / level_file(0));
    failure.reset();
    preview.reset();
    preview.emplace(context, folder, preview_arguments(tracks), main_preview);
}

void LiveSession::start_run()
{
    RunPlan plan = {
        .run = ++last_run, .segment_ms = record.session.segment_ms, .has_old_vsync = has_old_vsync};
    for (const Track& track : record.session.tracks)
        plan.first_index[track.id] = next_segment_index(record.session, track);
    run = std::make_unique<RecordingRun>(context, record, tracks, plan, main_preview);
    level_lines = GrowingFile(record.session.root_dir / std::filesystem::path(level_file(last_run)));
    last_look = Clocks::now();
    counted = {};
    has_few_pictures = false;
}

void LiveSession::note_begin(const RecordingRun& running)
{
    const auto begin = is_starting ? running.begin() : std::nullopt;
    if (!begin)
        return;
    is_starting = false;
    if (!paused_from)
        return;
    const std::int64_t from = *std::exchange(paused_from, {});
    const std::int64_t resumed_at = std::max(*begin, from);
    record.session.pauses.push_back({from, resumed_at});
    record.write_journal(RecordingResumed{.at_ns = resumed_at, .paused_from_ns = from});
    record.add_marker(MarkerKind::RESUME, resumed_at, "Reanudación");
}

void LiveSession::wait_for_begin()
{
    const Deadline until = std::chrono::steady_clock::now() + LONGEST_START;
    while (is_starting && record.session.state == SessionState::RECORDING &&
           std::chrono::steady_clock::now() < until) {
        std::this_thread::sleep_for(BETWEEN_LOOKS);
        watch_recording();
    }
}

// What was seen and heard until now may still be waiting for it, and would be lost.
std::int64_t LiveSession::wait_for_encoder(Deadline until)
{
    const std::int64_t now = record.now_ns();
    until = std::min(until, std::chrono::steady_clock::now() + PATIENCE_WITH_ENCODER);
    while (run && !run->has_ended() && run->written_until() + USUAL_DELAY_NS < now &&
           std::chrono::steady_clock::now() < until) {
        std::this_thread::sleep_for(BETWEEN_LOOKS);
        run->look();
    }
    return now;
}

RecordingRun::End LiveSession::end_run(std::chrono::milliseconds patience)
{
    return run ? end_run(std::exchange(run, nullptr), patience) : RecordingRun::End();
}

RecordingRun::End LiveSession::end_run(const std::unique_ptr<RecordingRun>& ended,
                                       std::chrono::milliseconds patience)
{
    const auto end = ended->finish(patience);
    note_begin(*ended);
    earlier_frames += ended->progress().frames;
    earlier_dropped += missing_frames(*ended);
    if (const TrackPlan* main = main_picture(tracks)) {
        Track& track = record.track(main->track_id);
        track.frames_captured = earlier_frames;
        track.frames_dropped = earlier_dropped;
    }
    std::error_code ignored;
    if (!run)
        std::filesystem::remove(std::filesystem::path(record.session.root_dir) / sessions::PROCESS_ID,
                                ignored);
    return end;
}

void LiveSession::set_ready()
{
    if (record.session.state == SessionState::PREFLIGHT)
        record.set_state(SessionState::READY);
}

void LiveSession::start()
{
    set_ready();
    require(record.session.state == SessionState::READY, "empezar a grabar");
    begin_recording(context);
    preview.reset();
    try {
        // Since it was prepared, its project may have gone into the trash. Whoever is just putting it there
        // has finished by then.
        if (const auto& project = record.session.project_id)
            context.database.write([&](Transaction& transaction) { projects::get(transaction, *project); });
        start_run();
    } catch (const std::exception&) {
        context.recording_active = false;
        start_preview();
        throw;
    }
    is_starting = true;
    record.set_state(SessionState::RECORDING);
    record.save_everywhere();
    const bool is_synthetic = std::ranges::any_of(record.session.tracks, &Track::synthetic);
    try {
        audit::record(context.database,
                      {.kind = AuditKind::RECORDING_STARTED,
                       .project_id = record.session.project_id,
                       .subject = "session:" + record.session.id,
                       .detail = {{"tracks", record.session.tracks.size()}, {"synthetic", is_synthetic}}});
    } catch (const std::exception& failure) {
        spdlog::warn("no se pudo anotar el inicio de la grabación: {}", to_app_error(failure).text());
    }
}

void LiveSession::pause()
{
    require(record.session.state == SessionState::RECORDING, "pausar");
    wait_for_begin();
    require(record.session.state == SessionState::RECORDING, "pausar");
    if (is_starting)
        throw AppError::conflict("Todavía no hay imagen ni sonido que pausar.")
            .with_recovery("Espera a que la grabación empiece, o detenla.");
    const std::int64_t asked_at = wait_for_encoder(NEVER);
    const auto end = end_run(PATIENCE);
    paused_from = std::max(asked_at, sessions::media_end_ns(record.session));
    record.write_journal(RecordingPaused{*paused_from});
    record.add_marker(MarkerKind::PAUSE, *paused_from, "Pausa");
    tell_bad_end(end);
    tell_missing_end(asked_at);
    record.session.duration_ns = sessions::held_ns(record.session);
    try {
        start_preview();
    } catch (const std::exception& failure) {
        spdlog::warn("no se pudo reanudar la vista previa durante la pausa: {}",
                     to_app_error(failure).text());
    }
    record.set_state(SessionState::PAUSED);
    record.save_everywhere();
}

void LiveSession::resume()
{
    require(record.session.state == SessionState::PAUSED, "reanudar");
    preview.reset();
    try {
        start_run();
    } catch (const std::exception&) {
        start_preview();
        throw;
    }
    is_starting = true;
    record.set_state(SessionState::RECORDING);
    record.save_everywhere();
}

SessionMarker LiveSession::mark(const MarkerArgs& wanted)
{
    const SessionState state = record.session.state;
    require(state == SessionState::RECORDING || state == SessionState::PAUSED, "añadir un marcador");
    record.add_marker(wanted.kind, record.now_ns(),
                      std::string(text::first_characters(text::trim(wanted.label), LONGEST_LABEL)));
    SessionMarker& marker = record.session.markers.back();
    marker.script_id = wanted.script_id;
    marker.scene_id = wanted.scene_id;
    record.write_journal(MarkerSet{marker});
    record.save_to_folder();
    return marker;
}

void LiveSession::cancel()
{
    if (!is_prepared())
        throw AppError::conflict("La sesión ya tiene material grabado: detenla en lugar de cancelarla.");
    preview.reset();
    record.set_state(SessionState::IDLE);
    sessions::discard_if_empty(record.session);
}

void LiveSession::tell_bad_end(const RecordingRun::End& end)
{
    if (end.was_forced || end.had_crashed)
        record.add_incident(
            IncidentKind::PROCESS_CRASHED, {},
            end.had_crashed ? "El proceso de captura se ha detenido de forma inesperada."
                            : "El proceso de captura no respondió a la orden de parada y hubo que forzarlo.",
            fmt::format("Se han conservado todos los segmentos cerrados y {} del tramo en curso.",
                        end.rescued));
}

// A track that was cut off has said so already.
void LiveSession::tell_missing_end(std::int64_t asked_at)
{
    const auto& pauses = record.session.pauses;
    const std::int64_t resumed_at = pauses.empty() ? 0 : pauses.back().end_ns;
    if (is_starting || sessions::media_end_ns(record.session) == 0)
        return;
    for (const TrackPlan& plan : tracks) {
        const Track& track = record.track(plan.track_id);
        const std::int64_t end = track.segments.empty() ? 0 : track.segments.back().end_ns;
        const std::int64_t missing = asked_at - std::max(end, resumed_at);
        if (track.health == TrackHealth::LOST || missing <= LONGEST_MISSING_END_NS)
            continue;
        record.add_incident(
            IncidentKind::ENCODER_OVERLOAD, track.id,
            end == 0 ? fmt::format("La pista de {} está vacía.", spanish_name(track.kind))
                     : fmt::format("A la pista de {} le faltan los últimos {:.0f} s.",
                                   spanish_name(track.kind), static_cast<double>(missing) * 1e-9),
            "El equipo no ha dado abasto para guardarlos. Lo anterior se conserva. Antes de volver a grabar, "
            "cierra otros programas.");
    }
}

void LiveSession::tell_missing_sound(const std::map<std::string, double>& missing_s)
{
    for (const auto& [track_id, seconds] : missing_s)
        if (seconds > LONGEST_MISSING_SOUND_S)
            record.add_incident(
                IncidentKind::DROPPED_FRAMES, track_id,
                fmt::format("A la pista de {} le faltan {:.1f} s de sonido, repartidos por la grabación.",
                            spanish_name(record.track(track_id).kind), seconds),
                "El equipo o el dispositivo no los han entregado. El resto está en su sitio.");
}

void LiveSession::stop(const std::string& reason, Deadline until)
{
    require(record.session.state == SessionState::RECORDING || record.session.state == SessionState::PAUSED,
            "detener");
    RecordingSession& session = record.session;
    const bool was_running = run != nullptr;
    const std::int64_t asked_at = wait_for_encoder(until - TIME_TO_CLOSE - std::chrono::seconds(1));
    const auto patience = std::clamp<std::chrono::nanoseconds>(
        until - TIME_TO_CLOSE - std::chrono::steady_clock::now(), std::chrono::seconds(1), PATIENCE);
    record.set_state(SessionState::FINALIZING);
    tell_bad_end(end_run(std::chrono::duration_cast<std::chrono::milliseconds>(patience)));
    preview.reset();
    const bool has_everything = take_up_what_is_missing();
    const bool is_complete = check_segments() && has_everything;
    if (was_running)
        tell_missing_end(asked_at);
    const std::int64_t end = std::max(asked_at, sessions::media_end_ns(session));
    if (paused_from)
        session.pauses.push_back({*std::exchange(paused_from, {}), end});
    session.duration_ns = sessions::held_ns(session);
    session.ended_at = now_rfc3339();
    for (Track& track : session.tracks)
        track.health = TrackHealth::STOPPED;
    record.write_journal(RecordingStopped{end});
    std::error_code ignored;
    std::filesystem::remove_all(std::filesystem::path(session.root_dir) / sessions::WORK_FOLDER, ignored);
    refresh_media_facts(session);
    context.recording_active = false;
    tell_missing_sound(
        record.finish_measuring(std::min(until, std::chrono::steady_clock::now() + LONGEST_MEASURING)));
    // Whoever hears of the end finds it stored.
    session.state = !is_complete               ? SessionState::RECOVERABLE
                    : session.duration_ns == 0 ? SessionState::FAILED
                                               : SessionState::READY_TO_EDIT;
    record.save_everywhere();
    record.announce_state();
    tell_audit(reason);
}

// What could not be sealed when its run ended may be readable now. False when something still is missing.
bool LiveSession::take_up_what_is_missing()
{
    std::size_t missing = 0;
    for (Track& track : record.session.tracks) {
        const TakenUp found =
            take_up_segments(record.session, track, record.starts, [](const std::string&) { return true; });
        for (const Segment& segment : found.segments)
            record.tell_segment(track, segment);
        missing += found.missing.size();
    }
    if (missing > 0)
        record.add_incident(IncidentKind::OTHER, {},
                            fmt::format("{} segmentos grabados no se han podido incorporar.", missing),
                            "La sesión queda como recuperable para revisarla; no se ha borrado nada.");
    return missing == 0;
}

bool LiveSession::check_segments()
{
    std::size_t failed = 0;
    for (const Track& track : record.session.tracks)
        for (const Segment& segment : track.segments) {
            std::error_code failure;
            const auto size = std::filesystem::file_size(
                sessions::file_in_session(record.session, track, segment.file), failure);
            if (failure || static_cast<std::int64_t>(size) != segment.size_bytes)
                ++failed;
        }
    if (failed > 0)
        record.add_incident(
            IncidentKind::OTHER, {},
            fmt::format("{} segmentos sellados no superan la comprobación de integridad.", failed),
            "La sesión queda como recuperable para revisarla; no se ha borrado nada.");
    return failed == 0;
}

void LiveSession::tell_audit(const std::string& reason)
{
    std::size_t segments = 0;
    for (const Track& track : record.session.tracks)
        segments += track.segments.size();
    try {
        audit::record(context.database, {.kind = AuditKind::RECORDING_FINALIZED,
                                         .project_id = record.session.project_id,
                                         .subject = "session:" + record.session.id,
                                         .detail = {{"duration_ms", record.session.duration_ns / 1'000'000},
                                                    {"incidents", record.session.incidents.size()},
                                                    {"reason", reason},
                                                    {"segments", segments}}});
    } catch (const std::exception& failure) {
        spdlog::warn("no se pudo anotar el final de la grabación: {}", to_app_error(failure).text());
    }
}

}
