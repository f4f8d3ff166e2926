#pragma once

#include "library/copies/manifest.h"

#include <stop_token>

namespace vellamor::library
{

struct RestoredFiles {
    std::uint32_t copied = 0;
    // Where another file has the name already. It stays.
    std::vector<std::string> conflicts;
};

// Brings back the files of a copy that are missing. A project whose folder is gone gets a new one, and so
// does a recording that lay elsewhere.
RestoredFiles restore_files(AppContext& context, const std::filesystem::path& folder,
                            const BackupManifest& manifest, const std::stop_token& stop);

}
