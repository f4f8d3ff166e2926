#pragma once

#include "core/context.h"
#include "domain/records/ai.h"
#include "domain/records/claims.h"

// Which sources of the library speak about a claim, as an AI proposes it. Nothing is linked here.
namespace vellamor::evidence
{

struct EvidenceAiStatus {
    bool available = false;
    std::string note;
};
RECORD(EvidenceAiStatus, available, note)

struct AiLinksPrepareArgs {
    std::optional<std::string> piece_id;
    std::optional<std::string> script_id;
    // Besides those that are linked already.
    std::vector<std::string> extra_source_ids;
};
RECORD(AiLinksPrepareArgs, piece_id, script_id, DEFAULTED(extra_source_ids))

struct AiLinkProposal {
    std::string claim_id;
    std::string source_id;
    EvidenceRelation relation{};
    std::string rationale;
    // The user has taken it off this claim, so it isn't proposed to him again. He may want to know of it.
    std::optional<bool> was_removed;
};
RECORD(AiLinkProposal, claim_id, source_id, relation, rationale, LEFT_OUT(was_removed))

EvidenceAiStatus ai_status(AppContext& context);
PendingAiRequest prepare_links(AppContext& context, const AiLinksPrepareArgs& args);
std::vector<AiLinkProposal> propose_links(AppContext& context, const TokenArg& args);

}
