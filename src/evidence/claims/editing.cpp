#include "evidence/claims/editing.h"

namespace vellamor::evidence
{

Claim create_claim(AppContext&, const ClaimCreateArgs&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

Claim update_claim(AppContext&, const ClaimUpdateArgs&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

bool delete_claim(AppContext&, const IdArg&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

Claim link_claim(AppContext&, const ClaimLinkArgs&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

Claim unlink_claim(AppContext&, const ClaimUnlinkArgs&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

}
