/*
 * Finds claims of a piece that were already confirmed elsewhere with the same evidence, and
 * confirms them here on request. The search judges each unconfirmed claim anew, looks up
 * confirmations by the fingerprint of its evidence and carries over the notes given to the same
 * findings. The result goes to a reviewer and comes back as the argument of the second step, which
 * judges again and refuses whatever has changed since. Both steps run in a write transaction, as
 * judging may save claims.
 */
#include "evidence/claims/known_claims.h"

#include "core/store/store.h"
#include "domain/records/scripts.h"
#include "evidence/claims/findings.h"
#include "evidence/claims/judge.h"
#include "evidence/claims/scopes.h"

#include <algorithm>
#include <map>

namespace vellamor::evidence
{

namespace
{

// Lives for one call: it keeps references to the transaction and to the caller's piece id, so both
// must outlast it.
class Search
{
public:
    Search(AppContext& context, Transaction& transaction, const std::string& piece_id)
        : transaction(transaction), judge(context, transaction), piece_id(piece_id)
    {
    }

    std::vector<KnownClaim> run()
    {
        std::vector<KnownClaim> known;
        for (Claim& claim : claims_of_piece(transaction, find_piece(transaction, piece_id))) {
            if (claim.status == ReviewStatus::VERIFICADO)
                continue;
            // The text is taken before the judgement changes the claim, so that only differences
            // are saved. The search comes afterwards, because it needs the new findings, the new
            // fingerprint and the time of the last change.
            judge.settle(claim, to_json(claim));
            if (auto found = find(claim))
                known.push_back(*std::move(found));
        }
        // Together with what was confirmed in the same place.
        std::ranges::stable_sort(known, {}, &KnownClaim::place);
        return known;
    }

private:
    std::optional<KnownClaim> find(const Claim& claim)
    {
        // The newest confirmation is tried first, and an older one only when that one can't be
        // used. The claim's own confirmations are left out.
        for (const std::string& id : transaction.query<std::string>(
                 "SELECT claim_id FROM evidence_claim_confirmations WHERE fingerprint = ? AND claim_id <> ? "
                 "ORDER BY confirmed_at DESC",
                 judge.fingerprint(claim), claim.id)) {
            // Each step gives nothing when the one before did, so the later ones run only with a
            // stored claim that has a place to name.
            const auto confirmed = store::find<Claim>(transaction, id);
            const auto place = confirmed ? place_of(*confirmed) : std::nullopt;
            const auto decisions = place ? decisions_for(claim, *confirmed) : std::nullopt;
            if (decisions)
                return KnownClaim{.claim_id = claim.id,
                                  .text = claim.text,
                                  .seen_at = claim.updated_at,
                                  .place = *place,
                                  .passages = passages_of(claim),
                                  .decisions = *decisions};
        }
        return std::nullopt;
    }

    std::optional<std::string> place_of(const Claim& confirmed)
    {
        // Another piece is preferred to the script. With neither there is no place to show, and
        // the confirmation is passed over.
        for (const ClaimPlace& place : places_of_claim(transaction, confirmed))
            if (place.piece.id != piece_id)
                return place.piece.title;
        const auto script =
            confirmed.script_id ? store::find<Script>(transaction, *confirmed.script_id) : std::nullopt;
        return script ? std::optional(script->title) : std::nullopt;
    }

    // Nothing when somebody has still to decide something here.
    static std::optional<std::vector<KnownDecision>> decisions_for(const Claim& claim, const Claim& confirmed)
    {
        // An empty list is a valid answer: no finding stands in the way, and the claim is offered
        // without notes. That differs from returning nothing, which drops this confirmation.
        std::vector<KnownDecision> decisions;
        for (const ReviewFinding& finding : claim.findings) {
            if (!is_obstacle(finding))
                continue;
            const auto decided = std::ranges::find_if(confirmed.findings, [&](const ReviewFinding& other) {
                return other.resolved && other.resolution_note && is_same_finding(other, finding);
            });
            // One undecided finding is enough to give up. Of two obstacles with a note for just
            // one, no decisions are returned, not one.
            if (decided == confirmed.findings.end() || !can_be_dismissed(finding))
                return std::nullopt;
            decisions.push_back({finding.id, finding.message, *decided->resolution_note});
        }
        return decisions;
    }

    std::vector<KnownPassage> passages_of(const Claim& claim)
    {
        std::vector<KnownPassage> passages;
        for (const ClaimLink& link : claim.links) {
            // A source or span that isn't stored leaves its text empty; the link is listed all the
            // same.
            const KnownSource* const source = judge.source(link.source_id);
            const auto span = link.evidence_span_id
                                  ? store::find<EvidenceSpan>(transaction, *link.evidence_span_id)
                                  : std::nullopt;
            passages.push_back({.source_id = link.source_id,
                                .source_title = source ? source->record.title : "",
                                .relation = link.relation,
                                .quote = span ? span->quote : ""});
        }
        return passages;
    }

    Transaction& transaction;
    Judge judge;
    const std::string& piece_id;
};

}

std::vector<KnownClaim> known_claims(AppContext& context, const KnownClaimsArgs& args)
{
    return context.database.write(
        [&](Transaction& transaction) { return Search(context, transaction, args.piece_id).run(); });
}

std::vector<Claim> confirm_known_claims(AppContext& context, const KnownClaimsConfirmArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        Judge judge(context, transaction);
        std::vector<Claim> confirmed;
        for (const KnownClaim& known : args.claims) {
            auto claim = store::get<Claim>(transaction, known.claim_id);
            // Judged again, since sources may have changed after the list was shown. Only then
            // does the comparison of times below tell whether the reviewer saw the present state.
            judge.settle(claim, to_json(claim));
            if (claim.updated_at != known.seen_at)
                throw changed_claim();
            for (const KnownDecision& decision : known.decisions) {
                const auto finding =
                    std::ranges::find(claim.findings, decision.finding_id, &ReviewFinding::id);
                // The finding is looked for by its id among those just judged, and must still be
                // one that may be dismissed.
                if (finding == claim.findings.end() || !can_be_dismissed(*finding))
                    throw changed_claim();
                // Entered before confirming, which is handed the claim with these decisions in it.
                finding->resolved = true;
                finding->resolution_note = decision.note;
            }
            // A refusal comes back as a value. It is thrown here so that the claims confirmed
            // before it in the loop don't stand alone.
            if (auto refused =
                    confirm(transaction, judge, claim,
                            {.claim_id = claim.id, .confirmed = true, .reviewer_name = args.reviewer_name}))
                throw *std::move(refused);
            confirmed.push_back(std::move(claim));
        }
        return confirmed;
    });
}

}
