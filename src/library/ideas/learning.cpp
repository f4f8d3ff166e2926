#include "library/ideas/learning.h"

#include "core/records/events.h"
#include "core/settings.h"
#include "core/store/store.h"
#include "core/time.h"
#include "domain/records/kinds.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::library
{

namespace
{

constexpr const char* SWITCH = "library.ranking.enabled";
constexpr const char* RESETS = "library.ranking.reset_at";
constexpr const char* ALL_LINES = "*";
constexpr std::uint32_t HALF_LIFE_DAYS = 120;

using Resets = std::map<std::string, std::string>;

Resets resets(Queries& database)
{
    return settings::get_or_default<Resets>(database, RESETS, {});
}

std::string reset_of(const Resets& resets, const std::string& line)
{
    const auto found = resets.find(line);
    return found == resets.end() ? "" : found->second;
}

const std::map<std::string_view, Tendency> SIGNALS = {
    {"ACCEPTED", {1, 0}}, {"APPROVED", {1.5, 0}},  {"EXPORTED", {1.5, 0}},
    {"REJECTED", {0, 1}}, {"POSTPONED", {0, 0.3}},
};

struct Decision {
    std::string signal;
    std::string line_id;
    std::string features;
    std::string created_at;
};
RECORD(Decision, signal, line_id, features, created_at)

struct MadePiece {
    std::string idea;
    std::string updated_at;
};
RECORD(MadePiece, idea, updated_at)

// Of each decision less counts with every day.
Tendency aged(const Tendency& mass, const std::string& at)
{
    using Days = std::chrono::duration<double, std::ratio<86'400>>;
    const auto date = from_rfc3339(at);
    const double age = date ? std::max(Days(std::chrono::system_clock::now() - *date).count(), 0.0) : 0;
    const double share = std::exp2(-age / HALF_LIFE_DAYS);
    return {share * mass.positive, share * mass.negative};
}

std::vector<std::string> features_of(const std::string& json)
{
    try {
        return from_json<std::vector<std::string>>(json);
    } catch (const JsonError&) {
        return {};
    }
}

}

RankingHistory::RankingHistory(Queries& database)
    : is_on(settings::get_or_default(database, SWITCH, true)),
      resets(settings::get_or_default<std::map<std::string, std::string>>(database, RESETS, {}))
{
    if (!is_on)
        return;
    for (const Decision& decision : database.query<Decision>(
             "SELECT signal, IFNULL(line_id, '') AS line_id, features, created_at FROM feedback_events "
             "WHERE subject_type = 'idea'"))
        if (const auto signal = SIGNALS.find(decision.signal); signal != SIGNALS.end())
            signals.push_back({decision.line_id, decision.created_at,
                               aged(signal->second, decision.created_at), features_of(decision.features)});
    // Whose piece was signed or has left the studio was worth it.
    for (const MadePiece& made : database.query<MadePiece>(
             "SELECT ideas.data AS idea, content_pieces.updated_at AS updated_at FROM ideas "
             "JOIN content_pieces ON content_pieces.script_id = ideas.data ->> 'converted_script_id' "
             "WHERE ideas.status = 'CONVERTED' AND content_pieces.status IN ('APPROVED', 'EXPORTED')")) {
        const auto idea = from_json<Idea>(made.idea);
        signals.push_back({idea.line_id.value_or(""), made.updated_at,
                           aged(SIGNALS.at("APPROVED"), made.updated_at), idea_features(idea, {}, nullptr)});
    }
}

RankingModel RankingHistory::model(const std::optional<std::string>& line_id) const
{
    constexpr std::uint32_t ENOUGH = 3;
    if (!is_on)
        return {.line_id = line_id, .tendencies = {}, .enabled = false};
    if (line_id)
        if (RankingModel own = learn(line_id, true); own.events_used >= ENOUGH)
            return own;
    return learn(line_id, false);
}

// What this line has forgotten counts for it nowhere, among the decisions of all lines neither.
RankingModel RankingHistory::learn(const std::optional<std::string>& line_id, bool only_own) const
{
    const std::string general = reset_of(resets, ALL_LINES);
    const std::string own = line_id ? reset_of(resets, *line_id) : "";
    RankingModel model{.line_id = only_own ? line_id : std::nullopt, .tendencies = {}};
    for (const Signal& signal : signals) {
        const bool is_own = signal.line_id == line_id;
        if ((only_own && !is_own) || signal.at <= general || (is_own && signal.at <= own))
            continue;
        for (const std::string& feature : signal.features) {
            Tendency& tendency = model.tendencies[feature];
            tendency.positive += signal.mass.positive;
            tendency.negative += signal.mass.negative;
        }
        ++model.events_used;
    }
    return model;
}

namespace
{

void announce(AppContext& context)
{
    publish(context.events, EntityChanged{EntityKind::IDEA, "ranking"});
}

RankingState change_resets(AppContext& context, const RankingArgs& args,
                           const std::function<void(Resets& resets, const std::string& key)>& change)
{
    context.database.write([&](Transaction& transaction) {
        Resets all = resets(transaction);
        change(all, args.line_id.value_or(ALL_LINES));
        settings::set(transaction, RESETS, all);
    });
    announce(context);
    return ranking_state(context, args);
}

}

RankingState ranking_state(AppContext& context, const RankingArgs& args)
{
    const RankingModel model = RankingHistory(context.database).model(args.line_id);
    const std::string reset = reset_of(resets(context.database), args.line_id.value_or(ALL_LINES));
    RankingState state{.enabled = model.enabled,
                       .line_id = model.line_id,
                       .reset_at = reset.empty() ? std::nullopt : std::optional(reset),
                       .half_life_days = HALF_LIFE_DAYS,
                       .events_used = model.events_used};
    for (const auto& [feature, tendency] : model.tendencies)
        state.weights.push_back({feature, feature_label(feature), static_cast<float>(tendency.weight()),
                                 static_cast<float>(tendency.positive),
                                 static_cast<float>(tendency.negative)});
    std::ranges::stable_sort(state.weights, std::ranges::greater(),
                             [](const RankingWeight& weight) { return std::abs(weight.weight); });
    state.note =
        fmt::format("{} Cada señal pierde la mitad de su peso a los {} días. Puedes inspeccionar el "
                    "historial, reiniciarlo o "
                    "desactivarlo.",
                    model.line_id  ? "Se usan las señales de esta línea editorial."
                    : args.line_id ? "Esta línea aún tiene pocas señales: se usa el aprendizaje general."
                                   : "Aprendizaje general de todas las líneas.",
                    HALF_LIFE_DAYS);
    return state;
}

RankingState reset_ranking(AppContext& context, const RankingArgs& args)
{
    return change_resets(context, args,
                         [](Resets& all, const std::string& key) { all[key] = now_rfc3339(); });
}

RankingState restore_ranking(AppContext& context, const RankingArgs& args)
{
    return change_resets(context, args, [](Resets& all, const std::string& key) { all.erase(key); });
}

RankingState switch_ranking(AppContext& context, bool enabled)
{
    settings::set(context.database, SWITCH, enabled);
    announce(context);
    return ranking_state(context, {});
}

}
