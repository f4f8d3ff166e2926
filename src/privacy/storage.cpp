#include "privacy/storage.h"

#include "core/folder_usage.h"
#include "core/text.h"
#include "core/undisturbed_work.h"
#include "domain/projects.h"
#include "domain/sessions/only_in_light_copies.h"

namespace vellamor::privacy
{

namespace
{

StorageEntry folder_entry(std::string id, std::string label, const std::filesystem::path& folder)
{
    const FolderUsage usage = measure_folder(folder);
    return {.id = std::move(id),
            .label = std::move(label),
            .path = text::valid_utf8(folder.string()),
            .size_bytes = usage.bytes,
            .files = usage.files};
}

// With what SQLite keeps beside the file while it is open.
StorageEntry database_entry(const std::filesystem::path& file)
{
    StorageEntry entry = {
        .id = "database", .label = "Base de datos", .path = text::valid_utf8(file.string()), .files = 1};
    for (const std::string_view ending : {"", "-wal", "-shm"}) {
        std::error_code missing;
        const auto size = std::filesystem::file_size(file.string().append(ending), missing);
        entry.size_bytes += missing ? 0 : static_cast<std::int64_t>(size);
    }
    return entry;
}

std::int64_t free_space(const std::filesystem::path& folder)
{
    std::error_code unknown;
    const auto space = std::filesystem::space(folder, unknown);
    return unknown ? -1 : static_cast<std::int64_t>(std::min<std::uintmax_t>(space.available, INT64_MAX));
}

}

StorageReport storage_report(AppContext& context)
{
    const DataPaths& paths = context.paths;
    StorageReport report = {
        .data_dir = text::valid_utf8(paths.root.string()),
        .entries =
            {
                folder_entry("projects", "Proyectos (originales, copias ligeras, exportaciones)",
                             paths.projects_dir),
                folder_entry("models", "Modelos locales", paths.models_dir),
                folder_entry("cache", "Caché", paths.cache_dir),
                folder_entry("logs", "Registros", paths.records_dir),
                folder_entry("exports", "Exportaciones sueltas", paths.exports_dir),
                database_entry(paths.db_path),
                folder_entry("copies", "Copias de seguridad", paths.root / "copias"),
                folder_entry("brand", "Marca (logotipos y tipografías)", paths.root / "marca"),
            },
        .free_bytes = free_space(paths.root),
        .encryption_note =
            "Vellamor no cifra por sí mismo los datos en reposo: la protección depende del cifrado de disco "
            "de tu sistema operativo (FileVault, BitLocker, LUKS). Actívalo si el equipo sale del centro.",
    };
    for (const Project& project : context.database.query<Project>("SELECT * FROM projects ORDER BY name, id"))
        if (!is_within(project.root_dir, paths.root)) {
            report.entries.push_back(
                folder_entry("elsewhere", fmt::format("Proyecto «{}»", project.name), project.root_dir));
            // Its disk is out.
            if (!projects::is_own_folder(project.id, project.root_dir))
                report.entries.back().size_bytes = -1;
        }
    for (StorageEntry& entry : report.entries)
        entry.clearable = entry.id == "cache";
    return report;
}

CacheClearResult clear_cache(AppContext& context)
{
    const std::filesystem::path& cache = context.paths.cache_dir;
    if (leads_elsewhere(cache, context.paths.root))
        throw AppError::internal("la carpeta de caché no es la esperada");
    const UndisturbedWork alone(
        context,
        {.recording = AppError::conflict("Hay una grabación en curso que puede estar usando la caché.")
                          .with_recovery("Vuelve a intentarlo cuando acabe."),
         .jobs = AppError::conflict(
                     "Hay tareas en curso que pueden estar usando la caché. Espera a que terminen.")
                     .with_recovery(
                         "Consulta las tareas en la barra de estado y vuelve a intentarlo cuando acaben.")});
    // Nobody could make these copies again.
    CacheClearResult result;
    std::vector<std::filesystem::path> kept;
    for (const auto& [id, title] : sessions::only_in_light_copies(context))
        if (const auto copies = cache / "sesiones" / id; measure_folder(copies).files > 0) {
            kept.push_back(copies);
            result.kept.push_back(title);
        }
    const FolderUsage removed = empty_folder(cache, kept);
    result.freed_bytes = removed.bytes;
    result.files_removed = removed.files;
    return result;
}

}
