#pragma once

#include "domain/records/frame.h"
#include "domain/records/pieces.h"
#include "domain/records/reviews.h"
#include "domain/records/sources.h"

namespace vellamor
{

CHOICE(ClaimKind, FACTUAL, INTERPRETATION, OPINION, RECOMMENDATION)
CHOICE(EvidenceRelation, SUPPORTS, PARTIALLY_SUPPORTS, CONTRADICTS, CONTEXT)
CHOICE(SpanLocation, TITLE, ABSTRACT, FULL_TEXT)

struct ClaimStructure {
    std::optional<std::string> population;
    std::optional<std::string> intervention;
    std::optional<std::string> comparator;
    std::optional<std::string> outcome;
    std::optional<std::string> absolute_effect;
    std::optional<std::string> relative_effect;
    std::optional<std::string> timeframe;
    std::optional<std::string> uncertainty;
};
RECORD(ClaimStructure, population, intervention, comparator, outcome, absolute_effect, relative_effect,
       timeframe, uncertainty)

struct ClaimLink {
    std::string source_id;
    std::optional<std::string> evidence_span_id;
    EvidenceRelation relation{};
    std::uint32_t source_version = 0;
};
RECORD(ClaimLink, source_id, evidence_span_id, relation, source_version)

// One statement of a piece that has to be backed before the piece is signed.
struct Claim {
    std::string id;
    std::optional<std::string> piece_id;
    std::optional<std::string> script_id;
    std::optional<std::string> script_block_id;
    std::optional<TimeRange> media_time_range;
    std::optional<std::string> session_id;
    std::string text;
    ClaimKind kind{};
    ClaimStructure structure;
    EvidenceType evidence_type = EvidenceType::UNKNOWN;
    std::vector<ClaimLink> links;
    ReviewStatus status{};
    ValidationLevel validation_level{};
    std::vector<ReviewFinding> findings;
    bool needs_rereview = false;
    std::optional<std::string> reviewed_fingerprint;
    std::string created_at;
    std::string updated_at;
};
RECORD(Claim, id, piece_id, script_id, script_block_id, media_time_range, session_id, text, kind, structure,
       evidence_type, links, status, validation_level, findings, needs_rereview, reviewed_fingerprint,
       created_at, updated_at)
DOCUMENT(Claim)

// A quote that was found in its source. The positions count code points and are missing when it stands there
// with other white space.
struct EvidenceSpan {
    std::string id;
    std::string source_id;
    SpanLocation location{};
    std::string quote;
    std::optional<std::uint32_t> char_start;
    std::optional<std::uint32_t> char_end;
    bool quote_verified = false;
    std::string created_at;
};
RECORD(EvidenceSpan, id, source_id, location, quote, char_start, char_end, quote_verified, created_at)
DOCUMENT(EvidenceSpan)

}
