#include "evidence/claims/proposals.h"

namespace vellamor::evidence
{

EvidenceAiStatus ai_status(AppContext&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

PendingAiRequest prepare_links(AppContext&, const AiLinksPrepareArgs&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

std::vector<AiLinkProposal> propose_links(AppContext&, const TokenArg&)
{
    throw AppError(ErrorCode::UNSUPPORTED, "Todavía no está disponible.");
}

}
