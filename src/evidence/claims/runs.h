#pragma once

#include "domain/services/deck_source.h"
#include "evidence/claims/scopes.h"

namespace vellamor::evidence
{

// What the decks of a piece say. Nothing when no component knows any: then what was found in them stays as it
// is. Has no place in a transaction.
std::optional<std::vector<DeckText>> decks_of_piece(AppContext& context, const std::string& piece_id);

// Brings all claims of a piece up to date with its script, its recording and its decks: finds, links and
// judges them, and writes nothing but what has changed. Returns what claims_of_piece() gives afterwards.
std::vector<Claim> update_claims(AppContext& context, Transaction& transaction, const ContentPiece& piece,
                                 const std::optional<std::vector<DeckText>>& decks);
// The same for a script alone.
std::vector<Claim> update_claims(AppContext& context, Transaction& transaction, const std::string& script_id);

// Judges the claims of a piece that are there, without looking for others.
std::vector<Claim> judge_claims(AppContext& context, Transaction& transaction, const ContentPiece& piece);

// To all that make a text from another.
void offer_sentence_evidence(AppContext& context);

std::vector<Claim> extract_claims(AppContext& context, const ClaimScopeArgs& args);

// What extract_claims would add, and the approved pieces that would no longer be: whoever presses the button
// is asked first.
struct ClaimsToFind {
    std::int64_t count = 0;
    std::vector<PieceName> approved;
};
RECORD(ClaimsToFind, count, approved)

ClaimsToFind claims_to_find(AppContext& context, const ClaimScopeArgs& args);

}
