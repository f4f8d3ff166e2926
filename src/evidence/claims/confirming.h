#pragma once

#include "core/context.h"
#include "core/error.h"
#include "domain/records/claims.h"

namespace vellamor::evidence
{

class Judge;

struct ClaimConfirmArgs {
    std::string claim_id;
    bool confirmed = false;
    std::string reviewer_name;
    std::string note;
    // When the claim that the reviewer has before him was changed last. One that has become another is not
    // confirmed.
    std::optional<std::string> seen_at;
};
RECORD(ClaimConfirmArgs, claim_id, confirmed, DEFAULTED(reviewer_name), DEFAULTED(note), seen_at)

struct ClaimFindingResolveArgs {
    std::string claim_id;
    std::string finding_id;
    bool resolved = false;
    std::string note;
};
RECORD(ClaimFindingResolveArgs, claim_id, finding_id, resolved, DEFAULTED(note))

// Fails while a finding stands in the way. Counts until the sentence, its kind or its evidence changes.
Claim confirm_claim(AppContext& context, const ClaimConfirmArgs& args);
// The same in a transaction. Says what stands in the way, if anything does.
std::optional<AppError> confirm(Transaction& transaction, Judge& judge, Claim& claim,
                                const ClaimConfirmArgs& args);
AppError changed_claim();
// With a note that says why.
Claim resolve_finding(AppContext& context, const ClaimFindingResolveArgs& args);

}
