#pragma once

#include "core/context.h"
#include "domain/records/pieces.h"
#include "domain/records/reviews.h"

namespace vellamor
{

// Looks at what is to leave in the very transaction in which it is reviewed: a moment later, it may be
// another.
using LookBeside = std::function<void(Transaction&)>;

struct ReviewedReferences {
    CompanionReferences references;
    // Somebody has signed the piece as it is, with these.
    bool are_signed = false;
};

// Offered by the component that reviews pieces, to all that let them leave.
class EvidenceExportHooks
{
public:
    virtual ~EvidenceExportHooks() = default;

    virtual ExportClearance export_clearance(const std::string& piece_id, const LookBeside& look) = 0;
    virtual ReviewedReferences companion_references(const std::string& piece_id) = 0;
};

// What the review says of the piece. Where nobody can review it, it leaves as a working draft only. Whoever
// knows more that stands in its way adds it.
ExportClearance review_clearance(AppContext& context, const ContentPiece& piece, const LookBeside& look = {});

// The page shows the two lists as they are: when both are empty, the piece may leave as final
// (ui/src/features/review/Clearance.tsx).
bool may_be_final(const ExportClearance& clearance);
// Nothing when the piece may leave in this way.
std::optional<AppError> export_refusal(const ExportClearance& clearance, bool is_final);

}
