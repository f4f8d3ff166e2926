#include "domain/services/export_hooks.h"

namespace vellamor
{

static ExportClearance ask_review(AppContext& context, const ContentPiece& piece)
{
    if (const auto hooks = context.services.find<EvidenceExportHooks>())
        return hooks->export_clearance(piece.id);
    return {
        .piece_id = piece.id,
        .review_status = piece.review_status,
        .draft_only_reasons = {"El motor de revisión no está disponible en esta instalación: solo se puede "
                               "exportar un borrador de trabajo."}};
}

ExportClearance review_clearance(AppContext& context, const ContentPiece& piece)
{
    ExportClearance clearance = ask_review(context, piece);
    // Somebody has excluded it.
    if (clearance.review_status == ReviewStatus::BLOQUEADO && clearance.blocking.empty())
        clearance.blocking.push_back("La pieza está en estado BLOQUEADO en Revisión.");
    return clearance;
}

}
