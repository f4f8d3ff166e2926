/*
 * Puts projects into the trash and takes them out by a date in their row, and deletes them for
 * good together with their folder. Trashing and restoring leave the files alone. A purge checks
 * the confirmation, waits for no running work but refuses, reads the project again, renames its
 * folder to a hidden neighbour, removes the records in one transaction and then deletes the files.
 * If it ends before the commit, put_back gives the folder its name again, either from the catch
 * block or from put_back_after_kill.
 */
#include "library/archive/trash.h"

#include "core/audit.h"
#include "core/folder_usage.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "core/undisturbed_work.h"
#include "core/unfinished_folder.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "domain/records/pieces.h"
#include "library/archive/project_folders.h"
#include "library/copies/manifest.h"

namespace vellamor::library
{

namespace
{

// Compared letter by letter once the blanks around it are trimmed, so lower case doesn't confirm.
constexpr std::string_view PURGE_PHRASE = "BORRAR ORIGINALES";

// Ends inside its WHERE clause, so that callers can append AND or ORDER BY. The fields of
// TrashedProject that it doesn't select are the defaulted ones.
const std::string TRASHED =
    "SELECT id, name, root_dir, deleted_at FROM projects WHERE deleted_at IS NOT NULL";

TrashedProject find_trashed(Queries& database, const std::string& id)
{
    auto project = database.query_first<TrashedProject>(TRASHED + " AND id = ?", id);
    if (!project)
        throw AppError::not_found("proyecto en la papelera");
    return *std::move(project);
}

// An empty moment writes NULL, which takes the project out of the trash. The row count isn't
// looked at, so callers look the project up first in the same transaction.
void set_deleted(AppContext& context, Transaction& transaction, const std::string& id,
                 const std::optional<std::string>& moment)
{
    transaction.execute("UPDATE projects SET deleted_at = ?, updated_at = ? WHERE id = ?", moment,
                        now_rfc3339(), id);
    transaction.after_commit([&context] { everything_changed(context.events); });
}

// Nobody sees how many blanks there are between two words, or of which kind
// (ui/src/views/archivo/projects.ts).
bool is_same_name(std::string_view typed, const std::string& name)
{
    // «Mi   proyecto» and «Mi proyecto» come out the same, since the words are joined again with
    // one blank each.
    const auto seen = [](std::string_view text) {
        return text::join(text::split_white_space(text::visible(text)), " ");
    };
    return seen(typed) == seen(name);
}

// The IS NOT NULL in the subquery matters: NOT IN over a list that holds a NULL is never true in
// SQL, and the count of scripts would then be 0.
ProjectContents contents_of(Queries& database, const std::string& id)
{
    // Table and condition go into the SQL as text, so they have to be written in the code; the id
    // is bound. The default «true» keeps the AND valid when there is no condition.
    const auto count = [&](std::string_view table, std::string_view condition = "true") {
        // count(*) gives a row even when nothing matches, so there is a value to dereference.
        return *database.query_first<std::uint32_t>(
            fmt::format("SELECT count(*) FROM {} WHERE project_id = ? AND {}", table, condition), id);
    };
    // Also those that lie in the trash alone.
    return {.pieces = count("content_pieces"),
            .scripts = count("scripts",
                             fmt::format("id NOT IN (SELECT script_id FROM content_pieces WHERE script_id IS "
                                         "NOT NULL AND {})",
                                         IS_PUBLICATION)),
            .sessions = count("recording_sessions"),
            .decks = count("decks")};
}

// Looks at the top level alone: what lies inside one of the known folders isn't examined. A hidden
// directory counts as foreign unless FOLDERS lists it. A folder that can't be read throws instead
// of passing.
bool holds_project_only(const std::string& id, const std::filesystem::path& folder)
{
    return projects::project_of_folder(folder) == id &&
           std::ranges::all_of(std::filesystem::directory_iterator(folder), [](const auto& entry) {
               const std::string name = entry.path().filename();
               // The desktop leaves hidden files everywhere.
               return (name.starts_with('.') && entry.is_regular_file()) ||
                      std::ranges::find(projects::FOLDERS, name) != std::end(projects::FOLDERS);
           });
}

// Deletes nothing that could be anybody else's.
std::filesystem::path folder_to_delete(AppContext& context, const TrashedProject& project)
{
    // The checks below compare this path, and the purge renames this one rather than root_dir as
    // stored.
    const auto folder = context.folders.authorize_path(project.root_dir);
    const auto refuse = [](std::string message) {
        throw AppError(ErrorCode::PERMISSION_DENIED, std::move(message))
            .with_recovery(
                "Borra la carpeta tú mismo, con el gestor de archivos, y vuelve a intentarlo aquí.");
    };
    const auto all_projects = context.folders.authorize_path(context.paths.projects_dir);
    // What else lies in the data folder is the program's own: copies, models, the author's fonts.
    const bool is_of_program = is_within(folder, context.folders.authorize_path(context.paths.root)) &&
                               !is_within(folder, all_projects);
    // With projects under data/projects, data/models is refused by the first test and the parent
    // of data by the second. Without the second, a project set to a folder high up would take all
    // the others with it.
    if (is_of_program || is_within(all_projects, folder))
        refuse("La carpeta del proyecto coincide con una carpeta raíz; no se elimina.");
    // Whoever has linked a folder has chosen it, and that may have been one that he has for other things too.
    const auto roots = context.folders.allowed_roots();
    // A root inside the project's folder brings on the check of its contents. A project that
    // merely lies somewhere below a root isn't put to it.
    if (std::ranges::any_of(roots, [&](const auto& root) { return is_within(root, folder); }) &&
        !holds_project_only(project.id, folder))
        throw AppError(ErrorCode::PERMISSION_DENIED,
                       "La carpeta del proyecto tiene también otras cosas; no se elimina.")
            .with_recovery("Saca de ella lo que no sea del proyecto y vuelve a intentarlo.");
    if (copy_around(folder))
        refuse("La carpeta del proyecto es parte de una copia de seguridad; no se elimina.");
    if (const auto other = other_project_there(context, project.id, folder, true))
        refuse(fmt::format("La carpeta del proyecto contiene archivos de «{}»; no se elimina.", *other));
    return folder;
}

// Where a project's folder waits until its records are gone.
std::filesystem::path departing_folder(const TrashedProject& project)
{
    // Beside the original, so that the move stays a rename and copies nothing. The name needs no
    // more than the row: root_dir /v/Charla with id 7 gives /v/.7.
    return std::filesystem::path(project.root_dir).parent_path() / fmt::format(".{}", project.id);
}

// Of a project whose records have stayed.
void put_back(const TrashedProject& project)
{
    // If nothing waits under the hidden name, the rename fails and the error is dropped, so this
    // may be called for a project that was never being purged. A folder that already stands at
    // root_dir is left as it is.
    std::error_code ignored;
    if (!std::filesystem::exists(project.root_dir, ignored))
        std::filesystem::rename(departing_folder(project), project.root_dir, ignored);
}

}

std::vector<TrashedProject> trashed_projects(AppContext& context)
{
    // The id decides between equal dates, so the order stays the same from call to call.
    auto projects = context.database.query<TrashedProject>(TRASHED + " ORDER BY deleted_at DESC, id DESC");
    for (TrashedProject& project : projects) {
        // These fields aren't stored: they are worked out anew for each listing, because the disk
        // can change without the database.
        project.root_present = projects::is_own_folder(project.id, project.root_dir);
        project.incomplete_recordings = count_incomplete_recordings(context, project.id);
        project.recordings_elsewhere = recordings_elsewhere(context, project.id, project.root_dir);
        project.contents = contents_of(context, project.id);
        project.used_elsewhere = used_elsewhere(context, project.id);
    }
    return projects;
}

ProjectDeleteResult delete_project(AppContext& context, const ProjectDeleteArgs& args)
{
    const Project project = projects::get(context, args.id);
    if (!is_same_name(args.confirm_name, project.name))
        throw AppError::invalid_input("El nombre escrito no coincide con el del proyecto.")
            .with_recovery("Escribe el nombre exacto del proyecto para confirmar.");
    // Measured before the transaction opens, so that it isn't held while the disk is walked.
    const FolderUsage originals = measure_folder(std::filesystem::path(project.root_dir) / "originales");
    // Decides about the note alone; a project with missing files goes into the trash as well.
    const bool is_whole = projects::is_own_folder(project.id, project.root_dir) &&
                          count_incomplete_recordings(context, project.id) == 0;
    context.database.write([&](Transaction& transaction) {
        // Any recording stands in the way, also that of another project.
        if (context.recording_active)
            throw AppError::conflict("Hay una grabación en curso. Detenla antes de borrar proyectos.");
        // The result is dropped. What counts is that this fails, and the transaction with it, if
        // the project has gone since it was read above.
        projects::get(transaction, project.id);
        set_deleted(context, transaction, project.id, now_rfc3339());
        audit::record(transaction, {.kind = AuditKind::PROJECT_DELETED,
                                    .project_id = project.id,
                                    .subject = "project:" + project.id,
                                    .detail = {{"logical", true},
                                               {"originals_kept", originals.files},
                                               {"bytes_kept", originals.bytes}}});
    });
    return {.project_id = project.id,
            .root_dir = project.root_dir,
            .originals_bytes_kept = originals.bytes,
            .note =
                is_whole
                    ? "El proyecto está en la papelera. Sus grabaciones originales y demás archivos siguen "
                      "intactos en disco y puedes restaurarlo."
                    : "El proyecto está en la papelera y puedes restaurarlo. Vellamor no ha borrado ningún "
                      "archivo, pero ahora mismo no los encuentra todos en el disco."};
}

Project undelete_project(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        // Perhaps this one's files.
        if (context.undisturbed)
            throw AppError::conflict("Vellamor está borrando o sustituyendo archivos.")
                .with_recovery("Vuelve a intentarlo cuando termine.");
        // Looked up for its throw: an id that isn't in the trash ends here, before anything is
        // written.
        find_trashed(transaction, args.id);
        set_deleted(context, transaction, args.id, {});
        return projects::get(transaction, args.id);
    });
}

PurgeResult purge_project(AppContext& context, const ProjectPurgeArgs& args)
{
    // A first reading, for the confirmation alone. It is read again once other work is held off.
    TrashedProject project = find_trashed(context, args.id);
    // Who was shown that the folder is away deletes no originals, and isn't asked to say so.
    const bool deletes_originals = args.root_present.value_or(true);
    if (!is_same_name(args.confirm_name, project.name) ||
        (deletes_originals && text::trim(args.confirm_phrase) != PURGE_PHRASE))
        throw AppError::invalid_input("La confirmación no coincide.")
            .with_recovery(
                fmt::format("Escribe el nombre del proyecto y la frase «{}». Esta acción no se puede "
                            "deshacer.",
                            PURGE_PHRASE));
    const AppError busy = AppError::conflict("Hay una grabación o tareas en curso. Espera a que terminen.");
    // Lives until the function returns, the deletion of the files included. In a narrower scope, a
    // recording or a job could start while they are still going.
    const UndisturbedWork alone(context, {.recording = busy, .jobs = busy});
    // It may have been restored or moved until now. From now on it stays as it is.
    project = find_trashed(context, args.id);
    const bool is_there = projects::is_own_folder(project.id, project.root_dir);
    // A missing root_present is compared with is_there itself and passes. If the folder was
    // confirmed as away but is back, going on would delete originals that nobody was told about.
    if (args.root_present.value_or(is_there) != is_there)
        throw AppError::conflict(is_there ? "La carpeta del proyecto vuelve a estar en el disco."
                                          : "La carpeta del proyecto ya no está en el disco.")
            .with_recovery("Mira otra vez qué se borra y qué se queda, y confírmalo de nuevo.");

    // The copies come from the folder that is about to go.
    const FinishMove leave = leave_behind(context, project.id);
    FolderUsage removed;
    if (is_there) {
        const auto folder = folder_to_delete(context, project);
        // Audit entry and result need these figures, and after the rename the old path leads
        // nowhere.
        removed = measure_folder(folder);
        // Still outside the transaction: if this throws, the project's row is untouched and the
        // folder has its old name.
        std::filesystem::rename(folder, departing_folder(project));
    }
    // No file goes before the records have: whatever is cut off here leaves the project whole or gone.
    std::optional<UnfinishedFolder> going;
    try {
        context.database.write([&](Transaction& transaction) {
            // Finishes what leave_behind prepared, in the same transaction as the removal of the
            // records, so that a rollback takes back both.
            leave(transaction);
            store::remove<Project>(context, transaction, project.id);
            audit::record(
                transaction,
                {.kind = AuditKind::ORIGINAL_DELETED,
                 .subject = "project:" + project.id,
                 .detail = {{"files", removed.files}, {"bytes", removed.bytes}, {"explicit", true}}});
            // Made inside the transaction but kept in a variable outside it, because its path is
            // needed after the commit.
            going.emplace(context, transaction, departing_folder(project));
        });
    } catch (...) {
        // The records are still there after the rollback, so the folder has to return to the place
        // that root_dir names.
        put_back(project);
        throw;
    }
    // Comes after the commit, so a failure here no longer brings the project back. Where no folder
    // was there, remove_all finds nothing and doesn't throw for that.
    std::filesystem::remove_all(going->path);
    return {.files_removed = removed.files, .bytes_freed = removed.bytes};
}

void put_back_after_kill(AppContext& context)
{
    // A row still in the trash means that the purge didn't commit, so its folder goes back. After
    // a commit the row is gone and the waiting folder isn't touched here. This mustn't run beside
    // a purge, whose folder it would rename back.
    for (const TrashedProject& project : context.database.query<TrashedProject>(TRASHED))
        put_back(project);
}

}
