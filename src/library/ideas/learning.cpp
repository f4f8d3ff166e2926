#include "library/ideas/learning.h"

#include "core/records/events.h"
#include "core/settings.h"
#include "core/store/store.h"
#include "core/time.h"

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

// Decisions of one line, or of all, as far as nobody has forgotten them.
class Learning
{
public:
    Learning(std::optional<std::string> line, std::string all_reset,
             std::map<std::string, std::string> line_resets)
        : line(std::move(line)), all_reset(std::move(all_reset)), line_resets(std::move(line_resets))
    {
    }

    void read(Queries& database)
    {
        for (const Decision& decision : database.query<Decision>(
                 "SELECT signal, IFNULL(line_id, '') AS line_id, features, created_at FROM feedback_events "
                 "WHERE subject_type = 'idea'")) {
            const auto signal = SIGNALS.find(decision.signal);
            if (signal != SIGNALS.end() && counts(decision.line_id, decision.created_at))
                add(signal->second, decision.created_at, features_of(decision.features));
        }
        // Whose piece was signed or has left the studio was worth it.
        for (const MadePiece& made : database.query<MadePiece>(
                 "SELECT ideas.data AS idea, content_pieces.updated_at AS updated_at FROM ideas "
                 "JOIN content_pieces ON content_pieces.script_id = ideas.data ->> 'converted_script_id' "
                 "WHERE ideas.status = 'CONVERTED' AND content_pieces.status IN ('APPROVED', 'EXPORTED')")) {
            const auto idea = from_json<Idea>(made.idea);
            if (counts(idea.line_id.value_or(""), made.updated_at))
                add(SIGNALS.at("APPROVED"), made.updated_at, idea_features(idea, {}, nullptr));
        }
    }

    Tendencies tendencies;
    std::uint32_t events = 0;

private:
    bool counts(const std::string& of, const std::string& at) const
    {
        if (line && of != *line)
            return false;
        const auto forgotten = line_resets.find(of);
        return at > all_reset && (forgotten == line_resets.end() || at > forgotten->second);
    }

    static std::vector<std::string> features_of(const std::string& json)
    {
        try {
            return from_json<std::vector<std::string>>(json);
        } catch (const JsonError&) {
            return {};
        }
    }

    void add(const Tendency& signal, const std::string& at, const std::vector<std::string>& features)
    {
        using Days = std::chrono::duration<double, std::ratio<86'400>>;
        const auto date = from_rfc3339(at);
        const double age = date ? std::max(Days(now - *date).count(), 0.0) : 0;
        const double share = std::exp2(-age / HALF_LIFE_DAYS);
        for (const std::string& feature : features) {
            Tendency& tendency = tendencies[feature];
            tendency.positive += share * signal.positive;
            tendency.negative += share * signal.negative;
        }
        ++events;
    }

    const std::optional<std::string> line;
    const std::string all_reset;
    const std::map<std::string, std::string> line_resets;
    const std::chrono::system_clock::time_point now = std::chrono::system_clock::now();
};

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

RankingModel learned_ranking(Queries& database, const std::optional<std::string>& line_id)
{
    constexpr std::uint32_t ENOUGH = 3;
    if (!settings::get_or_default(database, SWITCH, true))
        return {.line_id = line_id, .tendencies = {}, .enabled = false};
    const Resets all = resets(database);
    const std::string general = reset_of(all, ALL_LINES);
    std::map<std::string, std::string> own;
    if (line_id) {
        // What this line has forgotten counts for it nowhere, among the decisions of all lines neither.
        own[*line_id] = reset_of(all, *line_id);
        Learning learning(line_id, general, own);
        learning.read(database);
        if (learning.events >= ENOUGH)
            return {line_id, std::move(learning.tendencies), learning.events};
    }
    Learning learning({}, general, own);
    learning.read(database);
    return {{}, std::move(learning.tendencies), learning.events};
}

RankingState ranking_state(AppContext& context, const RankingArgs& args)
{
    const RankingModel model = learned_ranking(context.database, args.line_id);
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
