#include "media/exports/clearance.h"

#include "core/audit.h"
#include "domain/records/kinds.h"
#include "domain/timeline/reading.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

std::optional<AppError> refusal(const ExportClearance& clearance, bool final_export)
{
    if (!clearance.blocking.empty())
        return AppError(ErrorCode::REVIEW_REQUIRED,
                        "La pieza tiene bloqueos de revisión y no se puede exportar.")
            .with_detail(fmt::format("{}", fmt::join(clearance.blocking, " · ")))
            .with_recovery("Corrige o excluye lo señalado en Revisión. No existe exportación que lo omita.");
    if (!final_export || (clearance.human_approved && clearance.draft_only_reasons.empty()))
        return std::nullopt;
    std::vector<std::string> reasons = clearance.draft_only_reasons;
    if (!clearance.human_approved)
        reasons.insert(reasons.begin(), "Falta la aprobación humana vigente para el contenido actual.");
    return AppError(ErrorCode::REVIEW_REQUIRED, "La pieza aún no puede exportarse como versión final.")
        .with_detail(fmt::format("{}", fmt::join(reasons, " · ")))
        .with_recovery("Completa la revisión y fírmala, o exporta un borrador de trabajo (queda marcado como "
                       "BORRADOR).");
}

}

ExportClearance export_clearance(AppContext& context, const ContentPiece& piece, const EditDecisionList& edl)
{
    ExportClearance clearance = review_clearance(context, piece);
    const auto masks = timeline::items<MaskItem>(edl, timeline::Hidden::INCLUDED);
    const auto unchecked =
        std::ranges::count_if(masks, [](const auto& mask) { return mask.content.needs_manual_review; });
    if (unchecked > 0)
        clearance.draft_only_reasons.push_back(
            fmt::format("{} máscara(s) de privacidad sin revisar a mano en todo su intervalo.", unchecked));
    return clearance;
}

void require_clearance(AppContext& context, const ContentPiece& piece, const ExportClearance& clearance,
                       bool final_export)
{
    auto refused = refusal(clearance, final_export);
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
