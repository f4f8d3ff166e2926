#pragma once

#include "domain/records/frame.h"
#include "domain/records/pieces.h"

namespace vellamor
{

// The words of a recording that a proposal rests on.
struct ProvenanceSpan {
    TimeRange range;
    std::string text;
    std::optional<std::string> clip_candidate_id;
    std::vector<std::string> transcript_segment_ids;
};
RECORD(ProvenanceSpan, range, text, clip_candidate_id, transcript_segment_ids)

// A piece that could be made out of a recording. Status and piece are those of its row in the database; the
// document keeps what they were when it was proposed.
struct DerivedProposal {
    std::string id;
    std::string session_id;
    PieceKind kind{};
    std::string title;
    std::vector<std::string> body;
    std::vector<ProvenanceSpan> provenance;
    std::vector<std::string> source_ids;
    std::vector<std::string> claim_ids;
    std::vector<std::string> coi_statements;
    std::vector<std::string> uncertainty_statements;
    std::vector<std::string> warnings;
    std::string rationale;
    std::string status;
    std::optional<std::string> piece_id;
    std::optional<std::uint32_t> char_limit;
};
RECORD(DerivedProposal, id, session_id, kind, title, body, provenance, source_ids, claim_ids, coi_statements,
       uncertainty_statements, warnings, rationale, status, piece_id, char_limit)

}
