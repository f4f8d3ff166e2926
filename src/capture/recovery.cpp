#include "capture/recovery.h"

#include "capture/clock_drift.h"
#include "capture/segments.h"
#include "core/audit.h"
#include "core/error.h"
#include "core/files.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/events.h"
#include "domain/records/kinds.h"
#include "domain/sessions/journal.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"
#include "domain/wording.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>

namespace vellamor::capture
{

namespace
{

constexpr std::chrono::seconds LONGEST_CLOSING{6};
constexpr std::chrono::milliseconds BETWEEN_LOOKS{50};

class Recovery
{
public:
    Recovery(RecordingSession interrupted, std::stop_token stop) : stop(std::move(stop))
    {
        report.session = std::move(interrupted);
    }

    RecoveryReport report;
    // Something is there that could not be read now.
    bool is_incomplete = false;

    void replay_journal();
    void rebuild_tracks();
    void close_timeline();
    void add_incident();
    void measure_drift() const;

    std::uint32_t total() const { return report.segments_verified + report.segments_recovered; }

private:
    void replay(const JournalEntry& entry);
    void rebuild(Track& track);
    void rebuild_clicks(Track& track) const;
    bool is_unchanged(const Track& track, const Segment& segment);
    void check_stopped() const;

    const std::stop_token stop;
    RunStarts starts;
    std::optional<std::int64_t> paused_from;
};

template <class T, class Same>
void add_new(std::vector<T>& list, const T& item, Same&& is_same)
{
    if (std::ranges::none_of(list, is_same))
        list.push_back(item);
}

void add_pause(RecordingSession& session, const TimeRange& pause)
{
    add_new(session.pauses, pause, [&](const TimeRange& known) {
        return known.start_ns == pause.start_ns && known.end_ns == pause.end_ns;
    });
}

std::string shown_name(const Track& track, const std::string& file)
{
    return fmt::format("{}/{}", track.dir, file);
}

// The journal holds what came after the last manifest, and much of what the manifest has already.
void Recovery::replay_journal()
{
    for (const JournalEntry& entry : sessions::read_journal(report.session.root_dir))
        replay(entry);
}

void Recovery::replay(const JournalEntry& entry)
{
    RecordingSession& session = report.session;
    if (const auto* run = std::get_if<RunStarted>(&entry)) {
        starts.runs[run->run] = run->at_ns;
    } else if (const auto* started = std::get_if<TrackStarted>(&entry)) {
        starts.tracks[{started->run, started->track_id}] = started->start_ns;
    } else if (const auto* sealed = std::get_if<SegmentSealed>(&entry)) {
        const auto track = std::ranges::find(session.tracks, sealed->track_id, &Track::id);
        if (track != session.tracks.end())
            add_new(track->segments, sealed->segment,
                    [&](const Segment& known) { return known.file == sealed->segment.file; });
    } else if (const auto* set = std::get_if<MarkerSet>(&entry)) {
        add_new(session.markers, set->marker,
                [&](const SessionMarker& known) { return known.id == set->marker.id; });
    } else if (const auto* met = std::get_if<IncidentMet>(&entry)) {
        add_new(session.incidents, met->incident, [&](const CaptureIncident& known) {
            return known.at_ns == met->incident.at_ns && known.kind == met->incident.kind;
        });
    } else if (const auto* paused = std::get_if<RecordingPaused>(&entry)) {
        paused_from = paused->at_ns;
    } else if (const auto* resumed = std::get_if<RecordingResumed>(&entry)) {
        paused_from.reset();
        add_pause(session, {resumed->paused_from_ns, resumed->at_ns});
    }
}

void Recovery::rebuild_tracks()
{
    for (Track& track : report.session.tracks)
        if (track.kind == TrackKind::CLICKS)
            rebuild_clicks(track);
        else
            rebuild(track);
}

void Recovery::rebuild_clicks(Track& track) const
{
    const std::string file =
        track.segments.empty() ? std::string(sessions::CLICK_LOG) : track.segments.front().file;
    try {
        const auto sealed = sessions::seal(sessions::file_in_session(report.session, track, file));
        track.segments = {
            {.file = file, .size_bytes = sealed.size_bytes, .sha256 = sealed.sha256, .recovered = true}};
    } catch (const std::exception&) {
        // Then the track stays as it was.
    }
}

void Recovery::check_stopped() const
{
    if (stop.stop_requested())
        throw AppError::cancelled();
}

bool Recovery::is_unchanged(const Track& track, const Segment& segment)
{
    try {
        const auto file = sessions::file_in_session(report.session, track, segment.file);
        if (!std::filesystem::exists(file))
            return false;
        const auto sealed = sessions::seal(file);
        return sealed.size_bytes == segment.size_bytes && sealed.sha256 == segment.sha256;
    } catch (const std::system_error&) {
        is_incomplete = true;
    } catch (const AppError&) {
        // Its path leads out of the session's folder.
    }
    return false;
}

void Recovery::rebuild(Track& track)
{
    std::set<std::string> damaged;
    for (Segment& segment : std::exchange(track.segments, {})) {
        check_stopped();
        if (is_unchanged(track, segment)) {
            insert_segment(track, std::move(segment));
            ++report.segments_verified;
        } else {
            damaged.insert(segment.file);
            report.segments_damaged.push_back(shown_name(track, segment.file));
        }
    }
    const TakenUp found = take_up_segments(report.session, track, starts, [&](const std::string& file) {
        check_stopped();
        return !damaged.contains(file);
    });
    report.segments_recovered += static_cast<std::uint32_t>(found.segments.size());
    for (const std::string& file : found.unreadable)
        report.unreadable_files.push_back(shown_name(track, file));
    for (const std::string& file : found.missing)
        report.unreadable_files.push_back(shown_name(track, file));
    is_incomplete = is_incomplete || !found.missing.empty();
    track.health = TrackHealth::STOPPED;
}

void Recovery::close_timeline()
{
    RecordingSession& session = report.session;
    const std::int64_t end = sessions::media_end_ns(session);
    if (paused_from) {
        // It may have gone on recording without having written so.
        std::int64_t until = std::max(end, *paused_from);
        for (const auto& [run, start] : starts.runs)
            if (start >= *paused_from)
                until = std::min(until, start);
        add_pause(session, {*paused_from, until});
    }
    session.duration_ns = sessions::held_ns(session);
    for (Track& track : session.tracks) {
        std::int64_t length = 0;
        for (Segment& segment : track.segments) {
            if (track.kind == TrackKind::CLICKS)
                segment.end_ns = end;
            else
                length += segment.end_ns - segment.start_ns;
        }
        report.recovered_ms = std::max(report.recovered_ms, static_cast<double>(length) * 1e-6);
    }
}

void Recovery::add_incident()
{
    const std::size_t lost = report.segments_damaged.size() + report.unreadable_files.size();
    const std::string outcome =
        total() == 0
            ? "No había nada legible que recuperar."
            : fmt::format(
                  "Sesión recuperada{}: {} en la pista más larga. {}No se ha modificado ningún original.",
                  lost > 0 ? " en parte" : "", sessions::length_text(report.recovered_ms / 1000),
                  lost > 0
                      ? fmt::format("No se ha podido usar {}. ", wording::count(lost, "archivo", "archivos"))
                      : "");
    const CaptureIncident incident = {.at_ns = sessions::media_end_ns(report.session),
                                      .wallclock = now_rfc3339(),
                                      .kind = IncidentKind::PROCESS_CRASHED,
                                      .message = "La grabación se interrumpió por un cierre inesperado.",
                                      .outcome = outcome};
    try {
        sessions::append_journal(report.session.root_dir, IncidentMet{incident});
    } catch (const std::exception& failure) {
        spdlog::warn("no se pudo escribir en el diario de sesión: {}", to_app_error(failure).text());
    }
    report.session.incidents.push_back(incident);
}

void Recovery::measure_drift() const
{
    try {
        DriftTracker drift;
        for (const Track& track : report.session.tracks)
            for (const Segment& segment : track.segments) {
                check_stopped();
                drift.observe(track.id, track.kind, segment,
                              sessions::file_in_session(report.session, track, segment.file));
            }
        drift.measure();
        drift.save(report.session.root_dir, report.session.id);
    } catch (const std::exception& failure) {
        check_stopped();
        spdlog::warn("no se pudo escribir la deriva de la sesión: {}", to_app_error(failure).text());
    }
}

// Nobody else runs in a session's folder.
bool has_recorder(const std::filesystem::path& folder)
{
    const auto runs_here = [&](std::string_view process) {
        try {
            const auto its_folder = std::filesystem::path("/proc") / process / "cwd";
            return std::filesystem::equivalent(std::filesystem::read_symlink(its_folder), folder);
        } catch (const std::system_error&) {
            return false;
        }
    };
    try {
        return std::ranges::any_of(text::split_white_space(read_file(folder / sessions::PROCESS_ID)),
                                   runs_here);
    } catch (const std::system_error&) {
        return false;
    }
}

// When this program is killed, the one that recorded may take some seconds to close its files. False when it
// takes longer.
bool has_closed_files(const std::filesystem::path& folder, const std::stop_token& stop = {})
{
    const Deadline until = std::chrono::steady_clock::now() + LONGEST_CLOSING;
    while (has_recorder(folder)) {
        if (std::chrono::steady_clock::now() > until)
            return false;
        sleep_until(std::chrono::steady_clock::now() + BETWEEN_LOOKS, stop);
    }
    return true;
}

// The manifest is newer than what is stored, unless it can't be read or is another session's.
RecordingSession newest_record(const RecordingSession& stored)
{
    try {
        if (RecordingSession manifest = sessions::load_manifest(stored.root_dir); manifest.id == stored.id)
            return manifest;
    } catch (const std::exception&) {
        // Then the journal and the files have to do.
    }
    return stored;
}

void tell_audit(AppContext& context, const RecoveryReport& report)
{
    try {
        audit::record(context.database, {.kind = AuditKind::RECOVERY_SUCCESS,
                                         .project_id = report.session.project_id,
                                         .subject = "session:" + report.session.id,
                                         .detail = {{"verified", report.segments_verified},
                                                    {"recovered", report.segments_recovered},
                                                    {"damaged", report.segments_damaged.size()},
                                                    {"recovered_ms", std::llround(report.recovered_ms)}}});
    } catch (const std::exception& failure) {
        spdlog::warn("no se pudo anotar la recuperación: {}", to_app_error(failure).text());
    }
}

RecoveryReport recover_session(AppContext& context, const std::string& session_id,
                               const std::stop_token& stop)
{
    const auto stored = store::get<RecordingSession>(context.database, session_id);
    if (stored.state == SessionState::READY_TO_EDIT)
        throw AppError::conflict("La sesión ya está completa: no necesita recuperación.");
    const std::filesystem::path folder = stored.root_dir;
    std::error_code ignored;
    if (!std::filesystem::is_directory(folder, ignored))
        throw AppError(ErrorCode::NOT_FOUND, "No se encuentra la carpeta de la sesión en disco.")
            .with_detail(stored.root_dir)
            .with_recovery(
                "Si la moviste, devuélvela a su sitio o restaura la copia de seguridad del proyecto.");
    if (!has_closed_files(folder, stop))
        throw AppError::conflict("La grabación interrumpida todavía está cerrando sus archivos.")
            .with_recovery("Espera unos segundos y vuelve a intentarlo.");
    Recovery recovery(newest_record(stored), stop);
    recovery.replay_journal();
    recovery.rebuild_tracks();
    recovery.close_timeline();
    RecordingSession& session = recovery.report.session;
    session.recovered = true;
    session.ended_at = now_rfc3339();
    refresh_media_facts(session);
    if (recovery.total() > 0)
        recovery.measure_drift();
    // Whoever stops it before this finds the session as it was.
    recovery.add_incident();
    // What could not be read now may be readable the next time.
    session.state = recovery.is_incomplete ? SessionState::RECOVERABLE
                    : recovery.total() > 0 ? SessionState::READY_TO_EDIT
                                           : SessionState::FAILED;
    std::filesystem::remove_all(folder / sessions::WORK_FOLDER, ignored);
    std::filesystem::remove(folder / sessions::PROCESS_ID, ignored);
    sessions::save_manifest(session);
    store::save(context, session);
    publish(context.events, RecordingStateChanged{session.id, session.state});
    if (recovery.total() > 0)
        tell_audit(context, recovery.report);
    return std::move(recovery.report);
}

}

RecoveryReport Recoveries::recover(AppContext& context, const std::string& session_id,
                                   const std::stop_token& stop)
{
    {
        const std::lock_guard lock(mutex);
        if (!running.insert(session_id).second)
            throw AppError::conflict("La sesión ya se está recuperando.")
                .with_recovery("Espera a que termine la recuperación en curso.");
    }

    struct Turn {
        ~Turn()
        {
            const std::lock_guard lock(recoveries.mutex);
            recoveries.running.erase(session_id);
        }

        Recoveries& recoveries;
        const std::string& session_id;
    };

    const Turn turn{*this, session_id};
    return recover_session(context, session_id, stop);
}

namespace
{

// The folders of recordings that the database knows nothing of, as of a program that was killed before it
// could store them.
std::vector<RecordingSession> unknown_sessions(AppContext& context)
{
    const auto ids = context.database.query<std::string>("SELECT id FROM recording_sessions");
    const std::set<std::string> known(ids.begin(), ids.end());
    // A folder's name ends with that of its session. Its manifest may be long, and there may be many.
    std::set<std::string> known_ends;
    for (const std::string& id : ids)
        known_ends.insert(fmt::format("[{}]", id.substr(id.size() - std::min<std::size_t>(id.size(), 8))));
    std::vector<RecordingSession> found;
    for (const std::string& root :
         context.database.query<std::string>("SELECT root_dir FROM projects WHERE deleted_at IS NULL")) {
        std::error_code failure;
        std::filesystem::directory_iterator entry(std::filesystem::path(root) / "originales", failure);
        for (; !failure && entry != std::filesystem::directory_iterator(); entry.increment(failure)) {
            const std::string name = entry->path().filename();
            std::error_code ignored;
            if (known_ends.contains(
                    name.substr(name.rfind('[') == std::string::npos ? 0 : name.rfind('['))) ||
                !std::filesystem::exists(entry->path() / sessions::MANIFEST, ignored))
                continue;
            try {
                if (RecordingSession session = sessions::load_manifest(entry->path());
                    !known.contains(session.id) && session.state != SessionState::IDLE)
                    found.push_back(std::move(session));
            } catch (const std::exception& problem) {
                spdlog::warn("no se pudo leer el manifiesto de una sesión: {}", to_app_error(problem).text());
            }
        }
    }
    return found;
}

// Says whether there is something to recover.
bool settle(AppContext& context, RecordingSession session)
{
    remove_pending_files(session.root_dir);
    if (session.state != SessionState::READY_TO_EDIT) {
        if (has_closed_files(session.root_dir) && !sessions::has_recorded_material(session)) {
            store::remove<RecordingSession>(context, session.id);
            sessions::discard_if_empty(session);
            return false;
        }
        session.state = SessionState::RECOVERABLE;
        try {
            if (std::filesystem::is_directory(session.root_dir))
                sessions::save_manifest(session);
        } catch (const std::exception& failure) {
            spdlog::warn("no se pudo escribir el manifiesto de sesión: {}", to_app_error(failure).text());
        }
    }
    store::save(context, session);
    return session.state == SessionState::RECOVERABLE;
}

}

std::vector<RecoverableSession> recoverable_sessions(Queries& database)
{
    std::vector<RecoverableSession> recoverable;
    for (const auto& session : store::list_by<RecordingSession>(database, "state", "RECOVERABLE")) {
        std::error_code unreachable;
        recoverable.push_back({.id = session.id,
                               .title = session.title,
                               .started_at = session.started_at,
                               .has_files = std::filesystem::is_directory(session.root_dir, unreachable) &&
                                            sessions::has_recorded_material(session)});
    }
    return recoverable;
}

void find_interrupted_sessions(AppContext& context)
{
    try {
        std::vector<RecordingSession> interrupted;
        for (const std::string state : {"PREFLIGHT", "READY", "RECORDING", "PAUSED", "FINALIZING"})
            for (const auto& stored : store::list_by<RecordingSession>(context.database, "state", state))
                interrupted.push_back(newest_record(stored));
        std::ranges::move(unknown_sessions(context), std::back_inserter(interrupted));
        std::size_t recoverable = 0;
        for (RecordingSession& session : interrupted)
            recoverable += settle(context, std::move(session));
        // What was written for a recording that was only prepared. It may name patients.
        context.database.execute(
            "DELETE FROM capture_notes WHERE session_id NOT IN (SELECT id FROM recording_sessions)");
        if (recoverable > 0)
            spdlog::info("hay sesiones de grabación recuperables: {}", recoverable);
    } catch (const std::exception& failure) {
        spdlog::warn("no se pudo revisar el estado de sesiones anteriores: {}", to_app_error(failure).text());
    }
}

}
