#pragma once

#include "core/context.h"
#include "domain/records/privacy.h"
#include "privacy/resolution_memory.h"

namespace vellamor::privacy
{

struct FindingResolveArgs {
    std::string id;
    FindingResolution resolution{};
    std::optional<std::string> note;
};
RECORD(FindingResolveArgs, id, resolution, note)

// What the user makes of a finding. A false positive is one wherever the same data was found, and stays one
// in later scans; an accepted risk holds for its subject only.
PrivacyFinding resolve_finding(AppContext& context, ResolutionMemory& memory, const FindingResolveArgs& args);

}
