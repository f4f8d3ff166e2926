#include "evidence/claims/confirming.h"

namespace vellamor::evidence
{

Claim confirm_claim(AppContext&, const ClaimConfirmArgs&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

Claim resolve_finding(AppContext&, const ClaimFindingResolveArgs&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

}
