#pragma once

#include "core/files.h"

#include <filesystem>
#include <mutex>
#include <vector>

namespace vellamor
{

// Where everything lies under the data folder.
struct DataPaths {
    std::filesystem::path root;
    std::filesystem::path db_path;
    std::filesystem::path projects_dir;
    std::filesystem::path models_dir;
    std::filesystem::path cache_dir;
    std::filesystem::path records_dir;
    std::filesystem::path exports_dir;

    // Makes the folders that are missing; the database file comes later.
    static DataPaths create(std::filesystem::path root);
};

// The path with every link resolved, which is the form to compare with the folders that are allowed. Its last
// parts may not exist yet.
std::filesystem::path normalize_path(const std::filesystem::path& path);

// Whether the path is the folder or lies in it. "/v/Uno-2" doesn't lie in "/v/Uno".
bool is_within(const std::filesystem::path& path, const std::filesystem::path& folder);

// The folders in which the program reads and writes what it is told to from outside: its data folder, and
// those that the user has chosen.
class AuthorizedFolders
{
public:
    explicit AuthorizedFolders(std::filesystem::path data_folder) : data_folder(std::move(data_folder)) {}

    // Returns the normalised path, for programs that open it themselves. Whoever reads or writes a file here
    // calls open().
    std::filesystem::path authorize_path(const std::filesystem::path& path) const;
    // Takes the flags of the system's own open(). It is the opened file that is judged: a link that is put in
    // its place meanwhile leads nowhere.
    FileHandle open(const std::filesystem::path& path, int flags) const;
    std::filesystem::path add_authorized_root(const std::filesystem::path& folder);
    // The data folder first.
    std::vector<std::filesystem::path> allowed_roots() const;

private:
    void require_allowed(const std::filesystem::path& normal) const;

    const std::filesystem::path data_folder;
    mutable std::mutex mutex;
    std::vector<std::filesystem::path> authorized_roots;
};

}
