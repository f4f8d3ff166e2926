#pragma once

#include "evidence/claims/confirming.h"

// What somebody has confirmed in one piece and finds again in another, with the same sources and passages.
namespace vellamor::evidence
{

struct KnownPassage {
    std::string source_id;
    std::string source_title;
    EvidenceRelation relation{};
    // Empty where the whole source is meant.
    std::string quote;
};
RECORD(KnownPassage, source_id, source_title, relation, quote)

// What he said there to a finding that stands here too.
struct KnownDecision {
    std::string finding_id;
    std::string message;
    std::string note;
};
RECORD(KnownDecision, finding_id, message, note)

struct KnownClaim {
    std::string claim_id;
    std::string text;
    // When it was changed last, for whoever confirms it.
    std::string seen_at;
    // What the piece or the script is called in which it was confirmed.
    std::string place;
    std::vector<KnownPassage> passages;
    std::vector<KnownDecision> decisions;
};
RECORD(KnownClaim, claim_id, text, seen_at, place, passages, decisions)

struct KnownClaimsArgs {
    std::string piece_id;
};
RECORD(KnownClaimsArgs, piece_id)

// Of those in the piece that nobody has confirmed here yet. Where another finding is open, it isn't the same.
std::vector<KnownClaim> known_claims(AppContext& context, const KnownClaimsArgs& args);

struct KnownClaimsConfirmArgs {
    std::string reviewer_name;
    // As the reviewer has them before him.
    std::vector<KnownClaim> claims;
};
RECORD(KnownClaimsConfirmArgs, reviewer_name, claims)

// All of them or none.
std::vector<Claim> confirm_known_claims(AppContext& context, const KnownClaimsConfirmArgs& args);

}
