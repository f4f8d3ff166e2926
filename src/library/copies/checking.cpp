#include "library/copies/checking.h"

#include "core/error.h"
#include "core/hash.h"
#include "core/text.h"

#include <fcntl.h>

#include <algorithm>

namespace vellamor::library
{

namespace
{

void check_file(const std::filesystem::path& folder, const BackupFile& file, const std::stop_token& stop,
                BackupVerifyResult& result)
{
    ++result.files_checked;
    if (!is_plain_path(file.rel) || (file.own_name && !is_plain_path(*file.own_name))) {
        result.mismatched.push_back(file.rel);
        return;
    }
    std::error_code unreachable;
    if (std::filesystem::symlink_status(folder / file.rel, unreachable).type() !=
        std::filesystem::file_type::regular)
        result.missing.push_back(file.rel);
    else if (sha256_file(FileHandle(folder / file.rel, O_RDONLY | O_NOFOLLOW), stop) != file.sha256)
        result.mismatched.push_back(file.rel);
}

std::string_view note_for(const BackupVerifyResult& result, const BackupManifest& manifest)
{
    if (!result.passed)
        return "A la copia le faltan archivos, o alguno ha cambiado desde que se hizo. No se puede "
               "restaurar.";
    if (!result.schema_compatible)
        return "La copia está intacta, pero la hizo otra versión de Vellamor y no se puede restaurar desde "
               "aquí.";
    if (!manifest.missing.empty())
        return "La copia está como se hizo, pero ya entonces le faltaba algo.";
    if (!manifest.include_media)
        return "La copia está intacta. Es de la biblioteca: no contiene las grabaciones ni los demás "
               "archivos "
               "de los proyectos.";
    return "La copia está intacta: no falta ni ha cambiado ningún archivo.";
}

}

BackupVerifyResult check_copy(AppContext& context, const std::filesystem::path& folder,
                              const BackupManifest& manifest, const std::stop_token& stop)
{
    BackupVerifyResult result = {.dir = text::valid_utf8(folder.string())};
    check_file(folder, manifest.database, stop, result);
    for (const BackupFile& file : manifest.files) {
        if (stop.stop_requested())
            throw AppError::cancelled();
        check_file(folder, file, stop, result);
    }
    result.passed = result.missing.empty() && result.mismatched.empty();
    // What an earlier version made is brought up to date on its way.
    const auto known = applied_migrations(context.database);
    result.schema_compatible = std::ranges::all_of(manifest.migrations, [&](std::int64_t version) {
        return std::ranges::binary_search(known, version);
    });
    result.note = note_for(result, manifest);
    result.copy = summarize(folder, manifest);
    return result;
}

}
