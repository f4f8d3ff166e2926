#include "core/paths.h"

namespace vellamor
{

DataPaths DataPaths::create(std::filesystem::path root)
{
    DataPaths paths = {
        .root = root,
        .db_path = root / "vellamor.sqlite",
        .projects_dir = root / "proyectos",
        .models_dir = root / "modelos",
        .cache_dir = root / "cache",
        .records_dir = root / "registros",
        .exports_dir = root / "exportaciones",
    };
    for (const auto& folder : {paths.root, paths.projects_dir, paths.models_dir, paths.cache_dir,
                               paths.records_dir, paths.exports_dir})
        std::filesystem::create_directories(folder);
    return paths;
}

}
