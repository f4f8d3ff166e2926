#pragma once

#include "core/context.h"
#include "domain/records/pieces.h"
#include "domain/records/reviews.h"

namespace vellamor
{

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
