#pragma once

#include "core/context.h"
#include "domain/records/orcid.h"

namespace vellamor::editorial
{

struct ProfileSaveArgs {
    BrandProfile profile;
    // As it was when the author began to change it: what others have changed since stays.
    std::optional<BrandProfile> before;
};
RECORD(ProfileSaveArgs, profile, before)

BrandProfile save_profile(AppContext& context, const ProfileSaveArgs& args);

struct ApplyOrcidArgs {
    OrcidImport import_;
    bool apply_name = false;
    bool apply_affiliations = false;
};
RECORD(ApplyOrcidArgs, import_, apply_name, apply_affiliations)

struct OrcidApplyResult {
    BrandProfile profile;
    std::uint32_t affiliations_added = 0;
    std::uint32_t works_available = 0;
};
RECORD(OrcidApplyResult, profile, affiliations_added, works_available)

// Takes into the profile what the author has chosen of his public record.
OrcidApplyResult apply_orcid(AppContext& context, const ApplyOrcidArgs& args);

}
