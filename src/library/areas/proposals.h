#pragma once

#include "domain/records/ai.h"
#include "library/areas/strategies.h"

namespace vellamor::library
{

struct StrategyAiAvailability {
    bool available = false;
    // For the user.
    std::string note;
};
RECORD(StrategyAiAvailability, available, note)

struct StrategyAiPrepareArgs {
    std::string strategy_id;
};
RECORD(StrategyAiPrepareArgs, strategy_id)

struct StrategyAiAcceptArgs {
    std::string strategy_id;
    std::string query;
};
RECORD(StrategyAiAcceptArgs, strategy_id, query)

struct StrategyAiProposal {
    std::string strategy_id;
    std::string query;
    // In the model's words, which nobody has checked.
    std::string rationale;
};
RECORD(StrategyAiProposal, strategy_id, query, rationale)

// A query that an AI writes for a PubMed strategy. It may use no other headings than those of the area, and
// is stored only when the user accepts it.
StrategyAiAvailability ai_availability(AppContext& context);
PendingAiRequest prepare_proposal(AppContext& context, const StrategyAiPrepareArgs& args);
StrategyAiProposal run_proposal(AppContext& context, const TokenArg& args);
StrategyView accept_proposal(AppContext& context, const StrategyAiAcceptArgs& args);

// The headings that a query uses in fields of the thesaurus.
std::vector<std::string> headings_in(std::string_view query);

}
