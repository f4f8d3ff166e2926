#pragma once

#include <filesystem>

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

}
