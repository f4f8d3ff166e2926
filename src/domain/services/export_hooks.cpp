#include "domain/services/export_hooks.h"

namespace vellamor
{

ExportClearance review_clearance(AppContext& context, const ContentPiece& piece)
{
    if (const auto hooks = context.services.find<EvidenceExportHooks>())
        return hooks->export_clearance(piece.id);
    return {
        .piece_id = piece.id,
        .review_status = piece.review_status,
        .draft_only_reasons = {"El motor de revisión no está disponible en esta instalación: solo se puede "
                               "exportar un borrador de trabajo."}};
}

}
