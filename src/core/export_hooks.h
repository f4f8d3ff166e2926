#pragma once

#include "core/context.h"
#include "core/records/pieces.h"

namespace vellamor
{

// Whether a piece may leave the program.
struct ExportClearance {
    std::string piece_id;
    ReviewStatus review_status{};
    // Somebody has signed what the piece holds now.
    bool human_approved = false;
    // Why nothing of it may leave, and why only a working draft may.
    std::vector<std::string> blocking;
    std::vector<std::string> draft_only_reasons;
};
RECORD(ExportClearance, piece_id, review_status, human_approved, blocking, draft_only_reasons)

// What readers are told beside a piece.
struct CompanionReferences {
    std::vector<std::string> references;
    std::vector<std::string> coi_statements;
    std::vector<std::string> limitations;
};
RECORD(CompanionReferences, references, coi_statements, limitations)

// Offered by the component that reviews pieces, to all that let them leave.
class EvidenceExportHooks
{
public:
    virtual ~EvidenceExportHooks() = default;

    virtual ExportClearance export_clearance(const std::string& piece_id) = 0;
    virtual CompanionReferences companion_references(const std::string& piece_id) = 0;
};

// What the review says of the piece. Where nobody can review it, it leaves as a working draft only.
ExportClearance review_clearance(AppContext& context, const ContentPiece& piece);

}
