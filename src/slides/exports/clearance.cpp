#include "slides/exports/clearance.h"

#include "core/store/store.h"
#include "domain/services/export_hooks.h"

#include <fmt/format.h>

namespace vellamor::slides
{

namespace
{

ExportClearance review_of(AppContext& context, const std::optional<ContentPiece>& piece)
{
    if (piece)
        return review_clearance(context, *piece);
    return {.draft_only_reasons = {"La pieza a la que está vinculado el mazo ya no existe: vincúlalo a otra "
                                   "pieza o desvincúlalo."}};
}

AppError refusal(std::string message, const std::vector<std::string>& reasons, std::string recovery)
{
    return AppError(ErrorCode::REVIEW_REQUIRED, std::move(message))
        .with_detail(fmt::format("{}", fmt::join(reasons, " · ")))
        .with_recovery(std::move(recovery));
}

}

DeckClearance clearance_of(AppContext& context, const Deck& deck)
{
    if (!deck.piece_id)
        return {.deck_id = deck.id};
    const auto piece = store::find<ContentPiece>(context, *deck.piece_id);
    ExportClearance review = review_of(context, piece);
    if (context.database.query_first<int>("SELECT archived FROM decks WHERE id = ?", deck.id).value_or(0) !=
        0)
        review.draft_only_reasons.emplace_back(
            "El mazo está archivado: no forma parte de la revisión firmada de la pieza.");
    const bool can_leave = review.blocking.empty();
    return {.deck_id = deck.id,
            .linked = true,
            .piece_id = deck.piece_id,
            .piece_title = piece ? std::optional(piece->title) : std::nullopt,
            .review_status = review.review_status,
            .human_approved = review.human_approved,
            .blocking = std::move(review.blocking),
            .draft_only_reasons = review.draft_only_reasons,
            .can_export_final = can_leave && review.human_approved && review.draft_only_reasons.empty(),
            .can_export_draft = can_leave};
}

ExportDecision decide(const DeckClearance& clearance, bool final_export)
{
    if (!clearance.linked)
        return {};
    if (!clearance.blocking.empty())
        throw refusal("La pieza a la que pertenece este mazo tiene bloqueos de revisión y no se puede "
                      "exportar.",
                      clearance.blocking,
                      "Corrige o excluye lo señalado en Revisión. No existe exportación que lo omita.");
    std::vector<std::string> reasons = clearance.draft_only_reasons;
    if (!clearance.human_approved && reasons.empty())
        reasons.emplace_back("Falta la aprobación humana vigente para el contenido actual.");
    if (final_export && !clearance.can_export_final)
        throw refusal("El mazo aún no puede exportarse como versión final.", reasons,
                      "Completa la revisión de la pieza y fírmala, o exporta un borrador de trabajo (queda "
                      "marcado como BORRADOR).");
    const auto status = clearance.review_status;
    return {.draft = !final_export,
            .review = PieceReviewInfo{.piece_id = clearance.piece_id.value_or(""),
                                      .piece_title = clearance.piece_title.value_or(""),
                                      .review_status = std::string(status ? to_text(*status) : ""),
                                      .human_approved = clearance.human_approved,
                                      .draft_reasons = final_export ? std::vector<std::string>() : reasons}};
}

}
