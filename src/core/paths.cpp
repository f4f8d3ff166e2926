#include "core/paths.h"

#include "core/error.h"

#include <algorithm>

#include <fcntl.h>

namespace vellamor
{

DataPaths DataPaths::create(std::filesystem::path root)
{
    // It is stored with what lies under it, and the next start may come from another folder.
    root = std::filesystem::absolute(root);
    DataPaths paths = {
        .root = root,
        .db_path = root / "vellamor.sqlite",
        .projects_dir = root / "proyectos",
        .models_dir = root / "modelos",
        .cache_dir = root / "cache",
        .records_dir = root / "registros",
        .exports_dir = root / "exportaciones",
    };
    // Recordings and drafts are nobody else's, even where the user's other files are open to all.
    if (std::filesystem::create_directories(root))
        std::filesystem::permissions(root, std::filesystem::perms::owner_all);
    for (const auto& folder :
         {paths.projects_dir, paths.models_dir, paths.cache_dir, paths.records_dir, paths.exports_dir})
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

bool is_within(const std::filesystem::path& path, const std::filesystem::path& folder)
{
    return std::ranges::mismatch(folder, path).in1 == folder.end();
}

std::filesystem::path AuthorizedFolders::authorize_path(const std::filesystem::path& path) const
{
    if (std::ranges::find(path, "..") != path.end())
        throw AppError(ErrorCode::PERMISSION_DENIED, "La ruta no está permitida.")
            .with_detail("la ruta contiene '..'");
    std::filesystem::path normal = normalize_path(path);
    require_allowed(normal);
    return normal;
}

void AuthorizedFolders::require_allowed(const std::filesystem::path& normal) const
{
    if (std::ranges::none_of(allowed_roots(), [&](const auto& root) { return is_within(normal, root); }))
        throw AppError(ErrorCode::PERMISSION_DENIED,
                       "Vellamor no tiene permiso para usar esa carpeta o ese archivo.")
            .with_recovery("Elige otra vez la carpeta, o la que contiene el archivo: con eso le das permiso.")
            .with_remedy({"Elegir la carpeta…", "dialog.pick_directory", ""});
}

FileHandle AuthorizedFolders::open(const std::filesystem::path& path, int flags) const
{
    const std::filesystem::path normal = authorize_path(path);
    const auto name_of = [](const FileHandle& file) {
        return std::filesystem::path("/proc/self/fd") / std::to_string(file.get());
    };
    // Holds on to what lies there without reading or changing it. What doesn't exist yet is made in a folder
    // that was judged.
    const bool makes_it = (flags & O_CREAT) != 0;
    const FileHandle found(makes_it ? normal.parent_path() : normal, O_PATH);
    require_allowed(std::filesystem::read_symlink(name_of(found)));
    if (!makes_it)
        return FileHandle(name_of(found), flags);
    return FileHandle(name_of(found) / normal.filename(), flags | O_NOFOLLOW);
}

std::filesystem::path AuthorizedFolders::add_authorized_root(const std::filesystem::path& folder)
{
    const std::filesystem::path normal = normalize_path(folder);
    const std::lock_guard lock(mutex);
    if (std::ranges::find(authorized_roots, normal) == authorized_roots.end())
        authorized_roots.push_back(normal);
    return normal;
}

std::vector<std::filesystem::path> AuthorizedFolders::allowed_roots() const
{
    std::vector<std::filesystem::path> roots = {normalize_path(data_folder)};
    const std::lock_guard lock(mutex);
    roots.insert(roots.end(), authorized_roots.begin(), authorized_roots.end());
    return roots;
}

}
