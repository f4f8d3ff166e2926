#include "library/archive/project_folders.h"

#include "core/store/store.h"
#include "domain/records/sessions.h"
#include "domain/sessions/session_folder.h"

namespace vellamor::library
{

namespace
{

struct PlacedFolder {
    std::string name;
    std::string path;
};
RECORD(PlacedFolder, name, path)

// A folder that is gone, or a path that is none any more, is nobody's.
std::filesystem::path real_path(const std::string& path)
{
    try {
        return normalize_path(path);
    } catch (const std::exception&) {
        return path;
    }
}

}

bool is_folder(const std::filesystem::path& path)
{
    std::error_code unreachable;
    return std::filesystem::is_directory(path, unreachable);
}

std::vector<PlacedProject> placed_projects(Queries& database)
{
    return database.query<PlacedProject>(
        "SELECT id, name, root_dir FROM projects ORDER BY updated_at DESC, id DESC");
}

std::vector<PlacedRecording> recordings_of(Queries& database, const std::string& project_id)
{
    return database.query<PlacedRecording>(
        "SELECT data ->> 'title' AS title, data ->> 'root_dir' AS root_dir FROM recording_sessions WHERE "
        "project_id = ? AND state NOT IN ('IDLE', 'PREFLIGHT', 'READY') ORDER BY 1",
        project_id);
}

static bool has_files(const std::filesystem::path& recording)
{
    std::error_code unreachable;
    std::filesystem::directory_iterator entry(recording, unreachable);
    for (; !unreachable && entry != std::filesystem::directory_iterator(); entry.increment(unreachable))
        if (std::error_code unknown;
            entry->is_directory(unknown) && !std::filesystem::is_empty(*entry, unknown))
            return true;
    return false;
}

// One whose data name files that can't be its own has them nowhere.
static bool lacks_files(const RecordingSession& recording)
{
    try {
        return sessions::count_missing_files(recording) > 0;
    } catch (const AppError&) {
        return true;
    }
}

MissingOnDisk missing_on_disk(Queries& database, const std::vector<SessionSummary>& recordings)
{
    MissingOnDisk missing;
    for (const SessionSummary& summary : recordings)
        if (const auto recording = store::find<RecordingSession>(database, summary.id)) {
            if (!has_files(recording->root_dir))
                missing.away.push_back(summary.id);
            else if (lacks_files(*recording))
                missing.incomplete.push_back(summary.id);
        }
    return missing;
}

std::uint32_t count_incomplete_recordings(Queries& database, const std::string& project_id)
{
    const auto recordings = store::decode<RecordingSession>(
        store::kind_of<RecordingSession>(),
        database.query<std::string>("SELECT data FROM recording_sessions WHERE project_id = ?", project_id));
    return static_cast<std::uint32_t>(std::ranges::count_if(
        recordings, [](const RecordingSession& recording) { return lacks_files(recording); }));
}

std::vector<std::string> recordings_elsewhere(Queries& database, const std::string& project_id,
                                              const std::filesystem::path& root)
{
    auto folders = database.query<std::string>(
        "SELECT data ->> 'root_dir' FROM recording_sessions WHERE project_id = ? ORDER BY 1", project_id);
    std::erase_if(folders, [&](const std::string& folder) { return is_within(folder, root); });
    return folders;
}

std::optional<std::string> other_project_there(Queries& database, const std::string& project_id,
                                               const std::filesystem::path& folder, bool may_lie_inside)
{
    for (const PlacedFolder& other : database.query<PlacedFolder>(
             "SELECT name, root_dir AS path FROM projects WHERE id <> ?", project_id)) {
        const auto path = real_path(other.path);
        if (is_within(path, folder) || (!may_lie_inside && is_within(folder, path)))
            return other.name;
    }
    for (const PlacedFolder& recording : database.query<PlacedFolder>(
             "SELECT projects.name AS name, recording_sessions.data ->> 'root_dir' AS path FROM "
             "recording_sessions JOIN projects ON projects.id = project_id WHERE projects.id <> ?",
             project_id))
        if (is_within(recording.path, folder))
            return recording.name;
    return std::nullopt;
}

}
