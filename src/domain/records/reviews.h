#pragma once

#include "domain/records/pieces.h"

namespace vellamor
{

CHOICE(ReviewSeverity, INFO, REVIEW, BLOCKING)
CHOICE(ReviewDecision, APPROVED, CHANGES_REQUESTED, EXCLUDED)

// What a rule found in a claim or a piece, and what somebody decided about it.
struct ReviewFinding {
    std::string id;
    std::string rule;
    ReviewSeverity severity{};
    std::string message;
    std::optional<std::string> claim_id;
    std::optional<std::string> source_id;
    std::optional<std::string> sentence;
    std::optional<std::string> suggestion;
    std::string detector;
    bool resolved = false;
    std::optional<std::string> resolution_note;
};
RECORD(ReviewFinding, id, rule, severity, message, claim_id, source_id, sentence, suggestion, detector,
       resolved, resolution_note)

struct SourceVersionRef {
    std::string source_id;
    std::uint32_t version = 0;
};
RECORD(SourceVersionRef, source_id, version)

// The signed decision on a whole piece, bound to its content and to the versions of its sources.
struct ReviewEvent {
    std::string id;
    std::string piece_id;
    std::string reviewer_name;
    ReviewDecision decision{};
    std::string note;
    std::vector<SourceVersionRef> source_versions;
    std::string content_hash;
    std::string signature;
    std::string signed_at;
};
RECORD(ReviewEvent, id, piece_id, reviewer_name, decision, note, source_versions, content_hash, signature,
       signed_at)
DOCUMENT(ReviewEvent)

// What the review of a piece allows: nothing while something blocks, and only a working draft while there are
// reasons for that.
struct ExportClearance {
    std::string piece_id;
    ReviewStatus review_status{};
    bool human_approved = false;
    std::vector<std::string> blocking;
    std::vector<std::string> draft_only_reasons;
};
RECORD(ExportClearance, piece_id, review_status, human_approved, blocking, draft_only_reasons)

// What is printed along with a piece.
struct CompanionReferences {
    std::vector<std::string> references;
    std::vector<std::string> coi_statements;
    std::vector<std::string> limitations;
};
RECORD(CompanionReferences, references, coi_statements, limitations)

}
