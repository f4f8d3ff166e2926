/*
 * Carries a session from its preview to a stored recording. start() and resume() begin a run of
 * the tracks, pause() and stop() end it, and pauses, markers and incidents go into the record.
 * is_running tells that a run is open, is_starting that its beginning hasn't been noted yet: a run
 * counts from its first picture or sound, not from the request. paused_from stays set from the end
 * of one run to the first data of the next, where it turns into a finished pause. Calls that don't
 * fit the state throw a conflict.
 */
#include "capture/live_session.h"

#include "core/audit.h"
#include "core/error.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/undisturbed_work.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"
#include "domain/wording.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <spdlog/spdlog.h>

#include <algorithm>

namespace vellamor::capture
{

namespace
{

// The longest that pause() and stop() wait for the tracks to end.
constexpr std::chrono::seconds PATIENCE{10};
// What is left to do once the process has ended.
constexpr std::chrono::seconds TIME_TO_CLOSE{4};
constexpr std::chrono::seconds LONGEST_MEASURING{10};
constexpr std::size_t LONGEST_LABEL = 200;
constexpr std::chrono::milliseconds BETWEEN_LOOKS{50};
constexpr std::chrono::seconds LONGEST_START{10};
// How much later than the first a device may begin before the others go on without it.
constexpr std::chrono::seconds PATIENCE_WITH_LATE_DEVICES{4};
constexpr std::chrono::seconds PATIENCE_WITH_ENCODER{10};
constexpr double LONGEST_MISSING_SOUND_S = 0.5;
constexpr int PICTURES_OF_SECOND_PREVIEW = 2;

}

// READY_TO_EDIT becomes ReadyToEdit: the underscore isn't copied, but lets the next letter keep
// its capital.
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

// A track whose kind has no preview id is left out, so the list can be shorter than the tracks.
std::vector<PreviewStream> preview_streams(const RecordingSession& session)
{
    std::vector<PreviewStream> streams;
    for (const Track& track : session.tracks)
        if (auto id = preview_id(session.id, track.kind))
            streams.push_back({track.kind, *std::move(id)});
    return streams;
}

LiveSession::LiveSession(AppContext& context, Plan plan)
    : context(context), reserved_bytes(plan.reserved_bytes),
      record(context, std::move(plan.session), std::move(plan.clocks))
{
    // The shown track is recognized by its address, so plan.tracks must not be copied or grow
    // until the loop is through. The function needs its namespace here, as the member of the same
    // name hides it.
    const TrackPlan* shown = capture::main_picture(plan.tracks);
    for (TrackPlan& track : plan.tracks) {
        if (&track != shown)
            track.preview_fps = PICTURES_OF_SECOND_PREVIEW;
        const auto& added =
            tracks.emplace_back(std::make_unique<TrackRecorder>(context, record, track, plan.has_old_vsync));
        // The meters take their level from the first track of sound; further ones don't show
        // there.
        if (&track == shown)
            main_picture = added.get();
        else if (is_sound(track.kind) && !main_sound)
            main_sound = added.get();
    }
    start_preview();
}

LiveSession::~LiveSession()
{
    // The recorders are destroyed before the previews they belong to are taken away.
    tracks.clear();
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
    // An ended session that isn't saved is not over yet, as tick() still tries to store it. A
    // cancelled one, in IDLE, doesn't wait for that.
    const bool has_ended = state == SessionState::READY_TO_EDIT || state == SessionState::RECOVERABLE ||
                           state == SessionState::FAILED;
    return state == SessionState::IDLE || (has_ended && record.is_saved());
}

bool LiveSession::has_pictures() const
{
    // Tracks of other kinds count as fulfilled, so a session without pictures passes.
    return std::ranges::all_of(
        tracks, [](const auto& track) { return !is_picture(track->plan().kind) || track->pictures() > 0; });
}

bool LiveSession::has_sound() const
{
    // A session without sound passes here too. A track of sound needs a level, however low.
    return std::ranges::all_of(tracks, [](const auto& track) {
        return !is_sound(track->plan().kind) || track->sound_level().peak_db.has_value();
    });
}

bool LiveSession::has_silent_microphone() const
{
    // A microphone without a level yet is taken as 0 dB, which is loud, so it isn't called silent
    // before it has answered.
    return std::ranges::any_of(tracks, [](const auto& track) {
        return track->plan().kind == TrackKind::MICROPHONE &&
               track->sound_level().peak_db.value_or(0) <= SILENCE_DB;
    });
}

void LiveSession::require(bool is_possible, std::string_view action) const
{
    // The detail names the state as code_name() spells it, such as Paused.
    if (!is_possible)
        throw AppError::conflict(fmt::format("No se puede {} en el estado actual de la sesión.", action))
            .with_detail(code_name(to_text(record.session.state)));
}

void LiveSession::start_preview()
{
    // Cleared first, since watch_preview() keeps an old failure and would hide a new one behind
    // it.
    failure.reset();
    for (const auto& track : tracks)
        track->show();
}

void LiveSession::start_run()
{
    // There must be at least one track, as front() is read below. The tracks make way before the
    // first of them starts.
    for (const auto& track : tracks)
        track->make_way();
    const std::uint32_t number = record.next_run();
    try {
        for (const auto& track : tracks)
            track->start(number);
    } catch (const std::exception&) {
        // One track that can't start ends the whole attempt. The others get no patience, whether
        // they had started or not, and the previews come back. is_running isn't set, so a later
        // close_run() has nothing to do.
        for (const auto& track : tracks)
            track->finish({});
        start_preview();
        throw;
    }
    record.tell_run(number, tracks.front()->process_id().value_or(0));
    note_processes();
    is_running = true;
    is_starting = true;
}

// So that a recovery waits for those that still close their files.
void LiveSession::note_processes()
{
    // This runs at each look at the recording, so the file is touched just when the ids have
    // changed. Two processes give a text such as "4211 4215"; with none left the file is removed,
    // and a recovery has nothing to wait for.
    std::vector<pid_t> ids;
    for (const auto& track : tracks)
        if (const auto id = track->process_id())
            ids.push_back(*id);
    std::string text = fmt::format("{}", fmt::join(ids, " "));
    if (text == processes)
        return;
    processes = std::move(text);
    const auto file = std::filesystem::path(record.session.root_dir) / sessions::PROCESS_ID;
    try {
        if (processes.empty())
            std::filesystem::remove(file);
        else
            FileHandle(file, O_WRONLY | O_CREAT | O_TRUNC).write(processes);
    } catch (const std::system_error&) {
        // Then a recovery doesn't wait.
    }
}

std::optional<Deadline> LiveSession::first_data()
{
    // The earliest moment is given out once each track with a device has data, or more than 4 s
    // after that moment. With sound from 10.0 s and a camera from 10.3 s, the answer is 10.0 s as
    // soon as both are known. If the camera stays dark, the same answer comes after 14.0 s. Until
    // then there is none, even though one track already records.
    std::optional<Deadline> first;
    bool is_complete = true;
    for (const auto& track : tracks) {
        const auto moment = track->first_data();
        is_complete = is_complete && (moment || !track->has_device());
        if (moment)
            first = std::min(first.value_or(*moment), *moment);
    }
    const bool is_known =
        first && (is_complete || std::chrono::steady_clock::now() - *first > PATIENCE_WITH_LATE_DEVICES);
    return is_known ? first : std::nullopt;
}

void LiveSession::note_begin(const std::optional<Deadline>& first)
{
    // Works once per run, as the first call with a moment clears is_starting.
    if (!is_starting || !first)
        return;
    is_starting = false;
    record.begin(*first);
    // Data from before the open pause would give it a negative length, so the pause then ends
    // where it began.
    begun_at = std::max(record.ns_at(*first), record.paused_from.value_or(0));
    // Has to come before paused_from is emptied, because without it the interruption is dropped
    // untold.
    tell_interruption(begun_at, "Después ha seguido grabando.");
    if (!record.paused_from)
        return;
    // The pause lasts until the first data, not until the wish to resume. Paused at 60 s and
    // resumed at 90 s with data from 91 s, it is {60 s, 91 s}.
    const std::int64_t from = *std::exchange(record.paused_from, {});
    record.session.pauses.push_back({from, begun_at});
    record.write_journal(RecordingResumed{.at_ns = begun_at, .paused_from_ns = from});
    record.add_marker(MarkerKind::RESUME, begun_at, "Reanudación");
}

void LiveSession::tell_interruption(std::int64_t until, std::string_view afterwards)
{
    // Taken out first, so that it can't be told a second time or be mixed up with a later one.
    const auto told = std::exchange(interruption, {});
    // What came before the first picture or sound was no recording yet.
    if (!told || !record.paused_from)
        return;
    // The sleep is added to what passed on the session's own clock. With a leap at 100 s, 600 s of
    // sleep and data again at 104 s, 604 s are missing.
    const std::chrono::duration<double> missing =
        told->slept + std::chrono::nanoseconds(until - told->from_ns);
    record.change_outcome(told->incident,
                          fmt::format("Faltan {}. {}", sessions::length_text(missing.count()), afterwards));
}

void LiveSession::wait_for_begin()
{
    // The loop looks after the recording itself, so that the beginning can be noted while the
    // caller waits. Such a look can also end the session, hence the state in the condition.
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
    // Taken before the wait, for two reasons: the caller gets the moment of the request, and the
    // tracks have a fixed point to reach although new pictures keep coming.
    const std::int64_t now = record.now_ns();
    until = std::min(until, std::chrono::steady_clock::now() + PATIENCE_WITH_ENCODER);
    const auto is_behind = [&](const auto& track) { return track->is_behind(now); };
    while (std::ranges::any_of(tracks, is_behind) && std::chrono::steady_clock::now() < until)
        std::this_thread::sleep_for(BETWEEN_LOOKS);
    return now;
}

void LiveSession::end_run(std::chrono::milliseconds patience)
{
    // Without a run, or when the tracks ended in time, there is no incident.
    if (const auto end = close_run(patience); end.was_forced)
        record.add_incident(
            IncidentKind::PROCESS_CRASHED, {}, "La grabación no se detenía y hubo que cortarla.",
            end.rescued > 0 ? "Se ha conservado lo grabado hasta entonces."
                            : "Se ha conservado lo grabado hasta entonces, pero puede faltar el final.");
}

TrackRun::End LiveSession::close_run(std::chrono::milliseconds patience)
{
    // A second call returns at once, which lets stop() follow finish_by_itself(). If the run was
    // still starting, the first track found with data settles the beginning, without the usual
    // patience for late devices.
    if (!std::exchange(is_running, false))
        return {};
    // Even a device that gave something for a moment only is part of the session.
    for (const auto& track : tracks)
        if (const auto moment = track->first_data(); moment && is_starting)
            note_begin(moment);
    // The tracks are asked first and waited for afterwards, so that they can close side by side.
    // They share one patience: of 10 s, a track that takes 7 s leaves 3 s for the next. When
    // nothing is left, the rest is 0 and not negative.
    for (const auto& track : tracks)
        track->ask_to_end();
    const Deadline until = std::chrono::steady_clock::now() + patience;
    TrackRun::End end;
    for (const auto& track : tracks) {
        const auto rest =
            std::chrono::duration_cast<std::chrono::milliseconds>(until - std::chrono::steady_clock::now());
        const auto ended = track->finish(std::max(rest, std::chrono::milliseconds(0)));
        end.was_forced = end.was_forced || ended.was_forced;
        end.rescued += ended.rescued;
    }
    note_processes();
    return end;
}

void LiveSession::set_ready()
{
    // start() calls this too, so a recording can begin straight from PREFLIGHT.
    if (record.session.state == SessionState::PREFLIGHT)
        record.set_state(SessionState::READY);
}

void LiveSession::start()
{
    set_ready();
    require(record.session.state == SessionState::READY, "empezar a grabar");
    // Once this has succeeded, a failure before the recording runs has to set recording_active
    // back, or it would stay set without a recording.
    begin_recording(context);
    try {
        // Since it was prepared, its project may have gone into the trash. Whoever is just putting it there
        // has finished by then.
        if (const auto& project = record.session.project_id)
            context.database.write([&](Transaction& transaction) { projects::get(transaction, *project); });
        // Nothing of the recording was lost by it.
        record.clocks.take_leap();
        start_run();
    } catch (const std::exception&) {
        context.recording_active = false;
        throw;
    }
    // Set after the run has started. When that fails, the session stays READY and can be started
    // again.
    record.set_state(SessionState::RECORDING);
    record.save_everywhere();
    const bool is_synthetic = std::ranges::any_of(record.session.tracks, &Track::synthetic);
    // The recording already runs, so an audit entry that can't be written is logged and doesn't
    // stop it.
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
    // Asked again, as the wait can have ended the session by itself, for example with a full disk.
    require(record.session.state == SessionState::RECORDING, "pausar");
    if (is_starting)
        throw AppError::conflict("Todavía no hay imagen ni sonido que pausar.")
            .with_recovery("Espera a que la grabación empiece, o detenla.");
    // NEVER leaves the 10 s inside wait_for_encoder() as the limit that counts.
    const std::int64_t asked_at = wait_for_encoder(NEVER);
    end_run(PATIENCE);
    // Worked out after the run has ended. If the pause was asked for at 60.0 s but the material
    // reaches 60.4 s, it begins at 60.4 s, or it would cover recorded time.
    record.paused_from = std::max(asked_at, sessions::media_end_ns(record.session));
    record.write_journal(RecordingPaused{*record.paused_from});
    record.add_marker(MarkerKind::PAUSE, *record.paused_from, "Pausa");
    tell_missing(asked_at, "la pausa");
    record.session.duration_ns = sessions::held_ns(record.session);
    // The run is closed and the pause written to the journal, so a preview that doesn't come back
    // is no reason to fail.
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
    // A leap during the pause spoiled no recording. If it were kept, the next look would take it
    // for an interruption of the new run.
    record.clocks.take_leap();
    // paused_from stays set, and note_begin() closes the pause when data comes. If this throws,
    // the session is still PAUSED.
    start_run();
    record.set_state(SessionState::RECORDING);
    record.save_everywhere();
}

SessionMarker LiveSession::mark(const MarkerArgs& wanted)
{
    const SessionState state = record.session.state;
    require(state == SessionState::RECORDING || state == SessionState::PAUSED, "añadir un marcador");
    // Trimmed before it is cut, so that blanks in front don't use up the 200 characters.
    record.add_marker(wanted.kind, record.now_ns(),
                      std::string(text::first_characters(text::trim(wanted.label), LONGEST_LABEL)));
    // Relies on add_marker() putting the new marker at the end of the list. The ids of script and
    // scene are filled in afterwards, and the journal entry below carries them.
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
    for (const auto& track : tracks)
        track->hide();
    record.set_state(SessionState::IDLE);
    sessions::discard_if_empty(record.session);
}

void LiveSession::tell_missing(std::int64_t asked_at, std::string_view end)
{
    // begun_at belongs to the last run that gave data. A run that is still starting has no
    // beginning to compare with.
    if (!is_starting && sessions::media_end_ns(record.session) > 0)
        for (const auto& track : tracks)
            track->tell_missing({begun_at, asked_at}, end);
}

void LiveSession::tell_missing_sound(const std::map<std::string, double>& missing_s)
{
    // The seconds are a sum for the whole track. Exactly 0.5 s is passed over, 0.6 s is told.
    for (const auto& [track_id, seconds] : missing_s)
        if (seconds > LONGEST_MISSING_SOUND_S)
            record.add_incident(
                IncidentKind::DROPPED_FRAMES, track_id,
                fmt::format("A la pista de {} le faltan {} de sonido, repartidos por la grabación.",
                            spanish_name(record.track(track_id).kind), sessions::length_text(seconds)),
                "El equipo o el dispositivo no los han entregado. El resto está en su sitio.");
}

void LiveSession::stop(const std::string& reason, Deadline until)
{
    require(record.session.state == SessionState::RECORDING || record.session.state == SessionState::PAUSED,
            "detener");
    RecordingSession& session = record.session;
    // Read before end_run() clears it. In a pause, or after finish_by_itself(), there is no open
    // run to compare with the moment of the request.
    const bool was_running = is_running;
    // The extra second is kept for the tracks. With 12 s left, the encoder gets at most 12 - 4 - 1
    // = 7 s. If it uses them up, the tracks have 12 - 7 - 4 = 1 s to end; if it needs none, they
    // have 8 s. Even past the deadline they get 1 s, and with plenty of time no more than 10 s.
    const std::int64_t asked_at = wait_for_encoder(until - TIME_TO_CLOSE - std::chrono::seconds(1));
    const auto patience = std::clamp<std::chrono::nanoseconds>(
        until - TIME_TO_CLOSE - std::chrono::steady_clock::now(), std::chrono::seconds(1), PATIENCE);
    record.set_state(SessionState::FINALIZING);
    end_run(std::chrono::duration_cast<std::chrono::milliseconds>(patience));
    for (const auto& track : tracks)
        track->hide();
    const bool has_everything = take_up_what_is_missing();
    // check_segments() stands first, so that it runs and notes its incident even when something is
    // missing.
    const bool is_complete = check_segments() && has_everything;
    if (was_running)
        tell_missing(asked_at, "el final");
    // A pause that is still open is closed at this end, after the interruption has been told,
    // which needs paused_from. Stopped at 90 s in a pause from 60 s, the session gets the pause
    // {60 s, 90 s}.
    const std::int64_t end = std::max(asked_at, sessions::media_end_ns(session));
    tell_interruption(end, "No ha seguido grabando.");
    if (record.paused_from)
        session.pauses.push_back({*std::exchange(record.paused_from, {}), end});
    // A duration of 0 makes the session FAILED below, unless parts are missing or damaged:
    // RECOVERABLE is chosen before the duration is looked at.
    session.duration_ns = sessions::held_ns(session);
    session.ended_at = now_rfc3339();
    for (Track& track : session.tracks)
        track.health = TrackHealth::STOPPED;
    record.write_journal(RecordingStopped{end});
    std::error_code ignored;
    std::filesystem::remove_all(std::filesystem::path(session.root_dir) / sessions::WORK_FOLDER, ignored);
    refresh_media_facts(session);
    // Cleared before the measuring, which may take up to 10 s more and is no longer part of
    // recording.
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
        // The filter accepts each name it is asked about. Segments that turn up now are handed to
        // the record, and what is still missing is added up over the tracks for a single incident.
        const TakenUp found =
            take_up_segments(record.session, track, record.starts, [](const std::string&) { return true; });
        for (const Segment& segment : found.segments)
            record.tell_segment(track, segment);
        missing += found.missing.size();
    }
    if (missing > 0)
        record.add_incident(IncidentKind::OTHER, {},
                            wording::count(missing, "parte de lo grabado no se ha podido comprobar.",
                                           "partes de lo grabado no se han podido comprobar."),
                            "La sesión queda como recuperable para revisarla; no se ha borrado nada.");
    return missing == 0;
}

bool LiveSession::check_segments()
{
    std::size_t failed = 0;
    for (const Track& track : record.session.tracks)
        for (const Segment& segment : track.segments) {
            std::error_code failure;
            // The size is compared with the one noted for the segment; the contents aren't read. A
            // file that is gone or can't be examined counts as damaged too.
            const auto size = std::filesystem::file_size(
                sessions::file_in_session(record.session, track, segment.file), failure);
            if (failure || static_cast<std::int64_t>(size) != segment.size_bytes)
                ++failed;
        }
    if (failed > 0)
        record.add_incident(
            IncidentKind::OTHER, {},
            wording::count(failed, "parte de lo grabado está dañada.", "partes de lo grabado están dañadas."),
            "La sesión queda como recuperable para revisarla; no se ha borrado nada.");
    return failed == 0;
}

void LiveSession::tell_audit(const std::string& reason)
{
    std::size_t segments = 0;
    for (const Track& track : record.session.tracks)
        segments += track.segments.size();
    // The session is stored by now, so a failure here is just logged. The duration is cut to whole
    // milliseconds: 61,500,900,000 ns are told as 61,500.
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
