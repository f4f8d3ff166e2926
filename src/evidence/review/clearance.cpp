/*
 * Tells an export what stands in its way: reasons that block it, and reasons that allow no more
 * than a draft. Clearance is the service that answers, each time from a review made for that call.
 * clearance_of then fills both lists in turn, from open findings, from what approval still lacks,
 * and from personal data seen in videos already exported. The same service hands out the
 * references, interests and limitations that go with a piece.
 */
#include "evidence/review/clearance.h"

#include "core/text.h"
#include "domain/services/export_hooks.h"
#include "domain/shown_data.h"
#include "domain/wording.h"
#include "evidence/review/reviewing.h"

namespace vellamor::evidence
{

namespace
{

void add_open_findings(const Reviewed& reviewed, ExportClearance& clearance)
{
    // A resolved finding no longer blocks, and one of lower severity never does here.
    const auto is_blocking = [](const ReviewFinding& finding) {
        return !finding.resolved && finding.severity == ReviewSeverity::BLOCKING;
    };
    for (const ReviewFinding& finding : reviewed.result.piece_findings)
        if (is_blocking(finding))
            clearance.blocking.push_back(finding.message);
    // These are taken over without a filter, as they are already plain messages that block.
    std::ranges::copy(reviewed.result.text_blocking, std::back_inserter(clearance.blocking));
    // A message about a claim says little without it, so the claim's first 80 characters are put
    // in front.
    for (const Claim& claim : reviewed.result.claims)
        for (const ReviewFinding& finding : claim.findings)
            if (is_blocking(finding))
                clearance.blocking.push_back(
                    fmt::format("«{}»: {}", text::first_characters(claim.text, 80), finding.message));
}

void add_what_lacks_for_approval(const Reviewed& reviewed, std::vector<std::string>& reasons)
{
    const PieceReview& review = reviewed.result;
    reasons.insert(reasons.end(), reviewed.deck_notices.begin(), reviewed.deck_notices.end());
    // Every status except VERIFICADO counts as unconfirmed: of three claims with one verified, two
    // are reported. At zero no reason is added.
    const auto unconfirmed = std::ranges::count_if(
        review.claims, [](const Claim& claim) { return claim.status != ReviewStatus::VERIFICADO; });
    if (unconfirmed > 0)
        reasons.push_back(
            wording::count(unconfirmed, "afirmación sin confirmar.", "afirmaciones sin confirmar."));
    if (review.review_count > 0)
        reasons.push_back(
            wording::count(review.review_count, "hallazgo por revisar.", "hallazgos por revisar."));
}

// What was cut out or masked since then would be gone from the next video, which is the only way to show it.
void add_seen_in_exports(Queries& database, const Reviewed& reviewed, ExportClearance& clearance)
{
    // What is still shown is judged against the edit, so a piece without one has nothing to look
    // at here.
    if (!reviewed.content.edl)
        return;
    // The findings are looked up under clearance.piece_id, which must therefore be set before this
    // runs.
    ShownData shown(database, *reviewed.content.edl);
    unsigned critical = 0;
    unsigned others = 0;
    // The id may also bring findings about other things than an export; the subject type sorts
    // them out. Each one still open goes into exactly one of the two counts.
    for (const PrivacyFinding& finding :
         store::list_by<PrivacyFinding>(database, "subject_id", clearance.piece_id))
        if (finding.subject_type == "export" && shown.is_open(finding))
            ++(finding.severity == PrivacySeverity::CRITICAL ? critical : others);
    // Critical data blocks the export, in a single message however many there are. The rest only
    // limits it to a draft.
    if (critical > 0)
        clearance.blocking.push_back(fmt::format(
            "En el vídeo exportado hay {} a la vista. Decide cada uno en los avisos del reescaneo: "
            "taparlo, decir que no es un dato personal o asumir el riesgo.",
            wording::critical_data(critical)));
    if (others > 0)
        clearance.draft_only_reasons.push_back(wording::count(
            others, "aviso del reescaneo del vídeo exportado sin decidir (se resuelve en esta pantalla).",
            "avisos del reescaneo del vídeo exportado sin decidir (se resuelven en esta pantalla)."));
}

ExportClearance clearance_of(Transaction& transaction, const Reviewed& reviewed)
{
    // Starts with the piece's id, which add_seen_in_exports needs for its search.
    ExportClearance clearance = {.piece_id = reviewed.content.piece.id,
                                 .review_status = reviewed.result.status,
                                 .human_approved = reviewed.result.human_approved};
    // Added whether or not somebody has approved the piece: approval only spares it the reasons
    // about approval itself.
    add_open_findings(reviewed, clearance);
    if (!clearance.human_approved)
        add_what_lacks_for_approval(reviewed, clearance.draft_only_reasons);
    add_seen_in_exports(transaction, reviewed, clearance);
    return clearance;
}

class Clearance final : public EvidenceExportHooks
{
public:
    // Shares the keys, so they stay alive as long as the service does.
    explicit Clearance(std::shared_ptr<const SigningKeys> keys) : keys(std::move(keys)) {}

    ExportClearance export_clearance(const std::string& piece_id, const LookBeside& look) override
    {
        return with_review(*keys, piece_id, ClaimsWork::BRING_UP_TO_DATE,
                           [&](Transaction& transaction, const Reviewed& reviewed) {
                               // The caller's own look runs in the same transaction as the review,
                               // and before the answer is built, so both rest on the same state.
                               // It may be empty.
                               if (look)
                                   look(transaction);
                               return clearance_of(transaction, reviewed);
                           });
    }

    ReviewedReferences companion_references(const std::string& piece_id) override
    {
        // The approval goes along with the texts, so that the caller can tell references of an
        // approved piece from those of one still open.
        const Reviewed reviewed = review_now(*keys, piece_id, ClaimsWork::JUDGE);
        return {companions_of(reviewed), reviewed.result.human_approved};
    }

private:
    const std::shared_ptr<const SigningKeys> keys;
};

}

void offer_clearance(const std::shared_ptr<const SigningKeys>& keys)
{
    keys->context.services.provide<EvidenceExportHooks>(std::make_shared<Clearance>(keys));
}

CompanionReferences companions_of(const Reviewed& reviewed)
{
    // The references are filled in below, because only their text is handed on, without the id of
    // the source, in the order in which the review has them.
    CompanionReferences companions = {.references = {},
                                      .coi_statements = reviewed.companions.interests,
                                      .limitations = reviewed.result.limitations};
    std::ranges::transform(reviewed.companions.references, std::back_inserter(companions.references),
                           &PrintedReference::text);
    return companions;
}

}
