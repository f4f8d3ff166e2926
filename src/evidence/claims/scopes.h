#pragma once

#include "core/context.h"
#include "domain/records/claims.h"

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

std::vector<Claim> list_claims(AppContext& context, const ClaimScopeArgs& args);

// Those of its script belong to them until something of its recording does.
std::vector<Claim> claims_of_piece(Queries& database, const ContentPiece& piece);
std::vector<Claim> claims_of_script(Queries& database, const std::string& script_id);

}
