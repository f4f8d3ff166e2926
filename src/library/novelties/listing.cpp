#include "library/novelties/listing.h"

#include "core/settings.h"
#include "core/store/store.h"
#include "domain/profiles.h"
#include "domain/projects.h"
#include "library/ideas/known_ideas.h"
#include "library/novelties/refresh.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_map>

namespace vellamor::library
{

namespace
{

struct Hit {
    std::string strategy_id;
    std::string source_id;
    std::uint32_t position = 0;
    std::string first_seen_at;
    std::string last_seen_at;
};
RECORD(Hit, strategy_id, source_id, position, first_seen_at, last_seen_at)

// What an item has in its place: those of the latest answers first, by their place there, then the last seen.
struct Rank {
    bool is_older = false;
    bool is_from_elsewhere = false;
    std::uint32_t position = 0;
    std::string last_seen_at;

    bool comes_before(const Rank& other) const
    {
        if (is_older != other.is_older)
            return other.is_older;
        if (is_older && last_seen_at != other.last_seen_at)
            return last_seen_at > other.last_seen_at;
        return std::pair(is_from_elsewhere, position) < std::pair(other.is_from_elsewhere, other.position);
    }
};

struct RankedItem {
    NoveltyItem item;
    Rank rank;
    WorkIdentity work;
};

class Finds
{
public:
    explicit Finds(const std::vector<AreaView>& areas)
    {
        for (const AreaView& area : areas)
            for (const StrategyView& view : area.strategies)
                if (view.strategy.enabled)
                    strategies.emplace(view.strategy.id, std::pair(&area, &view));
    }

    void read(Queries& database)
    {
        std::unordered_map<std::string, NoveltySource> sources;
        for (NoveltySource& source : store::list_where<SourceRecord, NoveltySource>(
                 database, "id IN (SELECT source_id FROM novelty_hits)"))
            sources.emplace(source.id, std::move(source));
        for (const Hit& hit :
             database.query<Hit>("SELECT strategy_id, source_id, position, first_seen_at, last_seen_at FROM "
                                 "novelty_hits ORDER BY position, source_id, first_seen_at, strategy_id")) {
            const auto strategy = strategies.find(hit.strategy_id);
            const auto source = sources.find(hit.source_id);
            if (strategy != strategies.end() && source != sources.end())
                add(hit, source->second, *strategy->second.first, *strategy->second.second);
        }
        std::ranges::stable_sort(items, [](const auto& a, const auto& b) {
            if (a->rank.comes_before(b->rank) || b->rank.comes_before(a->rank))
                return a->rank.comes_before(b->rank);
            return a->item.source.id < b->item.source.id;
        });
    }

    // Thousands are put in order, and each is large.
    std::vector<std::unique_ptr<RankedItem>> items;

private:
    void add(const Hit& hit, const NoveltySource& source, const AreaView& area, const StrategyView& view)
    {
        const Rank rank{.is_older = hit.last_seen_at != view.last_success_at,
                        .is_from_elsewhere = view.strategy.provider != "pubmed",
                        .position = hit.position,
                        .last_seen_at = hit.last_seen_at};
        RankedItem& found = place_for(source, rank);
        found.item.first_seen_at = found.item.first_seen_at.empty()
                                       ? hit.first_seen_at
                                       : std::min(found.item.first_seen_at, hit.first_seen_at);
        if (rank.comes_before(found.rank))
            found.rank = rank;
        auto& reasons = found.item.reasons;
        if (std::ranges::find(reasons, hit.strategy_id, &NoveltyReason::strategy_id) != reasons.end())
            return;
        reasons.push_back({.strategy_id = hit.strategy_id,
                           .focus_area_id = area.area.id,
                           .area_label = area.area.label,
                           .provider = view.strategy.provider,
                           .provider_label = view.provider_label,
                           .purpose = view.strategy.purpose,
                           .explanation = view.strategy.explanation,
                           .query = view.resolved_query,
                           .first_seen_at = hit.first_seen_at,
                           .last_seen_at = hit.last_seen_at});
    }

    RankedItem& place_for(const NoveltySource& source, const Rank& rank)
    {
        WorkIdentity work(source.id, source.title, source.doi, source.pmid, source.notices);
        const auto place = index.find(work);
        if (place &&
            (items[*place]->item.source.id == source.id || items[*place]->item.source.year == source.year))
            return *items[*place];
        index.add(work, items.size());
        items.push_back(std::make_unique<RankedItem>(
            RankedItem{{.source = source, .idea_id = {}}, rank, std::move(work)}));
        return *items.back();
    }

    std::unordered_map<std::string, std::pair<const AreaView*, const StrategyView*>> strategies;
    WorkIndex index;
};

bool is_guideline(const NoveltyItem& item)
{
    return std::ranges::find(item.reasons, StrategyPurpose::GUIDELINES, &NoveltyReason::purpose) !=
           item.reasons.end();
}

std::optional<std::string> latest_success(const std::vector<AreaView>& areas)
{
    std::optional<std::string> latest;
    for (const AreaView& area : areas)
        for (const StrategyView& view : area.strategies)
            latest = std::max(latest, view.last_success_at);
    return latest;
}

std::vector<NoveltyAlert> alerts_of(const std::vector<StrategyView>& strategies)
{
    std::vector<NoveltyAlert> alerts;
    for (const StrategyView& view : strategies) {
        const std::string outcome = view.strategy.last_outcome.value_or("OK");
        if (!view.strategy.enabled || outcome == "OK")
            continue;
        const std::string message = view.last_error.value_or("La última consulta no se completó.");
        const auto same = std::ranges::find_if(alerts, [&](const NoveltyAlert& alert) {
            return alert.provider == view.strategy.provider && alert.outcome == outcome &&
                   alert.message == message;
        });
        if (same != alerts.end())
            ++same->strategies;
        else
            alerts.push_back(
                {view.strategy.provider, view.provider_label, outcome, message, view.next_attempt_at, 1});
    }
    return alerts;
}

}

NoveltiesView list_novelties(AppContext& context, const NoveltiesArgs& args)
{
    AreasState state = areas_state(context);
    NoveltiesView view{.offline_mode = state.offline_mode,
                       .auto_refresh = settings::get_or_default(context.database, AUTO_NOVELTIES, true),
                       .note = std::string(NOVELTIES_NOTE)};
    for (const AreaView& area : state.areas)
        view.areas.push_back({area.area.id, area.area.label, area.mesh_status});
    if (args.focus_area_id)
        std::erase_if(state.areas, [&](const AreaView& area) { return area.area.id != *args.focus_area_id; });
    view.last_success_at = latest_success(state.areas);

    Finds finds(state.areas);
    finds.read(context.database);
    KnownIdeas ideas(context.database);
    for (const auto& found : finds.items) {
        if (const auto* idea = ideas.find(found->work))
            found->item.idea_id = idea->id;
        (is_guideline(found->item) ? view.guidelines : view.articles).push_back(std::move(found->item));
    }
    for (AreaView& area : state.areas)
        std::ranges::move(area.strategies, std::back_inserter(view.strategies));
    view.alerts = alerts_of(view.strategies);
    return view;
}

NoveltyIdeaResult make_idea(AppContext& context, const NoveltyIdeaArgs& args)
{
    const SourceRecord source = store::get<SourceRecord>(context, args.source_id);
    const NoveltiesView all = list_novelties(context, {});
    const NoveltyItem* item = nullptr;
    for (const auto* items : {&all.guidelines, &all.articles})
        for (const NoveltyItem& candidate : *items)
            if (!item && candidate.source.id == source.id)
                item = &candidate;
    const std::string identity_id = projects::current_identity(context.database).id;
    return context.database.write([&](Transaction& transaction) -> NoveltyIdeaResult {
        // Two clicks make one idea.
        KnownIdeas ideas(transaction);
        if (const auto* known = ideas.find(WorkIdentity(source)))
            return {known->id, false};
        if (!item)
            throw AppError::not_found("novedad").with_recovery(
                "Actualiza las novedades: puede que la estrategia que la trajo ya no esté activa.");
        const NoveltyReason& reason = item->reasons[0];
        Idea idea = idea_about(source, identity_id);
        const bool is_from_pubmed =
            std::ranges::find(item->reasons, "pubmed", &NoveltyReason::provider) != item->reasons.end();
        idea.origin = is_guideline(*item) ? IdeaOrigin::GUIDELINE
                      : is_from_pubmed    ? IdeaOrigin::PUBMED_QUERY
                                          : IdeaOrigin::OPENALEX;
        idea.rationale = fmt::format("La trajo tu estrategia de {} para el área «{}». Consulta enviada: {}",
                                     reason.provider_label, reason.area_label, reason.query);
        for (const FocusArea& area : profiles::current(transaction).focus_areas)
            if (area.id == reason.focus_area_id)
                idea.line_id = area.line_id;
        store::save(context, transaction, idea);
        return {idea.id, true};
    });
}

NoveltiesSummary summarize_novelties(AppContext& context)
{
    const AreasState state = areas_state(context);
    NoveltiesSummary summary{.last_success_at = latest_success(state.areas),
                             .offline_mode = state.offline_mode};
    for (const AreaView& area : state.areas)
        summary.areas.push_back(area.area.label);
    Finds finds(state.areas);
    finds.read(context.database);
    for (const auto& found : finds.items)
        ++(is_guideline(found->item) ? summary.guidelines : summary.articles);
    return summary;
}

}
