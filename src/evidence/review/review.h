#pragma once

#include "core/records/arguments.h"
#include "domain/records/arguments.h"
#include "domain/records/claims.h"
#include "evidence/review/signature.h"

namespace vellamor::evidence
{

// How far the claims of a piece can be trusted now, what else stands in its way, and whether its last
// approval still holds.
struct PieceReview {
    // The same as long as the piece and its sources are.
    std::string id;
    std::string piece_id;
    ReviewStatus status{};
    std::vector<Claim> claims;
    // Of all that it rests on, claimed or only cited.
    std::vector<std::string> source_ids;
    std::vector<ReviewFinding> piece_findings;
    // What else keeps it here: a variant that says something else than its original. It ends no approval.
    std::vector<std::string> text_blocking;
    // All that nobody has resolved yet.
    std::uint32_t blocking_count = 0;
    std::uint32_t review_count = 0;
    bool human_approved = false;
    // Nobody can approve it until somebody asks for changes.
    bool is_excluded = false;
    // Whatever was decided in it.
    std::optional<std::string> last_review_event_id;
    std::vector<std::string> limitations;
    std::string generated_at;
};
RECORD(PieceReview, id, piece_id, status, claims, source_ids, piece_findings, text_blocking, blocking_count,
       review_count, human_approved, is_excluded, last_review_event_id, limitations, generated_at)

// Brings the claims up to date first, and stores the piece's new status.
PieceReview review_piece(const SigningKeys& keys, const PieceArg& args);

struct PieceFindingResolveArgs {
    std::string piece_id;
    std::string finding_id;
    bool resolved = false;
    std::string note;
};
RECORD(PieceFindingResolveArgs, piece_id, finding_id, resolved, DEFAULTED(note))

// With a note that says why. What blocks a piece has to be put right.
PieceReview resolve_piece_finding(const SigningKeys& keys, const PieceFindingResolveArgs& args);

}
