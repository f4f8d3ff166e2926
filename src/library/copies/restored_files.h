#pragma once

#include "library/copies/manifest.h"

#include <stop_token>

namespace vellamor::library
{

// Where each project lies on this computer.
std::map<std::string, std::string> project_folders(Queries& database);

// A copy knows the folders of the moment and the computer where it was made. Projects that aren't there, but
// were in another folder before the restore, stay in that one.
void keep_project_folders(AppContext& context, Transaction& transaction,
                          const std::map<std::string, std::string>& before);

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
