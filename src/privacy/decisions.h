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

struct FindingsResolveArgs {
    std::vector<std::string> ids;
    FindingResolution resolution{};
    std::optional<std::string> note;
};
RECORD(FindingsResolveArgs, ids, resolution, note)

// What the user makes of a finding. A false positive is one wherever the same data was found, and stays one
// in later scans; an accepted risk holds for its subject only.
PrivacyFinding resolve_finding(AppContext& context, ResolutionMemory& memory, const FindingResolveArgs& args);
// The same for several, all or none. Returns them in the same order.
std::vector<PrivacyFinding> resolve_findings(AppContext& context, ResolutionMemory& memory,
                                             const FindingsResolveArgs& args);

}
