#include "domain/records/claims.h"

#include "core/store/document_kind.h"
#include "core/text.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const EvidenceSpan*)
{
    static const store::DocumentKind kind = store::describe<EvidenceSpan>({
        .table = "evidence_spans",
        .entity = EntityKind::EVIDENCE_SPAN,
        .plural = "evidence_spans",
        .keys = {"source_id"},
        .called = "pasaje",
        .belongs_to = {{"source_id", EntityKind::SOURCE}},
    });
    return kind;
}

const store::DocumentKind& document_kind(const Claim*)
{
    static const store::DocumentKind kind = store::describe<Claim>({
        .table = "claims",
        .entity = EntityKind::CLAIM,
        .plural = "claims",
        .keys = {"piece_id", "script_id", "session_id", "status"},
        .called = "afirmación",
        .belongs_to = {{"piece_id", EntityKind::PIECE},
                       {"script_id", EntityKind::SCRIPT},
                       {"session_id", EntityKind::SESSION}},
        .details = {{"evidence_claim_confirmations", "claim_id"},
                    {"evidence_deck_claims", "claim_id"},
                    {"evidence_settled_links", "claim_id"},
                    {"evidence_unfound_claims", "claim_id"}},
        .index_entry =
            [](const Claim& claim) {
                return projects::IndexEntry{.title = std::string(text::first_characters(claim.text, 120)),
                                            .body = claim.text,
                                            .project_id = {}};
            },
    });
    return kind;
}

}
