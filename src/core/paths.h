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

}
