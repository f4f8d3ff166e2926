#include "capture/session_record.h"

#include "core/error.h"
#include "core/id.h"
#include "core/store/store.h"
#include "domain/records/events.h"
#include "domain/sessions/journal.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"

#include <spdlog/spdlog.h>

#include <algorithm>

namespace vellamor::capture
{

namespace
{

constexpr std::chrono::milliseconds BETWEEN_SAVES{900};

// Says whether it went well.
template <class Function>
bool attempt(std::string_view failure_text, Function&& function)
{
    try {
        function();
        return true;
    } catch (const std::exception& failure) {
        spdlog::warn("{}: {}", failure_text, to_app_error(failure).text());
        return false;
    }
}

}

SessionRecord::SessionRecord(AppContext& context, RecordingSession session, std::function<Clocks()> clocks)
    : session(std::move(session)), clocks(std::move(clocks)), context(context),
      drift(this->session.root_dir, this->session.id)
{
}

void SessionRecord::begin(Deadline moment)
{
    if (origin)
        return;
    origin = moment;
    session.started_at = now_rfc3339();
}

std::int64_t SessionRecord::ns_at(Deadline moment) const
{
    return origin ? std::max<std::int64_t>(std::chrono::nanoseconds(moment - *origin).count(), 0) : 0;
}

std::uint32_t SessionRecord::next_run()
{
    starts.runs[++last_run] = now_ns();
    return last_run;
}

void SessionRecord::tell_run(std::uint32_t run, pid_t process)
{
    write_journal(RunStarted{.run = run,
                             .at_ns = starts.runs.at(run),
                             .wallclock = now_rfc3339(),
                             .pid = static_cast<std::uint32_t>(process)});
}

void SessionRecord::set_state(SessionState state)
{
    if (session.state == state)
        return;
    session.state = state;
    announce_state();
}

void SessionRecord::announce_state() const
{
    publish(context.events, RecordingStateChanged{session.id, session.state});
}

void SessionRecord::write_journal(const JournalEntry& entry)
{
    attempt("no se pudo escribir en el diario de sesión",
            [&] { sessions::append_journal(session.root_dir, entry); });
}

std::size_t SessionRecord::add_incident(IncidentKind kind, const std::optional<std::string>& track_id,
                                        std::string message, std::string outcome,
                                        std::optional<std::int64_t> at_ns)
{
    const CaptureIncident incident = {.at_ns = at_ns.value_or(now_ns()),
                                      .wallclock = now_rfc3339(),
                                      .kind = kind,
                                      .track_id = track_id,
                                      .message = std::move(message),
                                      .outcome = std::move(outcome)};
    write_journal(IncidentMet{incident});
    session.incidents.push_back(incident);
    change();
    publish(context.events, IncidentRecorded{session.id, incident});
    return session.incidents.size() - 1;
}

void SessionRecord::change_outcome(std::size_t incident, std::string outcome)
{
    CaptureIncident& changed = session.incidents.at(incident);
    if (changed.outcome == outcome)
        return;
    changed.outcome = std::move(outcome);
    change();
    publish(context.events, IncidentRecorded{session.id, changed});
}

std::string SessionRecord::shown_time(std::int64_t at_ns) const
{
    return sessions::clock_text(
        sessions::recorded_ns(session.pauses, std::min(at_ns, paused_from.value_or(at_ns))));
}

SessionMarker SessionRecord::add_marker(MarkerKind kind, std::int64_t at_ns, std::string label)
{
    SessionMarker marker = {.id = new_id(), .at_ns = at_ns, .kind = kind, .label = std::move(label)};
    session.markers.push_back(marker);
    change();
    return marker;
}

void SessionRecord::tell_segment(const Track& track, const Segment& segment)
{
    const auto name = sessions::parse_segment_name(segment.file);
    write_journal(SegmentSealed{name ? name->run : 0, track.id, segment});
    drift.observe(track, segment, sessions::file_in_session(session, track, segment.file));
    bytes_written += segment.size_bytes;
    change();
}

Track& SessionRecord::track(const std::string& id)
{
    return *std::ranges::find(session.tracks, id, &Track::id);
}

void SessionRecord::save_to_folder()
{
    // The folder of a drive that was unplugged must not be made anew elsewhere.
    std::error_code ignored;
    is_in_folder =
        !std::filesystem::is_directory(session.root_dir, ignored) ||
        attempt("no se pudo escribir el manifiesto de sesión", [&] { sessions::save_manifest(session); });
    saved_at = std::chrono::steady_clock::now();
    is_changed = false;
    drift.save();
}

void SessionRecord::save_everywhere()
{
    save_to_folder();
    is_in_database =
        attempt("no se pudo guardar la sesión en la base de datos", [&] { store::save(context, session); });
}

void SessionRecord::save_if_due()
{
    if (is_changed && std::chrono::steady_clock::now() - saved_at >= BETWEEN_SAVES)
        save_to_folder();
}

}
