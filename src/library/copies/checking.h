#pragma once

#include "library/copies/manifest.h"

namespace vellamor::library
{

struct BackupVerifyResult {
    std::string dir;
    bool passed = false;
    std::uint32_t files_checked = 0;
    std::vector<std::string> missing;
    std::vector<std::string> mismatched;
    bool schema_compatible = false;
    std::string note;
    // What a restore needs to know.
    BackupSummary copy;
};
RECORD(BackupVerifyResult, dir, passed, files_checked, missing, mismatched, schema_compatible, note, copy)

// Reads every file of the copy.
BackupVerifyResult check_copy(AppContext& context, const std::filesystem::path& folder,
                              const BackupManifest& manifest, const std::stop_token& stop);

}
