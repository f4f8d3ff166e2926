#pragma once

#include "core/context.h"
#include "domain/records/claims.h"

// What a person changes of a claim. It is judged anew each time.
namespace vellamor::evidence
{

struct ClaimCreateArgs {
    std::string text;
    std::optional<ClaimKind> kind;
    std::optional<std::string> piece_id;
    std::optional<std::string> script_id;
    std::optional<std::string> script_block_id;
};
RECORD(ClaimCreateArgs, text, kind, piece_id, script_id, script_block_id)

struct ClaimPatch {
    std::optional<std::string> text;
    std::optional<ClaimKind> kind;
    std::optional<ClaimStructure> structure;
};
RECORD(ClaimPatch, text, kind, structure)

struct ClaimUpdateArgs {
    std::string id;
    ClaimPatch patch;
};
RECORD(ClaimUpdateArgs, id, patch)

struct ClaimLinkArgs {
    std::string claim_id;
    std::string source_id;
    EvidenceRelation relation{};
    std::optional<std::string> quote;
};
RECORD(ClaimLinkArgs, claim_id, source_id, relation, quote)

struct ClaimUnlinkArgs {
    std::string claim_id;
    std::string source_id;
};
RECORD(ClaimUnlinkArgs, claim_id, source_id)

struct ClaimsDeleteArgs {
    std::vector<std::string> ids;
};
RECORD(ClaimsDeleteArgs, ids)

Claim create_claim(AppContext& context, const ClaimCreateArgs& args);
Claim update_claim(AppContext& context, const ClaimUpdateArgs& args);
// Its sentence makes no claim again as long as it stays the same. Says whether there was one.
bool delete_claim(AppContext& context, const IdArg& args);
// All of them or none. Gives how many there were.
std::int64_t delete_claims(AppContext& context, const ClaimsDeleteArgs& args);
// With a quote only if it stands in the source.
Claim link_claim(AppContext& context, const ClaimLinkArgs& args);
Claim unlink_claim(AppContext& context, const ClaimUnlinkArgs& args);

}
