#pragma once

#include "core/context.h"
#include "core/records/arguments.h"
#include "domain/records/profiles.h"
#include "library/areas/rules.h"
#include "library/request_failure.h"

#include <map>

namespace vellamor::library
{

// A strategy with what the searches for novelties have made of it.
struct StrategyView {
    SearchStrategy strategy;
    std::string provider_label;
    // As it would be sent today.
    std::string resolved_query;
    // Whether it is what the area's data give now.
    bool matches_rules = false;
    std::optional<std::string> next_attempt_at;
    std::optional<std::string> last_error;
    std::optional<std::string> last_success_at;
    std::optional<std::uint32_t> last_total;
    std::optional<std::string> last_translation;
    std::vector<std::string> warnings;
};
RECORD(StrategyView, strategy, provider_label, resolved_query, matches_rules, next_attempt_at, last_error,
       last_success_at, last_total, last_translation, warnings)

struct StrategyUpdateArgs {
    std::string id;
    std::optional<std::string> query;
    std::optional<bool> enabled;
    std::optional<std::uint32_t> recency_days;
};
RECORD(StrategyUpdateArgs, id, query, enabled, recency_days)

// A query or a window that isn't stored yet can be tried too.
struct StrategyCheckArgs {
    std::string id;
    std::optional<std::string> query;
    std::optional<std::uint32_t> recency_days;
};
RECORD(StrategyCheckArgs, id, query, recency_days)

struct StrategyCheckResult {
    ProviderOutcome outcome{};
    std::optional<std::uint32_t> total;
    std::string sent;
    std::optional<std::string> translation;
    std::vector<std::string> warnings;
    std::optional<std::string> message;
    std::string checked_at;
};
RECORD(StrategyCheckResult, outcome, total, sent, translation, warnings, message, checked_at)

// What the areas are searched with by their own data, by the id of the area.
using RulesByArea = std::map<std::string, std::vector<RuleStrategy>>;

// Of each of these areas PubMed's first, and articles before guidelines.
std::map<std::string, std::vector<StrategyView>> strategy_views(AppContext& context, Queries& database,
                                                                const RulesByArea& rules);

// Makes the area's strategies those of its rules, but for those that say otherwise by the user's own wish.
void follow_rules(AppContext& context, Transaction& transaction, const std::string& area_id,
                  const std::vector<RuleStrategy>& rules);

// Stores a strategy that the user has changed. When it finds something else from now on, it forgets what the
// old search had brought.
StrategyView save_strategy(AppContext& context, Transaction& transaction, SearchStrategy strategy);

// The one that it is for.
FocusArea area_of(const BrandProfile& profile, const SearchStrategy& strategy);

// Fails when nothing could be found with that query.
void require_valid(const SearchStrategy& strategy);

StrategyView update_strategy(AppContext& context, const StrategyUpdateArgs& args);
StrategyView reset_strategy(AppContext& context, const IdArg& args);

// Asks the service how much it finds, and keeps nothing of it.
StrategyCheckResult check_strategy(AppContext& context, const StrategyCheckArgs& args);

}
