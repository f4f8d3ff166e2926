#include "library/archive/project_folders.h"

#include <algorithm>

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

std::vector<ListedFile> list_files(const std::filesystem::path& folder)
{
    std::vector<ListedFile> files;
    std::vector<std::filesystem::path> folders = {folder};
    while (!folders.empty()) {
        const std::filesystem::path current = std::move(folders.back());
        folders.pop_back();
        std::error_code failure;
        std::filesystem::directory_iterator entry(current, failure);
        for (; !failure && entry != std::filesystem::directory_iterator(); entry.increment(failure)) {
            std::error_code unreadable;
            const auto type = entry->symlink_status(unreadable).type();
            if (type == std::filesystem::file_type::directory)
                folders.push_back(entry->path());
            if (type != std::filesystem::file_type::regular)
                continue;
            if (const auto size = entry->file_size(unreadable); !unreadable)
                files.push_back({entry->path(), static_cast<std::int64_t>(size)});
        }
    }
    std::ranges::sort(files, {}, &ListedFile::path);
    return files;
}

bool is_folder(const std::filesystem::path& path)
{
    std::error_code unreachable;
    return std::filesystem::is_directory(path, unreachable);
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
