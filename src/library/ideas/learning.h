#pragma once

#include "core/context.h"
#include "library/ideas/ranking.h"

namespace vellamor::library
{

// What the author's decisions tell of the ideas of one line. Lines with few decisions borrow from all the
// others.
struct RankingModel {
    // Whose decisions count; nothing when they are those of all lines.
    std::optional<std::string> line_id;
    Tendencies tendencies;
    std::uint32_t events_used = 0;
    bool enabled = true;
};

RankingModel learned_ranking(Queries& database, const std::optional<std::string>& line_id);

struct RankingWeight {
    std::string feature;
    std::string label;
    float weight = 0;
    float positive = 0;
    float negative = 0;
};
RECORD(RankingWeight, feature, label, weight, positive, negative)

struct RankingState {
    bool enabled = true;
    std::optional<std::string> line_id;
    // The one that a restore of the same line takes back.
    std::optional<std::string> reset_at;
    std::uint32_t half_life_days = 0;
    std::uint32_t events_used = 0;
    std::vector<RankingWeight> weights;
    std::string note;
};
RECORD(RankingState, enabled, line_id, reset_at, half_life_days, events_used, weights, note)

struct RankingArgs {
    std::optional<std::string> line_id;
};
RECORD(RankingArgs, line_id)

RankingState ranking_state(AppContext& context, const RankingArgs& args);
// Forgets nothing for good: what was decided before only doesn't count.
RankingState reset_ranking(AppContext& context, const RankingArgs& args);
RankingState restore_ranking(AppContext& context, const RankingArgs& args);
RankingState switch_ranking(AppContext& context, bool enabled);

}
