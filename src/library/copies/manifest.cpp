#include "library/copies/manifest.h"

#include "core/error.h"
#include "core/text.h"

#include <fcntl.h>

#include <algorithm>

namespace vellamor::library
{

std::filesystem::path copies_folder(const AppContext& context)
{
    return context.paths.root / "copias";
}

BackupManifest read_manifest(AppContext& context, const std::filesystem::path& folder)
{
    std::string text;
    try {
        text = read_file(context.folders.open(folder / MANIFEST, O_RDONLY));
    } catch (const std::system_error&) {
        throw AppError(ErrorCode::NOT_FOUND, "En esta carpeta no hay una copia de seguridad de Vellamor.");
    }
    try {
        return from_json<BackupManifest>(text);
    } catch (const JsonError& damage) {
        throw AppError(ErrorCode::INTEGRITY, "La copia está dañada: no se puede leer qué contiene.")
            .with_detail(damage.what());
    }
}

BackupSummary summarize(const std::filesystem::path& folder, const BackupManifest& manifest)
{
    return {.dir = text::valid_utf8(folder.string()),
            .created_at = manifest.created_at,
            .include_media = manifest.include_media,
            .files = static_cast<std::uint32_t>(manifest.files.size() + 1),
            .total_bytes = manifest.total_bytes,
            .projects = static_cast<std::uint32_t>(manifest.projects.size()),
            .missing = manifest.missing};
}

std::vector<BackupSummary> list_copies(AppContext& context)
{
    std::vector<BackupSummary> copies;
    std::error_code failure;
    std::filesystem::directory_iterator entry(copies_folder(context), failure);
    for (; !failure && entry != std::filesystem::directory_iterator(); entry.increment(failure))
        try {
            if (!entry->path().filename().string().starts_with('.'))
                copies.push_back(summarize(entry->path(), read_manifest(context, entry->path())));
        } catch (const std::exception&) {
            // Something else lies there.
        }
    if (failure && failure != std::errc::no_such_file_or_directory)
        throw std::filesystem::filesystem_error("no se puede leer la carpeta", copies_folder(context),
                                                failure);
    std::ranges::stable_sort(copies, std::greater(), &BackupSummary::created_at);
    return copies;
}

std::optional<std::filesystem::path> copy_around(const std::filesystem::path& folder)
{
    std::error_code unreachable;
    for (std::filesystem::path place = folder;; place = place.parent_path()) {
        if (std::filesystem::is_regular_file(place / MANIFEST, unreachable) &&
            std::filesystem::is_regular_file(place / DATABASE, unreachable))
            return place;
        if (!place.has_relative_path())
            return std::nullopt;
    }
}

std::vector<std::int64_t> applied_migrations(Queries& database)
{
    return database.query<std::int64_t>(
        "SELECT version FROM schema_migrations WHERE success ORDER BY version");
}

bool is_plain_path(std::string_view rel)
{
    const auto parts = text::split(rel, '/');
    return rel.find_first_of(std::string_view("\\\0", 2)) == rel.npos &&
           std::ranges::none_of(
               parts, [](std::string_view part) { return part.empty() || part == "." || part == ".."; });
}

std::string plain_path(const std::filesystem::path& path)
{
    std::string rel = text::valid_utf8(path.generic_string());
    std::ranges::replace(rel, '\\', '_');
    return rel;
}

std::string name_on_any_disk(std::string_view name)
{
    std::string fitting(name);
    for (char& letter : fitting)
        if (std::string_view("\"*:<>?|\\").find(letter) != std::string_view::npos ||
            static_cast<unsigned char>(letter) < ' ')
            letter = '_';
    if (fitting.ends_with('.') || fitting.ends_with(' '))
        fitting.back() = '_';
    return fitting;
}

std::string place_below(const BackupFile& file, std::string_view folder)
{
    return file.own_name.value_or(file.rel.substr(folder.size() + 1));
}

std::string place_in_project(const std::filesystem::path& recording)
{
    return plain_path(std::filesystem::path("originales") / recording.filename());
}

}
