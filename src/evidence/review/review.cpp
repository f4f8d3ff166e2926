/*
 * Runs the review of a single piece: one call brings its claims up to date, the other stores a
 * decision about one finding and hands back the review in which that decision already counts.
 */
#include "evidence/review/review.h"

#include "domain/records/arguments.h"
#include "evidence/review/piece_findings.h"
#include "evidence/review/reviewing.h"

namespace vellamor::evidence
{

PieceReview review_piece(const SigningKeys& keys, const PieceArg& args)
{
    return review_now(keys, args.piece_id, ClaimsWork::BRING_UP_TO_DATE).result;
}

PieceReview resolve_piece_finding(const SigningKeys& keys, const PieceFindingResolveArgs& args)
{
    return with_review(
        keys, args.piece_id, ClaimsWork::JUDGE,
        [](Transaction&, const Reviewed& reviewed) { return reviewed.result; },
        [&](Transaction& transaction) {
            decide_piece_finding(transaction, args.piece_id, args.finding_id, args.resolved, args.note);
        });
}

}
