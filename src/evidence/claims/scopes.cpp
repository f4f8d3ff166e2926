#include "evidence/claims/scopes.h"

#include "core/store/store.h"
#include "evidence/claims/decisions.h"
#include "evidence/claims/sentences.h"

#include <algorithm>

namespace vellamor::evidence
{

static void sort_by_making(std::vector<Claim>& claims)
{
    std::ranges::sort(claims, {}, [](const Claim& claim) { return std::tie(claim.created_at, claim.id); });
}

ContentPiece find_piece(Queries& database, const std::string& id)
{
    return store::get<ContentPiece>(database, id);
}

std::vector<Claim> list_claims(AppContext& context, const ClaimScopeArgs& args)
{
    if (args.piece_id)
        return claims_of_piece(context, find_piece(context, *args.piece_id));
    if (args.script_id)
        return claims_of_script(context, *args.script_id);
    throw AppError::invalid_input("Indica el guion o la pieza.");
}

std::vector<Claim> claims_of_piece(Queries& database, const ContentPiece& piece)
{
    auto claims = store::list_by<Claim>(database, "piece_id", piece.id);
    const bool is_recorded =
        std::ranges::any_of(claims, [](const Claim& claim) { return claim.media_time_range.has_value(); });
    if (piece.script_id && !is_recorded) {
        const ExcludedSentences excluded(database, {piece.id});
        for (Claim& claim : claims_of_script(database, *piece.script_id))
            if (!excluded.contains(sentence_key(claim.text)))
                claims.push_back(std::move(claim));
    }
    sort_by_making(claims);
    return claims;
}

std::vector<Claim> claims_of_script(Queries& database, const std::string& script_id)
{
    auto claims = store::list_by<Claim>(database, "script_id", script_id);
    std::erase_if(claims, [](const Claim& claim) { return claim.piece_id.has_value(); });
    sort_by_making(claims);
    return claims;
}

}
