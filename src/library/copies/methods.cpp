#include "library/copies/methods.h"

#include "core/text.h"
#include "domain/projects.h"
#include "library/archive/project_folders.h"
#include "library/copies/checking.h"
#include "library/copies/fetching.h"
#include "library/copies/making.h"
#include "library/copies/restoring.h"

namespace vellamor::library
{

namespace
{

constexpr JobKind<BackupCreateArgs, BackupSummary> BACKUP = {"library.backup", JobClass::LIGHT};

Job request_copy(AppContext& context, const BackupCreateArgs& args)
{
    if (const std::string wanted(text::trim(args.dest_dir.value_or("")));
        !wanted.empty() && !is_folder(context.folders.authorize_path(wanted)))
        throw AppError::invalid_input("La carpeta de destino no existe.");
    return context.jobs.enqueue(
        BACKUP,
        {.title = args.include_media ? "Copia de seguridad completa" : "Copia de seguridad de la biblioteca",
         .subject = "backup"},
        args);
}

constexpr JobKind<ProjectFetchArgs, ProjectFetchResult> FETCH = {"library.project_fetch", JobClass::LIGHT};

Job request_files(AppContext& context, const ProjectFetchArgs& args)
{
    const Project project = projects::get(context, args.id);
    return context.jobs.enqueue(FETCH,
                                {.title = fmt::format("Recuperar los archivos de «{}»", project.name),
                                 .project_id = project.id,
                                 .subject = project.id},
                                args);
}

struct BackupDirArg {
    std::string dir;
};
RECORD(BackupDirArg, dir)

}

void register_copies(AppContext& context, Router& router)
{
    context.jobs.add(BACKUP, [](AppContext& context, const JobHandle& job, const BackupCreateArgs& args) {
        return make_copy(context, args, "copia", job);
    });
    router.add("library.backup_create", request_copy);
    router.add("library.backups", list_copies);

    router.add("library.backup_verify", [](AppContext& context, const BackupDirArg& args) {
        const auto folder = context.folders.authorize_path(args.dir);
        return check_copy(context, folder, read_manifest(context, folder), context.closing);
    });
    // The copy that a folder lies in, of which nobody may make his working folder.
    router.add("library.copy_around", [](AppContext& context, const BackupDirArg& args) {
        const auto copy = copy_around(context.folders.authorize_path(args.dir));
        return copy ? std::optional(text::valid_utf8(copy->string())) : std::nullopt;
    });
    context.jobs.add(FETCH, fetch_files);
    router.add("library.project_fetch", request_files);
    router.add("library.backup_restore", [](AppContext& context, const BackupRestoreArgs& args) {
        return restore_copy(context, args, context.closing);
    });
}

}
