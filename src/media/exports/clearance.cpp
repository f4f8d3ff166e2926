#include "media/exports/clearance.h"

#include "core/audit.h"
#include "domain/records/kinds.h"
#include "domain/timeline/reading.h"
#include "domain/wording.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::media
{

ExportClearance export_clearance(AppContext& context, const ContentPiece& piece, const EditDecisionList& edl,
                                 const LookBeside& look)
{
    ExportClearance clearance = review_clearance(context, piece, look);
    const auto masks = timeline::items<MaskItem>(edl, timeline::Hidden::INCLUDED);
    const auto unchecked =
        std::ranges::count_if(masks, [](const auto& mask) { return mask.content.needs_manual_review; });
    if (unchecked > 0)
        clearance.draft_only_reasons.push_back(
            wording::count(unchecked, "máscara de privacidad sin revisar a mano en todo su intervalo.",
                           "máscaras de privacidad sin revisar a mano en todo su intervalo."));
    return clearance;
}

void require_clearance(AppContext& context, const ContentPiece& piece, const ExportClearance& clearance,
                       bool final_export)
{
    auto refused = export_refusal(clearance, final_export);
    if (!refused)
        return;
    audit::record(context, {.kind = AuditKind::EXPORT_BLOCKED,
                            .project_id = piece.project_id,
                            .subject = "piece:" + piece.id,
                            .detail = {{"final_export", final_export},
                                       {"blocking", clearance.blocking.size()},
                                       {"draft_only_reasons", clearance.draft_only_reasons.size()},
                                       {"human_approved", clearance.human_approved}}});
    throw *std::move(refused);
}

}
