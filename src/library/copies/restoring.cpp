#include "library/copies/restoring.h"

#include "core/audit.h"
#include "core/text.h"
#include "core/undisturbed_work.h"
#include "domain/records/kinds.h"
#include "library/copies/checking.h"
#include "library/copies/making.h"
#include "library/copies/restored_files.h"
#include "library/copies/restored_tables.h"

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
            .with_recovery(
                "Con Vellamor cerrado, sustituye el archivo vellamor.sqlite de la carpeta de datos "
                "por el de la copia y borra los que terminan en «-wal» y «-shm»; las migraciones se "
                "aplican al abrir.");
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

    BackupRestoreResult result = {.safety_backup_dir =
                                      make_copy(context, {}, "previo-restauracion", JobHandle(stop)).dir};
    const RestoredTables tables = restore_tables(context, folder / manifest.database.rel);
    result.tables_restored = tables.tables;
    result.rows_restored = tables.rows;
    context.stored_data_replaced();

    if (args.restore_media && manifest.include_media) {
        RestoredFiles files = restore_files(context, folder, manifest, stop);
        result.media_files_copied = files.copied;
        result.media_conflicts = std::move(files.conflicts);
    }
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
