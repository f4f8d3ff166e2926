#include "domain/services/export_hooks.h"

#include "domain/services/publication_texts.h"

#include <fmt/ranges.h>

namespace vellamor
{

static std::vector<std::string> what_blocks_text(AppContext& context, const std::string& piece_id)
{
    const auto texts = context.services.find<PublicationTexts>();
    const auto companions = texts ? context.database.write([&](Transaction& transaction) {
        return texts->companions(transaction, piece_id);
    })
                                  : std::nullopt;
    return companions ? companions->blocking : std::vector<std::string>();
}

ExportClearance review_clearance(AppContext& context, const ContentPiece& piece, const LookBeside& look)
{
    const auto hooks = context.services.find<EvidenceExportHooks>();
    if (!hooks)
        return {.piece_id = piece.id,
                .review_status = piece.review_status,
                .blocking = what_blocks_text(context, piece.id),
                .draft_only_reasons = {"El motor de revisión no está disponible en esta instalación: solo se "
                                       "puede exportar un borrador de trabajo."}};
    ExportClearance clearance = hooks->export_clearance(piece.id, look);
    if (!clearance.human_approved)
        clearance.draft_only_reasons.insert(clearance.draft_only_reasons.begin(),
                                            "Falta la aprobación humana firmada del contenido actual.");
    // Somebody has excluded it.
    if (clearance.review_status == ReviewStatus::BLOQUEADO && clearance.blocking.empty())
        clearance.blocking.push_back("La pieza está en estado BLOQUEADO en Revisión.");
    return clearance;
}

bool may_be_final(const ExportClearance& clearance)
{
    return clearance.blocking.empty() && clearance.draft_only_reasons.empty();
}

std::optional<AppError> export_refusal(const ExportClearance& clearance, bool is_final)
{
    if (!clearance.blocking.empty())
        return AppError(ErrorCode::REVIEW_REQUIRED,
                        "La pieza tiene bloqueos de revisión y no se puede exportar.")
            .with_detail(fmt::format("{}", fmt::join(clearance.blocking, " · ")))
            .with_recovery("Resuelve lo señalado en Revisión: corrige la frase, dale otra fuente o quítala "
                           "del texto. No existe exportación que lo omita.");
    if (!is_final || may_be_final(clearance))
        return std::nullopt;
    return AppError(ErrorCode::REVIEW_REQUIRED, "La pieza aún no puede exportarse como versión final.")
        .with_detail(fmt::format("{}", fmt::join(clearance.draft_only_reasons, " · ")))
        .with_recovery(fmt::format("{} Resuélvelo, o exporta un borrador de trabajo, que lleva BORRADOR en "
                                   "el nombre.",
                                   fmt::join(clearance.draft_only_reasons, " ")));
}

}
