#pragma once

#include "core/records/arguments.h"
#include "domain/records/arguments.h"
#include "domain/records/reviews.h"
#include "evidence/review/signature.h"

namespace vellamor::evidence
{

struct SignArgs {
    std::string piece_id;
    ReviewDecision decision{};
    std::string note;
    std::string reviewer_name;
    // That which the signer has before him. A piece that has become another is not signed.
    std::optional<std::string> review_id;
};
RECORD(SignArgs, piece_id, decision, DEFAULTED(note), reviewer_name, review_id)

// Reviews the piece, and signs it as it is found then. Approves nothing in whose way something stands.
ReviewEvent sign(SigningKeys& keys, const SignArgs& args);

struct PieceDeckRow {
    std::string deck_id;
    std::string title;
    std::uint32_t revision = 0;
    std::vector<std::string> claim_ids;
    // As it is now.
    bool covered_by_signature = false;
    // Of patient data. Nothing for a deck that nobody has searched.
    std::optional<std::uint32_t> privacy_critical_pending;
    std::uint32_t unread_pictures = 0;
};
RECORD(PieceDeckRow, deck_id, title, revision, claim_ids, covered_by_signature, privacy_critical_pending,
       unread_pictures)

std::vector<PieceDeckRow> piece_decks(AppContext& context, const PieceArg& args);

}
