#pragma once

#include "core/context.h"
#include "domain/records/projects.h"

namespace vellamor::library
{

// A file or folder that the library names and that isn't on the disk.
struct BrokenReference {
    std::string kind;
    std::string entity_id;
    std::string title;
    std::string path;
};
RECORD(BrokenReference, kind, entity_id, title, path)

struct ReconcileResult {
    std::uint32_t assets_checked = 0;
    std::uint32_t assets_missing = 0;
    std::uint32_t assets_restored = 0;
    std::uint32_t sessions_checked = 0;
    std::vector<BrokenReference> broken;
};
RECORD(ReconcileResult, assets_checked, assets_missing, assets_restored, sessions_checked, broken)

// Looks for what the projects name, of one or of all that are not in the trash.
ReconcileResult reconcile(AppContext& context, const std::optional<std::string>& project_id);

struct OptionalProjectArg {
    std::optional<std::string> project_id;
};
RECORD(OptionalProjectArg, project_id)

struct ProjectRelocateArgs {
    std::string id;
    std::string new_root;
    // The user knows that the folder was that of a project of another library.
    bool takes_over = false;
};
RECORD(ProjectRelocateArgs, id, new_root, DEFAULTED(takes_over))

struct CleanupPreviewItem {
    std::string project_id;
    std::string project_name;
    std::int64_t files = 0;
    std::int64_t bytes = 0;
};
RECORD(CleanupPreviewItem, project_id, project_name, files, bytes)

struct CleanupPreview {
    std::vector<CleanupPreviewItem> items;
    std::int64_t cache_files = 0;
    std::int64_t cache_bytes = 0;
    // Recordings whose originals can't be reached now. What is left to watch of them stays.
    std::vector<std::string> kept;
    // Projects whose folder isn't there to be looked at.
    std::vector<std::string> away;
    std::string note =
        "Solo se eliminan copias ligeras y cachés, que se pueden regenerar. Los originales, los "
        "derivados y las exportaciones no se tocan.";
};
RECORD(CleanupPreview, items, cache_files, cache_bytes, kept, away, note)

struct CleanupArgs {
    std::optional<std::string> project_id;
    bool include_cache = false;
};
RECORD(CleanupArgs, project_id, DEFAULTED(include_cache))

struct CleanupResult {
    std::int64_t files_removed = 0;
    std::int64_t bytes_freed = 0;
    std::int64_t originals_touched = 0;
};
RECORD(CleanupResult, files_removed, bytes_freed, originals_touched)

// Whether the folder's mark names a project that this library doesn't know.
bool is_of_other_library(Queries& database, const std::filesystem::path& folder);
Project relocate_project(AppContext& context, const ProjectRelocateArgs& args);
CleanupPreview preview_cleanup(AppContext& context, const OptionalProjectArg& args);
CleanupResult clean_up(AppContext& context, const CleanupArgs& args);

}
