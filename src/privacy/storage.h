#pragma once

#include "core/context.h"

// How much room the user's work takes, and what of it can go.
namespace vellamor::privacy
{

struct StorageEntry {
    std::string id;
    std::string label;
    std::string path;
    std::int64_t size_bytes = 0;
    std::int64_t files = 0;
    bool clearable = false;
};
RECORD(StorageEntry, id, label, path, size_bytes, files, clearable)

struct StorageReport {
    std::string data_dir;
    std::vector<StorageEntry> entries;
    // -1 when it can't be found out.
    std::int64_t free_bytes = -1;
    std::string encryption_note;
};
RECORD(StorageReport, data_dir, entries, free_bytes, encryption_note)

StorageReport storage_report(AppContext& context);

struct CacheClearResult {
    std::int64_t freed_bytes = 0;
    std::int64_t files_removed = 0;
};
RECORD(CacheClearResult, freed_bytes, files_removed)

// Not while a job may be using what lies there.
CacheClearResult clear_cache(AppContext& context);

}
