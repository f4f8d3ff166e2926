#include "library/copies/restoring.h"

#include "core/audit.h"
#include "core/error.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/store/migrations.h"
#include "core/store/stored_paths.h"
#include "core/text.h"
#include "core/undisturbed_work.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/services/restore_listener.h"
#include "library/archive/project_folders.h"
#include "library/copies/checking.h"
#include "library/copies/making.h"
#include "library/copies/restored_files.h"
#include "library/copies/restored_settings.h"
#include "library/copies/restored_tables.h"
#include "library/copies/signed_elsewhere.h"

#include <fcntl.h>

#include <future>

namespace vellamor::library
{

namespace
{

void require_whole(const BackupVerifyResult& check)
{
    if (!check.passed)
        throw AppError(ErrorCode::INTEGRITY, check.note)
            .with_detail(
                fmt::format("faltan {}, no coinciden {}", check.missing.size(), check.mismatched.size()));
    if (!check.schema_compatible)
        throw AppError(ErrorCode::UNSUPPORTED, check.note)
            .with_recovery("La hizo una versión posterior de Vellamor: actualiza el programa y restáurala "
                           "entonces.");
}

// The copy's library as it will be on this computer. It is made ready in a file of its own: the copy stays as
// it is, and until everything is in its place, so does what it will replace.
class ComingLibrary
{
public:
    ComingLibrary(AppContext& context, const std::filesystem::path& copy, const BackupManifest& manifest,
                  const std::stop_token& stop)
        : context(context), copy(copy), manifest(manifest),
          folder(context, context.paths.cache_dir / (".restauracion-" + random_hex(4))),
          file(folder.path / DATABASE), database(copied_database(stop)), files(context, *database, stop)
    {
        require_own_tables(*database, context.database);
        // Of an earlier version of the program.
        migrate(*database);
        move_here();
        projects::open_marked_folders(context, *database);
        keep_known_folders();
    }

    void restore_files(bool with_media);

private:
    std::unique_ptr<Database> copied_database(const std::stop_token& stop);
    void move_here();
    void keep_known_folders();
    std::string projects_folder_there();

    AppContext& context;
    const std::filesystem::path copy;
    const BackupManifest& manifest;
    const UnfinishedFolder folder;

public:
    const std::filesystem::path file;
    const std::unique_ptr<Database> database;
    Returning files;
};

std::unique_ptr<Database> ComingLibrary::copied_database(const std::stop_token& stop)
{
    const FileHandle source(copy / manifest.database.rel, O_RDONLY | O_NOFOLLOW);
    if (copy_hashed(source, file, stop).sha256 != manifest.database.sha256)
        throw AppError(ErrorCode::INTEGRITY, "Un archivo cambió durante la restauración y se ha descartado.")
            .with_detail(manifest.database.rel);
    return std::make_unique<Database>(file);
}

// What lay in the data folder there belongs into this one, even where the old one can still be reached.
void ComingLibrary::move_here()
{
    const std::filesystem::path there = projects_folder_there();
    database->write([&](Transaction& transaction) {
        for (const auto& listener : context.services.all<RestoreListener>()) {
            listener->keep_what_is_here(transaction);
            listener->before_places_change(transaction);
        }
        if (there == context.paths.projects_dir || !there.has_relative_path())
            return;
        store::move_paths(context, transaction, there.string(), context.paths.projects_dir.string());
        if (manifest.projects_dir)
            store::move_paths(context, transaction, there.parent_path().string(),
                              context.paths.root.string());
    });
}

// A copy knows the folders of the moment when it was made. Projects that aren't there, but are in another
// folder now, stay in that one.
void ComingLibrary::keep_known_folders()
{
    std::map<std::string, std::string> known;
    for (const PlacedProject& project : placed_projects(context.database))
        known.emplace(project.id, project.root_dir);
    database->write([&](Transaction& transaction) {
        for (const auto& [id, name, restored] : placed_projects(transaction)) {
            const auto now = known.find(id);
            if (now != known.end() && now->second != restored && !is_usable(context, restored) &&
                is_usable(context, now->second) && !other_project_there(transaction, id, now->second, false))
                store::move_paths(context, transaction, restored, now->second);
        }
    });
}

// Where the program made its projects on the computer that was copied. Older copies don't say so, but it
// always made one there.
std::string ComingLibrary::projects_folder_there()
{
    if (manifest.projects_dir)
        return *manifest.projects_dir;
    const std::filesystem::path root =
        database
            ->query_first<std::string>(
                "SELECT root_dir FROM projects WHERE id = (SELECT iif(json_valid(value), value ->> '$', '') "
                "FROM settings WHERE key = 'core.default_project_id')")
            .value_or("");
    return root.parent_path().filename() == PROJECTS ? root.parent_path().string() : "";
}

void ComingLibrary::restore_files(bool with_media)
{
    std::map<std::string, std::vector<ReturningFile>, std::less<>> by_folder;
    if (with_media)
        for (const BackupFile& file : manifest.files) {
            // "proyectos/Uno" or "marca".
            const std::size_t first = file.rel.find('/');
            const std::size_t end =
                file.rel.starts_with(fmt::format("{}/", PROJECTS)) ? file.rel.find('/', first + 1) : first;
            if (end == file.rel.npos)
                continue;
            const std::string folder = file.rel.substr(0, end);
            by_folder[folder].push_back({copy / file.rel, place_below(file, folder), file.sha256});
        }
    std::map<std::string, std::string> folders;
    for (const BackupProject& project : manifest.projects)
        if (with_media && project.folder)
            folders.emplace(project.id, *project.folder);

    files.restore_brand(by_folder[std::string(BRAND)]);
    for (const auto& [id, name, root] : placed_projects(*database)) {
        if (const auto copied = folders.find(id); copied != folders.end())
            files.restore_project(id, by_folder[copied->second]);
        // It goes on here, whatever has become of its files. One that lay on another disk waits for that.
        else if (is_within(root, context.paths.projects_dir) && !is_usable(context, root))
            files.restore_project(id, {});
    }
    database->write([&](Transaction& transaction) { files.store_places(transaction); });
}

}

BackupRestoreResult restore_copy(AppContext& context, const BackupRestoreArgs& args,
                                 const std::stop_token& stop)
{
    if (text::trim(args.confirm) != "RESTAURAR")
        throw AppError::invalid_input("Falta la confirmación.")
            .with_recovery(
                "Escribe «RESTAURAR» para sustituir los datos actuales por los de la copia. Antes se "
                "guarda una copia del estado actual.");
    const UndisturbedWork alone(
        context,
        {.recording = AppError::conflict("Hay una grabación en curso. Detenla antes de restaurar."),
         .jobs = AppError::conflict("Hay tareas en curso. Espera a que terminen antes de restaurar.")});
    const auto folder = context.folders.authorize_path(args.dir);
    const BackupManifest manifest = read_manifest(context, folder);
    require_whole(check_copy(context, folder, manifest, stop));

    ComingLibrary library(context, folder, manifest, stop);
    library.restore_files(args.restore_media && manifest.include_media);
    for (const auto& listener : context.services.all<RestoreListener>())
        listener->before_restore(*library.database);

    BackupRestoreResult result = {.other_settings = settings_left_out(context, *library.database)};
    const JobHandle job(stop);
    NewCopy safety(context, {}, "previo-restauracion", job);
    const RestoredTables tables = restore_tables(context, library.file, [&](Transaction& transaction) {
        // In a thread of its own, since this one may only ask the transaction. Nobody writes meanwhile: what
        // was saved until now is in it, what comes later is in the restored library.
        const BackupSummary copy = std::async(std::launch::async, [&] { return safety.make(); }).get();
        note_copy(transaction, copy);
        library.files.keep_folders(transaction);
        result.safety_backup_dir = copy.dir;
    });
    result.tables_restored = tables.tables;
    result.rows_restored = tables.rows;
    result.media_files_copied = library.files.result.copied;
    result.media_conflicts = std::move(library.files.result.conflicts);
    context.stored_data_replaced();

    result.to_sign_again = note_signed_elsewhere(context);
    result.broken = reconcile(context, {}).broken;
    audit::record(context.database, {.kind = AuditKind::BACKUP_RESTORED,
                                     .detail = {{"tables", result.tables_restored},
                                                {"rows", result.rows_restored},
                                                {"media_files", result.media_files_copied},
                                                {"conflicts", result.media_conflicts.size()},
                                                {"broken", result.broken.size()}}});
    return result;
}

}
