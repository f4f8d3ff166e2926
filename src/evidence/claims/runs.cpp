#include "evidence/claims/runs.h"

namespace vellamor::evidence
{

std::optional<std::vector<DeckText>> decks_of_piece(AppContext&, const std::string&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

std::vector<Claim> update_claims(AppContext&, Transaction&, const ContentPiece&,
                                 const std::optional<std::vector<DeckText>>&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

std::vector<Claim> update_claims(AppContext&, Transaction&, const std::string&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

std::vector<Claim> judge_claims(AppContext&, Transaction&, const ContentPiece&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

std::vector<Claim> extract_claims(AppContext&, const ClaimScopeArgs&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

}
