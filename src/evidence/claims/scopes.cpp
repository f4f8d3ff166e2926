#include "evidence/claims/scopes.h"

namespace vellamor::evidence
{

std::vector<Claim> list_claims(AppContext&, const ClaimScopeArgs&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

std::vector<Claim> claims_of_piece(Queries&, const ContentPiece&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

std::vector<Claim> claims_of_script(Queries&, const std::string&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

}
