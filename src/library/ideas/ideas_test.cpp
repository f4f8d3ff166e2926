#include "core/context_fixture.h"
#include "core/id.h"
#include "core/store/store.h"
#include "domain/records/lines.h"
#include "domain/records/scripts.h"
#include "domain/services/bibliography_fixture.h"
#include "library/ideas/inbox.h"
#include "library/ideas/known_ideas.h"
#include "library/ideas/learning.h"
#include "library/ideas/methods.h"
#include "library/ideas/refresh.h"

#include <fmt/format.h>

namespace vellamor::library
{

namespace
{

SourceRecord work(std::string title, std::optional<std::string> doi, std::vector<SourceNotice> notices = {})
{
    return {.id = new_id(), .title = std::move(title), .doi = std::move(doi), .notices = std::move(notices)};
}

// Keeps what is found, by its DOI.
class Shelf : public FixedBibliography
{
public:
    explicit Shelf(AppContext& context) : context(context) {}

    std::vector<SourceRecord> search(SourceProvider service, const WorkSearch& search,
                                     const JobHandle& job) override
    {
        asked.push_back(service);
        while_asking();
        if (service == unreachable)
            throw AppError(ErrorCode::EGRESS_BLOCKED, "No se puede.");
        return FixedBibliography::search(service, search, job);
    }

    SourceRecord keep(Transaction& transaction, SourceRecord found) override
    {
        if (found.doi)
            if (const auto known = store::list_by<SourceRecord>(transaction, "doi", *found.doi);
                !known.empty())
                found.id = known[0].id;
        store::save(context, transaction, found);
        return found;
    }

    std::vector<SourceProvider> asked;
    std::optional<SourceProvider> unreachable;
    std::function<void()> while_asking = [] {};

private:
    AppContext& context;
};

}

TEST(Likeness, WorksAreOneByNumberOrByTitle)
{
    using enum SourceNotice;

    struct Case {
        SourceRecord a;
        SourceRecord b;
        bool is_same;
    };

    const Case cases[] = {
        {work("Sal y tensión", "10.1/a"), work("Otra cosa", "10.1/a"), true},
        {work("Sal y tensión en mayores", {}), work("La sal y la tensión en mayores", {}), true},
        {work("Diabetes tipo 1 en mayores", {}), work("Diabetes tipo 2 en mayores", {}), false},
        {work("Hepatitis B en la cárcel", {}), work("Hepatitis C en la cárcel", {}), false},
        {work("Ensayo en fase II de un fármaco nuevo contra el asma grave de niños y adultos jóvenes", {}),
         work("Ensayo en fase III de un fármaco nuevo contra el asma grave de niños y adultos jóvenes", {}),
         false},
        {work("Sal y tensión", "10.1/a"), work("Sal y tensión", "10.1/b"), false},
        {work("Sal y tensión", "10.1/a", {PREPRINT}), work("Sal y tensión", "10.1/b"), true},
    };
    for (const Case& one : cases)
        EXPECT_EQ(WorkIdentity(one.a).is_same(WorkIdentity(one.b)), one.is_same)
            << one.a.title << one.b.title;
}

class Ideas : public ContextFixture
{
protected:
    Ideas()
    {
        register_ideas(context, router);
        context.services.provide<Bibliography>(shelf);
        store::save(
            context,
            EditorialLine{.id = "l", .name = "Corazón", .keywords = {"ictus"}, .pubmed_queries = {"stroke"}});
    }

    IdeaView create(const Json& idea)
    {
        return from_value<IdeaView>(parse_json(router.dispatch(context, "library.idea_create", idea)));
    }

    IdeaView decide(const std::string& id, std::string_view decision)
    {
        return call<IdeaView>("library.idea_decide",
                              fmt::format(R"({{"id": "{}", "decision": "{}", "reason": "soso",
                                                                      "postponed_until": "2030-02-03"}})",
                                          id, decision));
    }

    IdeasRefreshResult refresh(const IdeasRefreshArgs& args = {}) { return refresh_ideas(context, {}, args); }

    std::int64_t count(std::string_view table)
    {
        return *context.database.query_first<std::int64_t>(fmt::format("SELECT count(*) FROM {}", table));
    }

    const std::shared_ptr<Shelf> shelf = std::make_shared<Shelf>(context);
};

TEST_F(Ideas, OnesThatAreLikeDiscardedOnesSinkAndSayWhy)
{
    const Json question = {{"title", "Otra duda"}, {"origin", "AUDIENCE_QUESTION"}};
    const float before = create(question).explanation.score;
    std::string last;
    for (int index = 0; index < 3; ++index) {
        last = create({{"title", "Duda"}, {"origin", "AUDIENCE_QUESTION"}, {"line_id", "l"}}).idea.id;
        decide(last, "DISCARD");
    }
    const IdeaView later = create(question);
    EXPECT_LT(later.explanation.score, before);
    EXPECT_EQ(later.explanation.contributions.back().label,
              "Sueles descartar o posponer ideas con origen: duda de la audiencia");
    EXPECT_EQ(ranking_state(context, {"l"}).line_id, "l");

    // What one line has forgotten doesn't come back to it by way of all lines.
    EXPECT_TRUE(reset_ranking(context, {"l"}).reset_at);
    EXPECT_EQ(ranking_state(context, {"l"}).events_used, 0);
    EXPECT_EQ(ranking_state(context, {}).events_used, 3);
    EXPECT_EQ(restore_ranking(context, {"l"}).events_used, 3);

    EXPECT_EQ(decide(last, "REOPEN").idea.status, IdeaStatus::NEW);
    EXPECT_EQ(count("feedback_events"), 2);
}

TEST_F(Ideas, OriginsByHandNeedWhatProvesThem)
{
    const std::pair<Json, bool> cases[] = {
        {{{"title", " "}, {"origin", "MANUAL"}}, false},
        {{{"title", "a"}, {"origin", "PUBMED_QUERY"}}, false},
        {{{"title", "a"}, {"origin", "GUIDELINE"}, {"origin_ref", "una guía"}}, false},
        {{{"title", "a"}, {"origin", "GUIDELINE"}, {"origin_ref", "https://ejemplo.org/g"}}, true},
        {{{"title", "a"}, {"origin", "VERIFIED_MISINFORMATION"}, {"origin_ref", "https://a b.org/cosa"}},
         false},
        {{{"title", "a"}, {"origin", "MANUAL"}, {"source_ids", boost::json::array{"nada"}}}, false},
        {{{"title", "a"}, {"origin", "MANUAL"}, {"line_id", "nada"}}, false},
    };
    for (const auto& [idea, is_taken] : cases)
        EXPECT_EQ(failure_of([&] { create(idea); }).message.empty(), is_taken) << to_json(idea);
    const IdeaView idea = create(
        {{"title", "a"}, {"origin", "MANUAL"}, {"tags", boost::json::array{" #Salud", "salud", "##"}}});
    EXPECT_EQ(idea.idea.tags, std::vector<std::string>{"Salud"});
    EXPECT_EQ(idea.idea.origin_ref, "Introducida a mano");
    EXPECT_FALSE(
        failure_of([&] {
            call("library.idea_decide",
                 fmt::format(R"({{"id": "{}", "decision": "POSTPONE", "postponed_until": "2025-02-30"}})",
                             idea.idea.id));
        }).message.empty());
}

TEST_F(Ideas, TheListWarnsOfSourcesThatWereRetractedSince)
{
    SourceRecord source = work("Sal y tensión", "10.1/a");
    store::save(context, source);
    const std::string id =
        create({{"title", "Sal"}, {"origin", "MANUAL"}, {"source_ids", boost::json::array{source.id}}})
            .idea.id;
    create({{"title", "Azúcar"}, {"origin", "MANUAL"}, {"priority", 1}});
    EXPECT_EQ(list_ideas(context, {})[0].id, id);
    source.notices = {SourceNotice::RETRACTED};
    store::save(context, source);
    const IdeaSummary last = list_ideas(context, {})[1];
    EXPECT_EQ(last.id, id);
    EXPECT_TRUE(last.has_warning);
    EXPECT_EQ(last.score, get_idea(context, {id}).explanation.score);
}

TEST_F(Ideas, BecomesOneScriptAndAnotherOnceThatIsGone)
{
    const std::string id = create({{"title", "Ictus"}, {"origin", "MANUAL"}, {"line_id", "l"}}).idea.id;
    const IdeaConversion made = convert_idea(context, {id});
    const Script script = store::get<Script>(context, made.script_id);
    EXPECT_EQ(
        script.scenes[0].notes,
        "Idea de origen: Ictus\nPor qué: La has añadido tú.\nReferencia del origen: Introducida a mano");
    EXPECT_EQ(store::get<ContentPiece>(context, made.piece_id).script_id, script.id);
    EXPECT_EQ(failure_of([&] { convert_idea(context, {id}); }).message, "Esta idea ya tiene un guion.");
    EXPECT_EQ(failure_of([&] { decide(id, "DISCARD"); }).code, ErrorCode::CONFLICT);
    EXPECT_EQ(count("scripts"), 1);

    store::remove<Script>(context, script.id);
    // Its link would lead nowhere.
    EXPECT_FALSE(get_idea(context, {id}).idea.converted_script_id);
    EXPECT_NE(convert_idea(context, {id}).script_id, script.id);
}

TEST_F(Ideas, RefreshBringsEachWorkOnceAndAsksWhoeverCanBeReached)
{
    shelf->answer.works = {work("Ictus en mayores", {}),
                           work("Ictus tipo 1", "10.1/a", {SourceNotice::PREPRINT})};
    shelf->unreachable = SourceProvider::OPENALEX;
    const IdeasRefreshResult first = refresh({.line_id = {}, .today = "2026-06-30"});
    EXPECT_EQ(first.feeds_ok, 2);
    EXPECT_EQ(first.feeds_skipped, 1);
    EXPECT_FALSE(first.offline);
    EXPECT_EQ(first.created, 5);
    EXPECT_EQ(shelf->asked.size(), 3);
    for (int run = 0; run < 3; ++run)
        EXPECT_EQ(refresh({.line_id = {}, .today = "2026-06-30"}).created, 0);
    EXPECT_EQ(count("sources"), 2);
    EXPECT_EQ(count("ideas"), 5);

    // The article takes its place beside its preprint, and a retraction reaches the library.
    shelf->answer.works = {work("Ictus tipo 1", "10.1/b", {SourceNotice::RETRACTED})};
    refresh({.line_id = {}, .today = "2026-06-30"});
    shelf->answer.works[0].notices.clear();
    refresh({.line_id = {}, .today = "2026-06-30"});
    EXPECT_EQ(count("ideas"), 5);
    EXPECT_TRUE(store::list_by<SourceRecord>(context, "doi", "10.1/b")[0].notices.empty());

    // Nobody who was not reached counts as asked.
    context.database.execute("DELETE FROM settings WHERE key = 'library.ideas.last_refresh_at'");
    shelf->failing = "";
    const IdeasRefreshResult none = refresh({.line_id = {}, .today = {}, .force = true});
    EXPECT_TRUE(none.offline);
    EXPECT_EQ(call("library.feeds_status").at("last_refresh_at"), Json());
}

TEST_F(Ideas, OneMadeDuringARefreshIsNotMadeAgain)
{
    shelf->answer.works = {work("Ictus en mayores", "10.1/a")};
    shelf->while_asking = [&] {
        if (count("sources") > 0)
            return;
        store::save(context, shelf->answer.works[0]);
        create({{"title", "Para el lunes"},
                {"origin", "MANUAL"},
                {"source_ids", boost::json::array{shelf->answer.works[0].id}}});
    };
    // All three services find it.
    EXPECT_EQ(refresh().duplicates_skipped, 3);
}

TEST_F(Ideas, NobodyIsAskedForALineThatWasArchivedMeanwhile)
{
    shelf->while_asking = [&] {
        store::update<EditorialLine>(context, "l", [](EditorialLine& line) { line.archived = true; });
    };
    refresh();
    EXPECT_EQ(shelf->asked.size(), 1);
}

}
