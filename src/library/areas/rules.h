#pragma once

#include "domain/records/focus_areas.h"

#include <chrono>

namespace vellamor::library
{

// What a PubMed query for guidelines must say.
inline constexpr std::string_view GUIDELINE_TYPES =
    R"(("Practice Guideline"[Publication Type] OR "Guideline"[Publication Type] OR )"
    R"("Consensus Statement"[Publication Type]))";

// A query that the area's own data give, with an explanation of what it finds.
struct RuleStrategy {
    std::string provider;
    StrategyPurpose purpose{};
    std::string query;
    std::string explanation;
    std::uint32_t recency_days = 0;

    // Whether it is for the same searches. There is one at most for each provider and purpose.
    bool is_for(const SearchStrategy& strategy) const;
    // Whether both find the same. The days count too: an OpenAlex query doesn't name them.
    bool is_same_search(const SearchStrategy& strategy) const;
};

// The descriptors are those that are known of the area's terms.
std::vector<RuleStrategy> rule_strategies(const FocusArea& area,
                                          const std::vector<MeshDescriptor>& descriptors);

// The query as it is sent on that day. What is wrong with it is told by an INVALID_INPUT.
std::string resolve_query(const SearchStrategy& strategy, std::chrono::sys_days today);

}
