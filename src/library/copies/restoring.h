#pragma once

#include "library/archive/maintenance.h"

#include <stop_token>

namespace vellamor::library
{

struct BackupRestoreArgs {
    std::string dir;
    bool restore_media = false;
    std::string confirm;
};
RECORD(BackupRestoreArgs, dir, DEFAULTED(restore_media), confirm)

struct BackupRestoreResult {
    std::string safety_backup_dir;
    std::uint32_t tables_restored = 0;
    std::int64_t rows_restored = 0;
    std::uint32_t media_files_copied = 0;
    std::vector<std::string> media_conflicts;
    std::vector<BrokenReference> broken;
    // Pieces whose approval was signed on another computer. Nothing when that can't be told.
    std::optional<std::uint32_t> to_sign_again;
    // What the copy had set otherwise, and stays as it is here.
    std::vector<std::string> other_settings;
};
RECORD(BackupRestoreResult, safety_backup_dir, tables_restored, rows_restored, media_files_copied,
       media_conflicts, broken, to_sign_again, other_settings)

// Puts the library of a copy in the place of this one, of which a copy is kept. Files that are there stay.
BackupRestoreResult restore_copy(AppContext& context, const BackupRestoreArgs& args,
                                 const std::stop_token& stop);

}
