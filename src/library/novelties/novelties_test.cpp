#include "core/context_fixture.h"
#include "core/id.h"
#include "core/store/store.h"
#include "domain/records/ideas.h"
#include "domain/services/bibliography_fixture.h"
#include "library/areas/areas.h"
#include "library/areas/methods.h"
#include "library/novelties/listing.h"
#include "library/novelties/methods.h"
#include "library/novelties/refresh.h"
#include "library/strategy_runs.h"

namespace vellamor::library
{

namespace
{

class Shelf : public FixedBibliography
{
public:
    explicit Shelf(AppContext& context) : context(context) {}

    StrategyAnswer ask(SourceProvider service, const std::string& query, std::uint32_t most,
                       std::uint32_t page, const JobHandle& job) override
    {
        while_asking();
        if (service == refusing)
            throw AppError(ErrorCode::RATE_LIMITED, "Basta.");
        return FixedBibliography::ask(service, query, most, page, job);
    }

    SourceRecord keep(Transaction& transaction, SourceRecord found) override
    {
        store::save(context, transaction, found);
        return found;
    }

    std::optional<SourceProvider> refusing;
    std::function<void()> while_asking = [] {};

private:
    AppContext& context;
};

}

class Novelties : public ContextFixture
{
protected:
    Novelties()
    {
        search_now = register_novelties(context, router);
        context.services.provide<Bibliography>(shelf);
        save_area(context, {.id = {}, .label = "asma", .keywords = {"asma"}, .include_guidelines = true});
        shelf->answer.works = {work("1", "Asma en mayores"), work("2", "Asma en niños")};
    }

    static SourceRecord work(std::string pmid, std::string title)
    {
        return {.id = "s" + pmid, .title = std::move(title), .pmid = std::move(pmid)};
    }

    NoveltiesOutcome refresh()
    {
        return refresh_novelties(context, {}, {.focus_area_id = {}, .force = true});
    }

    std::vector<std::string> titles()
    {
        std::vector<std::string> found;
        const NoveltiesView view = list_novelties(context, {});
        for (const auto* items : {&view.guidelines, &view.articles})
            for (const NoveltyItem& item : *items)
                found.push_back(item.title);
        return found;
    }

    std::function<void()> search_now;
    const std::shared_ptr<Shelf> shelf = std::make_shared<Shelf>(context);
};

TEST_F(Novelties, TheLatestAnswerComesFirst)
{
    const std::size_t searches = areas_state(context).areas[0].strategies.size();
    EXPECT_EQ(refresh().new_items, 2);
    EXPECT_EQ(refresh().new_items, 0);
    context.clock.advance(std::chrono::hours(24));
    shelf->answer.works = {work("3", "Asma y deporte")};
    EXPECT_EQ(refresh().ok, searches);
    EXPECT_EQ(titles(), (std::vector<std::string>{"Asma y deporte", "Asma en mayores", "Asma en niños"}));
    EXPECT_EQ(refresh_novelties(context, {}, {}).skipped, searches);
}

TEST_F(Novelties, AWorkIsThereOnceWhoeverHasFoundIt)
{
    const std::string title = "Asma en mayores";
    shelf->answer.works = {
        {.id = "draft", .title = title, .year = 2024, .doi = "10.1/a", .notices = {SourceNotice::PREPRINT}},
        {.id = "article", .title = title, .year = 2025, .doi = "10.1/b"},
        {.id = "the same", .title = title, .year = 2025}};
    refresh();
    EXPECT_EQ(titles().size(), 2);
    EXPECT_TRUE(make_idea(context, {"the same"}).created);
}

TEST_F(Novelties, AWorkKeepsTheWarningsOfAllWhoTellOfItAndIsNewOnce)
{
    const std::string title = "Asma en mayores";
    shelf->answer.works = {
        {.id = "one", .title = title, .year = 2025, .doi = "10.1/a"},
        {.id = "two", .title = title, .year = 2025, .doi = "10.1/a", .notices = {SourceNotice::RETRACTED}}};
    EXPECT_EQ(refresh().new_items, 1);
    const NoveltiesView view = list_novelties(context, {});
    const NoveltyItem& item = view.articles.empty() ? view.guidelines.at(0) : view.articles.at(0);
    EXPECT_EQ(item.notices, std::vector{SourceNotice::RETRACTED});
    EXPECT_EQ(summarize_novelties(context).unseen, 1);
    EXPECT_TRUE(note_seen(context, {item.first_seen_at}));
    const auto idea = store::get<Idea>(context, make_idea(context, {"one"}).idea_id);
    EXPECT_EQ(idea.tags.size(), 1);
    EXPECT_EQ(idea.source_ids, (std::vector<std::string>{"one", "two"}));

    context.clock.advance(std::chrono::hours(24));
    shelf->answer.works.push_back({.id = "three", .title = title, .year = 2025, .doi = "10.1/a"});
    EXPECT_EQ(refresh().new_items, 0);
    EXPECT_EQ(summarize_novelties(context).unseen, 0);
}

TEST_F(Novelties, OneServiceThatRefusesHidesNothingOfTheOthers)
{
    shelf->refusing = SourceProvider::OPENALEX;
    const NoveltiesOutcome outcome = refresh();
    EXPECT_GT(outcome.ok, 0);
    EXPECT_GT(outcome.rate_limited, 0);
    EXPECT_FALSE(outcome.offline);
    EXPECT_EQ(outcome.messages.size(), 1);
    EXPECT_EQ(titles().size(), 2);
    EXPECT_EQ(list_novelties(context, {}).alerts.size(), 1);
}

TEST_F(Novelties, AStrategyThatChangesMeanwhileStaysAsItIs)
{
    const std::string id = areas_state(context).areas[0].strategies[0].strategy.id;
    bool is_changed = false;
    shelf->while_asking = [&] {
        if (!std::exchange(is_changed, true))
            update_strategy(context, {.id = id, .query = "otra", .enabled = false, .recency_days = {}});
    };
    refresh();
    const auto strategy = store::get<SearchStrategy>(context, id);
    EXPECT_EQ(strategy.query, "otra");
    EXPECT_FALSE(strategy.enabled);
    EXPECT_FALSE(strategy.last_outcome);
}

TEST_F(Novelties, NobodyIsAskedWhatIsNoLongerWanted)
{
    int asked = 0;
    shelf->while_asking = [&] {
        ++asked;
        const AreasState state = areas_state(context);
        for (const StrategyView& view : state.areas[0].strategies)
            update_strategy(context,
                            {.id = view.strategy.id, .query = {}, .enabled = false, .recency_days = {}});
    };
    refresh();
    EXPECT_EQ(asked, 1);
}

TEST_F(Novelties, WhatIsAddedMeanwhileIsAskedToo)
{
    shelf->while_asking = [&, is_added = false]() mutable {
        if (!std::exchange(is_added, true))
            save_area(context, {.id = {}, .label = "gota", .keywords = {"gout"}});
    };
    refresh();
    for (const AreaView& view : areas_state(context).areas)
        for (const StrategyView& strategy : view.strategies)
            EXPECT_EQ(strategy.strategy.last_outcome, "OK") << view.area.label;
}

TEST_F(Novelties, AChangedAreaIsSearchedAtOnce)
{
    register_areas(router, search_now);
    call("library.focus_area_save",
         R"({"label": "gota", "keywords": [], "mesh_uis": [], "include_guidelines": false})");
    Job job;
    while (job.state != JobState::SUCCEEDED) {
        const auto received = subscription.next({}, std::chrono::seconds(60));
        ASSERT_TRUE(received);
        job = told_job(*received->event);
    }
    EXPECT_EQ(titles().size(), 2);
}

TEST_F(Novelties, AWorkBecomesOneIdea)
{
    refresh();
    const NoveltyIdeaResult made = make_idea(context, {"s1"});
    EXPECT_TRUE(made.created);
    EXPECT_EQ(make_idea(context, {"s1"}).idea_id, made.idea_id);
    // Told under another number, but registered nowhere else.
    store::save(context, SourceRecord{.id = "x", .title = "Asma en mayores"});
    EXPECT_EQ(make_idea(context, {"x"}).idea_id, made.idea_id);
    const NoveltiesView view = list_novelties(context, {});
    EXPECT_EQ((view.guidelines.empty() ? view.articles : view.guidelines)[0].idea_id, made.idea_id);
}

TEST(StrategyRuns, WaitLongerAfterEachFailure)
{
    using namespace std::chrono_literals;
    const auto now = std::chrono::sys_days(std::chrono::year(2026) / 12 / 31) + 23h + 59min;
    SearchStrategy strategy{.provider = "pubmed"};
    StrategyRun run;
    const RequestFailure failure{ProviderOutcome::ERROR, "Mal"};
    for (const std::chrono::minutes pause : {5min, 10min, 20min}) {
        note_failure(run, strategy, failure, now);
        EXPECT_FALSE(is_due(strategy, run, now + pause - 1s));
        EXPECT_TRUE(is_due(strategy, run, now + pause));
    }
    note_failure(run, strategy, {ProviderOutcome::OFFLINE, "Sin red"}, now);
    EXPECT_EQ(run.failures, 3);
    EXPECT_TRUE(is_due(strategy, run, now));
    strategy.provider = "openalex";
    note_failure(run, strategy, {ProviderOutcome::RATE_LIMITED, "Cuota"}, now);
    EXPECT_EQ(run.next_attempt_at, "2027-01-01T00:05:00Z");
}

TEST(StrategyRuns, DontWaitForAClockThatWasAhead)
{
    const std::chrono::sys_days now = std::chrono::year(2026) / 12 / 31;
    SearchStrategy strategy{.provider = "pubmed"};
    strategy.last_outcome = "OK";
    strategy.last_run_at = "2031-01-01T00:00:00Z";
    EXPECT_TRUE(is_due(strategy, {}, now));
    EXPECT_TRUE(is_due(strategy, {.next_attempt_at = "2031-01-01T00:00:00Z"}, now));
}

}
