#pragma once

#include "domain/records/edls.h"
#include "domain/services/export_hooks.h"

namespace vellamor::media
{

// What the review says of the piece, and what only its list can tell: masks that nobody has checked.
ExportClearance export_clearance(AppContext& context, const ContentPiece& piece, const EditDecisionList& edl,
                                 const LookBeside& look = {});

// Refuses what may not leave in this way, and writes that down.
void require_clearance(AppContext& context, const ContentPiece& piece, const ExportClearance& clearance,
                       bool final_export);

}
