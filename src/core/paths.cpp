#include "core/paths.h"

#include "core/error.h"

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

std::filesystem::path normalize_path(const std::filesystem::path& path)
{
    if (!path.is_absolute())
        throw AppError::invalid_input("La ruta debe ser absoluta.");
    // The system walks the links and ".." of what exists; a link that leads nowhere exists too, and fails in
    // canonical. Behind what is missing, ".." has no meaning: taking it away with the name before it could
    // end in another folder once that name is there.
    std::filesystem::path existing = path.root_path();
    auto part = path.begin();
    for (++part; part != path.end(); ++part) {
        const auto next = existing / *part;
        if (!std::filesystem::exists(std::filesystem::symlink_status(next)))
            break;
        existing = next;
    }
    std::filesystem::path normal = std::filesystem::canonical(existing);
    for (; part != path.end(); ++part) {
        if (*part == "..")
            throw std::filesystem::filesystem_error(
                "normalize_path", std::make_error_code(std::errc::no_such_file_or_directory));
        if (!part->empty() && *part != ".")
            normal /= *part;
    }
    return normal;
}

}
