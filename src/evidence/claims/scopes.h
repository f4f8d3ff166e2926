#pragma once

#include "core/context.h"
#include "core/records/arguments.h"
#include "domain/records/claims.h"
#include "domain/records/pieces.h"

// Which claims belong to a piece or a script, in the order in which they were made.
namespace vellamor::evidence
{

// A piece counts before a script.
struct ClaimScopeArgs {
    std::optional<std::string> script_id;
    std::optional<std::string> piece_id;
};
RECORD(ClaimScopeArgs, script_id, piece_id)

ContentPiece find_piece(Queries& database, const std::string& id);

std::vector<Claim> list_claims(Queries& database, const ClaimScopeArgs& args);

// Of a film whose recording was transcribed. Until then its script stands in for it.
bool is_known_what_is_heard(Queries& database, const ContentPiece& piece);

// Of a film whose recording wasn't: nobody can look in it for claims, or for patients' data.
bool is_unheard(Queries& database, const ContentPiece& piece);

// Of what leaves, and nothing else: what is heard in a video, or what a text says itself, wherever it comes
// from. Only as long as nobody knows what is heard, the script stands in for it.
std::vector<Claim> claims_of_piece(Queries& database, const ContentPiece& piece);
// As videos were signed at first: with the claims of the script when nothing that is heard claims anything.
// Nothing where that makes no difference.
std::optional<std::vector<Claim>> first_claims_of_piece(Queries& database, const ContentPiece& piece);
std::vector<Claim> claims_of_script(Queries& database, const std::string& script_id);

struct ClaimPlace {
    PieceName piece;
    bool is_approved = false;
};
RECORD(ClaimPlace, piece, is_approved)

// The pieces in which a claim counts: that of a script does in every one that is made from it.
std::vector<ClaimPlace> places_of_claim(Queries& database, const Claim& claim);

}
