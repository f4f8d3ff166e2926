#include "slides/exports/clearance.h"

#include "core/store/store.h"
#include "domain/services/export_hooks.h"

#include <fmt/format.h>

namespace vellamor::slides
{

namespace
{

ExportClearance review_of(AppContext& context, const Deck& deck, const std::optional<ContentPiece>& piece)
{
    if (piece)
        return review_clearance(context, *piece);
    // Nobody reviews it there, so nobody knows whether something blocks it.
    if (const AppError reason = store::missing(context, store::kind_of<ContentPiece>(), *deck.piece_id);
        reason.remedy)
        return {.blocking = {fmt::format("{} Restáurala para exportar su mazo.",
                                         reason.recovery.value_or(reason.message))}};
    return {.draft_only_reasons = {"La pieza a la que está vinculado el mazo ya no existe: vincúlalo a otra "
                                   "pieza o desvincúlalo."}};
}

}

DeckClearance clearance_of(AppContext& context, const Deck& deck)
{
    if (!deck.piece_id)
        return {.deck_id = deck.id};
    const auto piece = store::find<ContentPiece>(context, *deck.piece_id);
    ExportClearance review = review_of(context, deck, piece);
    if (context.database.query_first<int>("SELECT archived FROM decks WHERE id = ?", deck.id).value_or(0) !=
        0)
        review.draft_only_reasons.emplace_back(
            "El mazo está archivado: no forma parte de la revisión firmada de la pieza.");
    const bool can_leave = review.blocking.empty();
    const bool can_be_final = may_be_final(review);
    return {.deck_id = deck.id,
            .linked = true,
            .piece_id = deck.piece_id,
            .piece_title = piece ? std::optional(piece->title) : std::nullopt,
            .review_status = review.review_status,
            .human_approved = review.human_approved,
            .blocking = std::move(review.blocking),
            .draft_only_reasons = std::move(review.draft_only_reasons),
            .can_export_final = can_be_final,
            .can_export_draft = can_leave};
}

ExportDecision decide(const DeckClearance& clearance, bool final_export)
{
    if (!clearance.linked)
        return {};
    if (auto refused = export_refusal(
            {.blocking = clearance.blocking, .draft_only_reasons = clearance.draft_only_reasons},
            final_export))
        throw *std::move(refused);
    const auto status = clearance.review_status;
    return {.draft = !final_export,
            .review = PieceReviewInfo{.piece_id = clearance.piece_id.value_or(""),
                                      .piece_title = clearance.piece_title.value_or(""),
                                      .review_status = std::string(status ? to_text(*status) : ""),
                                      .human_approved = clearance.human_approved,
                                      .draft_reasons = clearance.draft_only_reasons}};
}

}
