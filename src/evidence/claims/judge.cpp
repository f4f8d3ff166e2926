#include "evidence/claims/judge.h"

#include "core/store/store.h"
#include "core/time.h"
#include "evidence/claims/decisions.h"

namespace vellamor::evidence
{

Judge::Judge(AppContext& context, Transaction& transaction) : context(context), transaction(transaction)
{
    constexpr std::int64_t MOST_DISCLOSURES = 1000;
    evidence.disclosures = store::list_recent<ConflictDisclosure>(transaction, MOST_DISCLOSURES);
}

const KnownSource* Judge::source(const std::string& id)
{
    if (const auto known = evidence.sources.find(id); known != evidence.sources.end())
        return &known->second;
    auto source = store::find<SourceRecord>(transaction, id);
    if (!source)
        return nullptr;
    SourceTexts texts = source_texts(transaction, *source);
    auto note = transaction.query_first<std::string>("SELECT validation_note FROM evidence_source_meta WHERE "
                                                     "source_id = ? AND validation_note IS NOT NULL",
                                                     id);
    const auto added =
        evidence.sources.try_emplace(id, *std::move(source), std::move(texts), std::move(note).value_or(""));
    return &added.first->second;
}

void Judge::judge(Claim& claim)
{
    read_evidence(claim);
    apply_rules(claim, evidence);
}

void Judge::settle(Claim& claim, const std::string& stored)
{
    judge(claim);
    if (to_json(claim) == stored)
        return;
    claim.updated_at = now_rfc3339();
    store::save(context, transaction, claim);
}

ValidationLevel Judge::level_without_confirmation(Claim claim)
{
    read_evidence(claim);
    evidence.confirmed_fingerprint.reset();
    apply_rules(claim, evidence);
    return claim.validation_level;
}

std::string Judge::fingerprint(const Claim& claim) const
{
    return claim_fingerprint(claim, evidence);
}

void Judge::read_evidence(const Claim& claim)
{
    for (const ClaimLink& link : claim.links) {
        source(link.source_id);
        if (link.evidence_span_id && !evidence.spans.contains(*link.evidence_span_id))
            if (auto span = store::find<EvidenceSpan>(transaction, *link.evidence_span_id))
                evidence.spans.emplace(*link.evidence_span_id, *std::move(span));
    }
    evidence.has_lost_its_source = has_lost_its_source(transaction, claim.id);
    evidence.confirmed_fingerprint = transaction.query_first<std::string>(
        "SELECT fingerprint FROM evidence_claim_confirmations WHERE claim_id = ?", claim.id);
}

}
