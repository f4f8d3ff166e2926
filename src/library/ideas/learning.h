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

// All decisions on ideas, read once for however many lines.
class RankingHistory
{
public:
    explicit RankingHistory(Queries& database);

    RankingModel model(const std::optional<std::string>& line_id) const;

private:
    struct Signal {
        std::string line_id;
        std::string at;
        Tendency mass;
        std::vector<std::string> features;
    };

    RankingModel learn(const std::optional<std::string>& line_id, bool only_own) const;

    bool is_on = true;
    std::map<std::string, std::string> resets;
    std::vector<Signal> signals;
};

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
