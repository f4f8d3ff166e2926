#include "media/sessions/session_media.h"

#include "core/id.h"
#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"
#include "media/sessions/session_state.h"

#include <fcntl.h>

#include <set>

namespace vellamor::media
{

namespace
{

std::optional<SessionSync> read_sync(const AppContext& context, const RecordingSession& session)
{
    try {
        const auto path = std::filesystem::path(session.root_dir) / sessions::CLOCK_SYNC;
        return from_json<SessionSync>(read_file(context.folders.open(path, O_RDONLY | O_NONBLOCK)));
    } catch (const std::exception&) {
        // Most recordings have none, and one that can't be read corrects nothing.
        return std::nullopt;
    }
}

std::optional<Project> project_of(AppContext& context, const RecordingSession& session)
{
    try {
        if (!session.project_id)
            return std::nullopt;
        Project project = projects::get(context, *session.project_id);
        projects::folder_of(project);
        return project;
    } catch (const AppError&) {
        // It lies in the trash, or on a disk that isn't there.
        return std::nullopt;
    }
}

// The size tells of most damage. What the last check has found to be changed is looked at more closely, since
// it may have been put back.
bool can_be_read(const AppContext& context, const std::filesystem::path& path, const Segment& segment,
                 bool is_suspect, const std::stop_token& stop)
{
    try {
        const auto size = context.folders.open(path, O_RDONLY | O_NONBLOCK).size();
        if (!size || *size == 0)
            return false;
        if (!is_suspect && static_cast<std::int64_t>(*size) == segment.size_bytes)
            return true;
    } catch (const std::exception&) {
        return false;
    }
    return sessions::length_by_packets(path, stop).has_value();
}

}

SessionMedia open_session_media(AppContext& context, const std::string& session_id)
{
    SessionMedia media = {.session = store::get<RecordingSession>(context, session_id)};
    const std::string& id = as_path_part(media.session.id);
    if (const auto project = project_of(context, media.session)) {
        media.proxies_dir = std::filesystem::path(project->root_dir) / "proxies" / id;
        media.derivados_dir = std::filesystem::path(project->root_dir) / "derivados" / id;
        media.exports_dir = std::filesystem::path(project->root_dir) / "exportaciones";
    } else {
        media.proxies_dir = context.paths.cache_dir / "sesiones" / id / "proxies";
        media.derivados_dir = context.paths.cache_dir / "sesiones" / id / "derivados";
        media.exports_dir = context.paths.exports_dir;
    }
    media.sync = read_sync(context, media.session);
    return media;
}

std::string segment_label(const Track& track, const Segment& segment)
{
    return track.dir + "/" + segment.file;
}

RecordingSession readable_session(AppContext& context, const SessionMedia& media, const std::stop_token& stop)
{
    std::set<std::string> suspects;
    if (const auto report = stored_state<IngestReport>(context, media.session.id)) {
        suspects.insert(report->segments_hash_mismatch.begin(), report->segments_hash_mismatch.end());
        suspects.insert(report->segments_unreadable.begin(), report->segments_unreadable.end());
    }
    RecordingSession readable = media.session;
    for (Track& track : readable.tracks)
        if (track.kind != TrackKind::CLICKS)
            std::erase_if(track.segments, [&](const Segment& segment) {
                if (stop.stop_requested())
                    throw AppError::cancelled();
                const auto path = sessions::file_in_session(readable, track, segment.file);
                return !can_be_read(context, path, segment, suspects.contains(segment_label(track, segment)),
                                    stop);
            });
    return readable;
}

AppError nothing_readable(const RecordingSession& session)
{
    // A disk that was taken out may answer with an error.
    std::error_code unreadable;
    return AppError(ErrorCode::INTEGRITY, "La sesión no tiene ninguna pista legible.")
        .with_recovery(std::filesystem::exists(session.root_dir, unreadable)
                           ? "Si tienes una copia de sus archivos, devuélvelos a su carpeta y vuelve a "
                             "procesar la sesión."
                           : "Su carpeta no está en el disco: devuélvela a su sitio, o conecta el disco en "
                             "el que está, y vuelve a procesar la sesión.");
}

WorkFolder::WorkFolder(const std::filesystem::path& base, std::string_view kind)
    : path(base / fmt::format(".trabajo-{}", kind))
{
    std::filesystem::remove_all(path);
    std::filesystem::create_directories(path);
}

WorkFolder::~WorkFolder()
{
    std::error_code ignored;
    std::filesystem::remove_all(path, ignored);
}

}
