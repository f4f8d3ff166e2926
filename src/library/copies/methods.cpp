#include "library/copies/methods.h"

#include "core/text.h"
#include "library/archive/project_folders.h"
#include "library/copies/checking.h"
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
    router.add("library.backup_restore", [](AppContext& context, const BackupRestoreArgs& args) {
        return restore_copy(context, args, context.closing);
    });
}

}
