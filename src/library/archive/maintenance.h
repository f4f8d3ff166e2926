#pragma once

#include "core/context.h"
#include "core/router.h"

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

void register_maintenance(Router& router);

}
