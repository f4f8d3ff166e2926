#pragma once

#include "domain/records/profiles.h"
#include "evidence/claims/known_source.h"

namespace vellamor::evidence
{

inline constexpr std::string_view TEXT_CHANGED = "CLAIM_TEXT_CHANGED";
inline constexpr std::string_view DEPENDENCY_CHANGED = "DEPENDENCY_CHANGED";
inline constexpr std::string_view NO_EVIDENCE = "NO_EVIDENCE";
inline constexpr std::string_view QUOTE_NOT_IN_SOURCE = "QUOTE_NOT_IN_SOURCE";

// What a claim is judged by.
struct Evidence {
    // By their ids. What a claim links and isn't here is no longer stored.
    std::map<std::string, KnownSource> sources;
    std::map<std::string, EvidenceSpan> spans;
    std::vector<ConflictDisclosure> disclosures;
    // It rested on a retracted one, which somebody has taken off.
    bool has_lost_its_source = false;
    // Of the claim as somebody confirmed it.
    std::optional<std::string> confirmed_fingerprint;
};

// Changes with the sentence, its kind and its evidence, and with nothing else.
std::string claim_fingerprint(const Claim& claim, const Evidence& evidence);

// Gives the claim its findings, and the status and level that follow from them. What a person has decided
// about a finding holds as long as the finding is the same.
void apply_rules(Claim& claim, const Evidence& evidence);

// Why the claim can't be confirmed yet. The page has this rule and the next one too, so as to offer nothing
// that is refused (ui/src/features/claims/claims.ts).
std::vector<std::string> obstacles(const Claim& claim);

// Some findings go only with their cause.
bool can_be_dismissed(const ReviewFinding& finding);

// Says that the sentence of the claim is no longer there.
bool is_text_change(const ReviewFinding& finding);

}
