#pragma once

#include "core/context.h"
#include "domain/records/decks.h"
#include "domain/records/pieces.h"

namespace vellamor::slides
{

// Whether a deck may leave, and as what. Its piece answers for it.
struct DeckClearance {
    std::string deck_id;
    bool linked = false;
    std::optional<std::string> piece_id;
    std::optional<std::string> piece_title;
    std::optional<ReviewStatus> review_status;
    bool human_approved = false;
    std::vector<std::string> blocking;
    std::vector<std::string> draft_only_reasons;
    bool can_export_final = true;
    bool can_export_draft = true;
};
RECORD(DeckClearance, deck_id, linked, piece_id, piece_title, review_status, human_approved, blocking,
       draft_only_reasons, can_export_final, can_export_draft)

DeckClearance clearance_of(AppContext& context, const Deck& deck);

// What the review of the piece said when its deck left.
struct PieceReviewInfo {
    std::string piece_id;
    std::string piece_title;
    std::string review_status;
    bool human_approved = false;
    std::vector<std::string> draft_reasons;
};
RECORD(PieceReviewInfo, piece_id, piece_title, review_status, human_approved, draft_reasons)

struct ExportDecision {
    bool draft = false;
    // Nothing for a deck that belongs to no piece.
    std::optional<PieceReviewInfo> review;
};

// Throws what stands in the way.
ExportDecision decide(const DeckClearance& clearance, bool final_export);

}
