#include "library/novelties/listing.h"

#include "core/settings.h"
#include "core/store/store.h"
#include "domain/profiles.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"
#include "library/ideas/known_ideas.h"
#include "library/novelties/refresh.h"

#include <fmt/format.h>

#include <algorithm>
#include <future>
#include <map>
#include <unordered_map>

namespace vellamor::library
{

namespace
{

const std::string SEEN_UNTIL = "library.novelties_seen_until";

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

// What is needed of a source to show it, and to know it again.
struct FoundSource {
    std::string id;
    std::string title;
    std::vector<Author> authors;
    std::optional<std::string> journal;
    std::optional<std::int32_t> year;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    std::vector<std::string> publication_types;
    TextAvailability text_availability{};
    std::vector<SourceNotice> notices;
    std::optional<std::string> language;
};
RECORD(FoundSource, id, title, authors, journal, year, doi, pmid, publication_types, text_availability,
       notices, language)

std::vector<std::string> telling_types(std::vector<std::string> types)
{
    constexpr std::size_t MOST = 3;
    std::erase_if(types,
                  [](const std::string& type) { return type == "Journal Article" || type == "article"; });
    types.resize(std::min(types.size(), MOST));
    return types;
}

NoveltyItem item_of(FoundSource source)
{
    return {.title = std::move(source.title),
            .language = std::move(source.language),
            .citation = brief_citation(source.authors, source.journal, source.year),
            .doi = std::move(source.doi),
            .pmid = std::move(source.pmid),
            .publication_types = telling_types(std::move(source.publication_types)),
            .text_availability = source.text_availability,
            .notices = std::move(source.notices),
            .idea_id = {}};
}

void add_notices(std::vector<SourceNotice>& notices, const std::vector<SourceNotice>& more)
{
    for (const SourceNotice notice : more)
        if (std::ranges::find(notices, notice) == notices.end())
            notices.push_back(notice);
}

using FoundSources = std::unordered_map<std::string, FoundSource>;

FoundSources read_sources(Queries& database)
{
    // Abstracts are most of a source.
    const auto rows =
        database.query<std::string>("SELECT json_remove(data, '$.abstract_text') FROM sources WHERE id IN "
                                    "(SELECT source_id FROM novelty_hits)");
    FoundSources sources;
    for (FoundSource& source : store::decode<FoundSource>(store::kind_of<SourceRecord>(), rows))
        sources.emplace(source.id, std::move(source));
    return sources;
}

struct Search {
    const AreaView* area = nullptr;
    const StrategyView* view = nullptr;
    // Its place among all that are shown.
    std::uint32_t place = 0;
};

struct Find {
    bool is_guideline() const
    {
        return std::ranges::any_of(searches, [](const Search* search) {
            return search->view->strategy.purpose == StrategyPurpose::GUIDELINES;
        });
    }

    Rank rank;
    NoveltyItem item;
    std::vector<const Search*> searches;
};

// What the strategies of the areas have found, in its order. Each work is there once, whoever has found it.
class Finds
{
public:
    // With the ideas, each find names the one that tells of it.
    Finds(const std::vector<AreaView>& areas, Queries& database, FoundSources sources,
          KnownIdeas* ideas = nullptr)
        : ideas(ideas)
    {
        std::uint32_t place = 0;
        for (const AreaView& area : areas)
            for (const StrategyView& view : area.strategies)
                searches.emplace(view.strategy.id, Search{&area, &view, place++});
        for (const Hit& hit : database.query<Hit>(
                 "SELECT strategy_id, source_id, position, first_seen_at, last_seen_at FROM novelty_hits "
                 "ORDER BY position, source_id, first_seen_at, strategy_id")) {
            const auto search = searches.find(hit.strategy_id);
            const auto source = sources.find(hit.source_id);
            if (search != searches.end() && search->second.view->strategy.enabled && source != sources.end())
                add(hit, source->second, search->second);
        }
        std::ranges::stable_sort(finds, [](const auto& a, const auto& b) {
            if (a->rank.comes_before(b->rank) || b->rank.comes_before(a->rank))
                return a->rank.comes_before(b->rank);
            return a->item.source_ids[0] < b->item.source_ids[0];
        });
    }

    const std::vector<std::unique_ptr<Find>>& all() const { return finds; }

    const Find* of_source(const std::string& id) const
    {
        const auto found = by_source.find(id);
        return found == by_source.end() ? nullptr : found->second;
    }

private:
    // Each source is moved from when it comes for the first time.
    void add(const Hit& hit, FoundSource& source, const Search& search)
    {
        const Rank rank{.is_older = hit.last_seen_at != search.view->last_success_at,
                        .is_from_elsewhere = search.view->strategy.provider != "pubmed",
                        .position = hit.position,
                        .last_seen_at = hit.last_seen_at};
        Find*& find = by_source[hit.source_id];
        if (!find) {
            find = &find_of(std::move(source), rank);
            find->item.source_ids.push_back(hit.source_id);
        }
        std::string& first_seen = find->item.first_seen_at;
        if (first_seen.empty() || hit.first_seen_at < first_seen)
            first_seen = hit.first_seen_at;
        if (rank.comes_before(find->rank))
            find->rank = rank;
        if (std::ranges::find(find->searches, &search) == find->searches.end()) {
            find->searches.push_back(&search);
            find->item.found_by.push_back(search.place);
        }
    }

    Find& find_of(FoundSource source, const Rank& rank)
    {
        WorkIdentity work(source.id, source.title, source.doi, source.pmid, source.notices);
        WorkIndex& index = by_year[source.year];
        if (const auto place = index.find(work)) {
            add_notices(finds[*place]->item.notices, source.notices);
            return *finds[*place];
        }
        Find& find = *finds.emplace_back(std::make_unique<Find>(Find{rank, item_of(std::move(source)), {}}));
        if (const auto* idea = ideas ? ideas->find(work) : nullptr)
            find.item.idea_id = idea->id;
        index.add(std::move(work), finds.size() - 1);
        return find;
    }

    KnownIdeas* ideas;
    std::unordered_map<std::string, Search> searches;
    // Thousands are put in order, and each is large.
    std::vector<std::unique_ptr<Find>> finds;
    std::unordered_map<std::string, Find*> by_source;
    // Two services that tell of one work agree on its year.
    std::map<std::optional<std::int32_t>, WorkIndex> by_year;
};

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
                       .note = std::string(NOVELTIES_NOTE),
                       .seen_until = settings::get_or_default(context.database, SEEN_UNTIL, std::string())};
    for (const AreaView& area : state.areas)
        view.areas.push_back({area.area.id, area.area.label, area.mesh_status});
    if (args.focus_area_id)
        std::erase_if(state.areas, [&](const AreaView& area) { return area.area.id != *args.focus_area_id; });
    view.last_success_at = latest_success(state.areas);

    auto sources = std::async(std::launch::async, [&] { return read_sources(context.database); });
    KnownIdeas ideas(context.database);
    const Finds finds(state.areas, context.database, sources.get(), &ideas);
    for (const auto& find : finds.all())
        (find->is_guideline() ? view.guidelines : view.articles).push_back(std::move(find->item));
    for (AreaView& area : state.areas)
        std::ranges::move(area.strategies, std::back_inserter(view.strategies));
    view.alerts = alerts_of(view.strategies);
    return view;
}

std::uint32_t count_found_since(AppContext& context, const std::string& moment)
{
    const Finds finds(areas_state(context).areas, context.database, read_sources(context.database));
    return static_cast<std::uint32_t>(std::ranges::count_if(
        finds.all(), [&](const auto& find) { return find->item.first_seen_at >= moment; }));
}

bool note_seen(AppContext& context, const NoveltiesSeenArgs& args)
{
    return context.database.write([&](Transaction& transaction) {
        // Another window may have shown more.
        if (args.until <= settings::get_or_default(transaction, SEEN_UNTIL, std::string()))
            return false;
        settings::set(transaction, SEEN_UNTIL, args.until);
        transaction.after_commit([&] { entity_changed(context.events, EntityKind::NOVELTY, "seen"); });
        return true;
    });
}

std::vector<NoveltySighting> novelty_sightings(AppContext& context, const NoveltySightingsArgs& args)
{
    return context.database.query<NoveltySighting>(
        "SELECT strategy_id, min(first_seen_at) AS first_seen_at, max(last_seen_at) AS last_seen_at FROM "
        "novelty_hits WHERE source_id IN (SELECT value FROM json_each(?)) GROUP BY strategy_id",
        args.source_ids);
}

NoveltyIdeaResult make_idea(AppContext& context, const NoveltyIdeaArgs& args)
{
    SourceRecord source = store::get<SourceRecord>(context, args.source_id);
    const AreasState state = areas_state(context);
    const Finds finds(state.areas, context.database, read_sources(context.database));
    const Find* find = finds.of_source(source.id);
    const std::string identity_id = projects::current_identity(context.database).id;
    return context.database.write([&](Transaction& transaction) -> NoveltyIdeaResult {
        // Two clicks make one idea.
        KnownIdeas ideas(transaction);
        if (const auto* known = ideas.find(WorkIdentity(source)))
            return {known->id, false};
        if (!find)
            throw AppError::not_found("novedad").with_recovery(
                "Actualiza las novedades: puede que la estrategia que la trajo ya no esté activa.");
        const Search& search = *find->searches[0];
        add_notices(source.notices, find->item.notices);
        Idea idea = idea_about(source, identity_id);
        for (const std::string& id : find->item.source_ids)
            if (id != source.id)
                idea.source_ids.push_back(id);
        const bool is_from_pubmed = std::ranges::any_of(
            find->searches, [](const Search* search) { return search->view->strategy.provider == "pubmed"; });
        idea.origin = find->is_guideline() ? IdeaOrigin::GUIDELINE
                      : is_from_pubmed     ? IdeaOrigin::PUBMED_QUERY
                                           : IdeaOrigin::OPENALEX;
        idea.rationale =
            fmt::format("La trajo tu estrategia de {} para el área «{}». Consulta enviada: {}",
                        search.view->provider_label, search.area->area.label, search.view->resolved_query);
        for (const FocusArea& area : profiles::current(transaction).focus_areas)
            if (area.id == search.area->area.id)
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
    for (const AreaView& area : state.areas) {
        summary.areas.push_back(area.area.label);
        for (const StrategyView& view : area.strategies) {
            summary.searches += view.strategy.enabled ? 1 : 0;
            summary.answered += view.strategy.enabled && view.strategy.last_outcome == "OK" ? 1 : 0;
        }
    }
    const Finds finds(state.areas, context.database, read_sources(context.database));
    const auto seen_until = settings::get_or_default(context.database, SEEN_UNTIL, std::string());
    for (const auto& find : finds.all()) {
        ++(find->is_guideline() ? summary.guidelines : summary.articles);
        summary.unseen += find->item.first_seen_at > seen_until ? 1 : 0;
    }
    return summary;
}

}
