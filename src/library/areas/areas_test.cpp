#include "library/areas/areas.h"

#include "core/context_fixture.h"
#include "core/store/store.h"
#include "domain/profiles.h"
#include "domain/services/ai_gateway_fixture.h"
#include "domain/services/bibliography_fixture.h"
#include "library/areas/headings.h"
#include "library/areas/methods.h"
#include "library/areas/proposals.h"

namespace vellamor::library
{

namespace
{

using enum MeshStatus;
using Texts = std::vector<std::string>;

class AreasTest : public ContextFixture
{
protected:
    AreasTest()
    {
        register_areas(router);
        context.services.provide<Bibliography>(bibliography);
        context.services.provide<AiGateway>(gateway);
        bibliography->thesaurus = {
            {"asma", {{"D001249", "Asthma"}, {"D029424", "Pulmonary Disease, Chronic Obstructive"}}}};
    }

    AreaView save(const FocusAreaSaveArgs& args) { return save_area(context, args); }

    // A topic with two headings.
    AreaView save_asthma()
    {
        look_up_area(context, {.label = "asma", .search_term = {}});
        return save(
            {.id = {}, .label = "asma", .mesh_uis = {"D001249", "D029424"}, .include_guidelines = true});
    }

    void find_something(const SearchStrategy& strategy)
    {
        context.database.execute(
            "INSERT INTO novelty_hits VALUES (?, 's', ?, 'pubmed', 'ARTICLES', 0, '', '')", strategy.id,
            strategy.focus_area_id);
        context.database.execute("INSERT INTO novelty_strategy_state(strategy_id, failures, last_total) "
                                 "VALUES (?, 2, 7)",
                                 strategy.id);
        store::update<SearchStrategy>(context, strategy.id,
                                      [](SearchStrategy& found) { found.last_outcome = "OK"; });
    }

    std::int64_t count(const std::string& table)
    {
        return context.database.query<std::int64_t>("SELECT count(*) FROM " + table).front();
    }

    const std::shared_ptr<FixedBibliography> bibliography = std::make_shared<FixedBibliography>();
    const std::shared_ptr<FixedGateway> gateway = std::make_shared<FixedGateway>();
};

Texts slugs(std::string_view query)
{
    Texts found;
    for (const Specialty& specialty : search_specialties(query))
        found.push_back(specialty.slug);
    return found;
}

}

TEST(Specialties, AreFoundWhileTheirNameIsTyped)
{
    EXPECT_EQ(slugs(" ¿? ").size(), 59);
    EXPECT_EQ(slugs("cardio"), (Texts{"cardiologia", "cirugia-cardiovascular"}));
    EXPECT_EQ(slugs("logia").front(), "alergologia");
    EXPECT_EQ(slugs("MEDICA"), slugs("médica"));
    const std::pair<std::string, std::string> cases[] = {
        {"Alergias", "alergologia"},
        {"Dermatología y venereología", "dermatologia"},
        {"riñón", "nefrologia"},
        {"Cardiologia intervencionista", ""},
        {"", ""},
    };
    for (const auto& [label, slug] : cases)
        EXPECT_EQ(match_specialty(label).value_or(Specialty()).slug, slug) << label;
    for (const Specialty& specialty : search_specialties("")) {
        EXPECT_EQ(match_specialty(specialty.label)->slug, specialty.slug);
        EXPECT_FALSE(specialty.search_terms.empty());
    }
}

TEST(RuleStrategies, SearchByHeadingsAndKeywords)
{
    const auto strategies =
        rule_strategies({.label = "Asma",
                         .kind = FocusAreaKind::SPECIALTY,
                         .mesh_terms = {{.ui = "D001249", .name = "Asthma"},
                                        {.ui = "D029424", .name = "Pulmonary Disease, Chronic Obstructive"}},
                         .keywords = {"inhaladores", "EPOC", "epoc"},
                         .include_guidelines = true,
                         .audience = {},
                         .line_id = {}},
                        {});
    ASSERT_EQ(strategies.size(), 4);
    const std::string topic =
        R"(("Asthma"[MeSH Major Topic] OR "Pulmonary Disease, Chronic Obstructive")"
        R"([MeSH Major Topic] OR "inhaladores"[Title/Abstract] OR "EPOC"[Title/Abstract]))";
    EXPECT_EQ(strategies[0].query,
              topic +
                  R"( AND ("Randomized Controlled Trial"[Publication Type] OR "Meta-Analysis"[Publication )"
                  R"(Type] OR "Systematic Review"[Publication Type]) AND "last 90 days"[edat])");
    EXPECT_TRUE(strategies[0].explanation.starts_with(
        "Artículos cuyo tema principal es «Asthma» (D001249) o «Pulmonary Disease, Chronic Obstructive» "
        "(D029424) según el tesauro MeSH de la NLM ("))
        << strategies[0].explanation;
    EXPECT_TRUE(strategies[0].explanation.ends_with(
        "), o que mencionan «inhaladores» o «EPOC» en el título o el resumen, incorporados a PubMed en los "
        "últimos 90 días. Como es un área amplia, se limita a ensayos aleatorizados, metaanálisis y "
        "revisiones "
        "sistemáticas. Los más recientes primero."))
        << strategies[0].explanation;
    EXPECT_EQ(strategies[1].query,
              fmt::format("{} AND {} AND \"last 730 days\"[edat]", topic, GUIDELINE_TYPES));
    EXPECT_EQ(strategies[2].query,
              R"(filter=title.search:"Asthma"|"Chronic Obstructive Pulmonary Disease"|"inhaladores"|"EPOC",)"
              "type:article|review,from_publication_date:{desde},to_publication_date:{hasta}"
              "&sort=publication_date:desc");
    EXPECT_TRUE(strategies[3].query.find(",title.search:guideline|guidelines|consensus|recommendations,") !=
                std::string::npos);
}

TEST(RuleStrategies, FallBackOnTheName)
{
    const auto strategies = rule_strategies({.label = "Dermatología", .audience = {}, .line_id = {}}, {});
    ASSERT_EQ(strategies.size(), 2);
    EXPECT_EQ(strategies[0].query, R"("Dermatología"[Title/Abstract] AND "last 90 days"[edat])");
    EXPECT_TRUE(rule_strategies({.label = "«»", .audience = {}, .line_id = {}}, {}).empty());
}

TEST(RuleStrategies, ResolveTheirDates)
{
    const SearchStrategy strategy = {.provider = "openalex",
                                     .query = "?filter=a:{desde},b:{hasta} ",
                                     .recency_days = 90,
                                     .last_run_at = {},
                                     .last_outcome = {},
                                     .last_result_count = {}};
    using namespace std::chrono;
    EXPECT_EQ(resolve_query(strategy, sys_days(2025y / March / 31d)), "filter=a:2024-12-31,b:2025-03-31");
}

TEST_F(AreasTest, AnAreaIsThereWithItsSearches)
{
    EXPECT_EQ(failure_of([&] { save({.id = {}, .label = "asma", .mesh_uis = {"D001249"}}); }).message,
              "El descriptor D001249 no procede de una consulta a la NLM hecha desde esta instalación.");
    EXPECT_EQ(count("search_strategies"), 0);
    EXPECT_TRUE(profiles::current(context).focus_areas.empty());

    const AreaView area = save_asthma();
    EXPECT_EQ(area.mesh_status, CONFIRMED);
    EXPECT_EQ(area.mesh_details.size(), 2);
    Texts searches;
    for (const StrategyView& view : area.strategies) {
        searches.push_back(fmt::format("{} {}", view.provider_label, to_text(view.strategy.purpose)));
        EXPECT_TRUE(view.matches_rules);
    }
    EXPECT_EQ(searches,
              (Texts{"PubMed ARTICLES", "PubMed GUIDELINES", "OpenAlex ARTICLES", "OpenAlex GUIDELINES"}));
    EXPECT_EQ(to_json(areas_state(context).areas), "[" + to_json(area) + "]");

    EXPECT_EQ(failure_of([&] { save({.id = {}, .label = "  ASMA "}); }).code, ErrorCode::CONFLICT);
    find_something(area.strategies[0].strategy);
    EXPECT_TRUE(delete_area(context, {area.area.id}));
    EXPECT_FALSE(delete_area(context, {area.area.id}));
    for (const char* table :
         {"search_strategies", "novelty_hits", "novelty_strategy_state", "library_focus_area_meta"})
        EXPECT_EQ(count(table), 0) << table;
    EXPECT_EQ(count("library_mesh_descriptors"), 2);
}

TEST_F(AreasTest, AnAreaKeepsWhatItsChangeDoesNotName)
{
    const AreaView area = save({.id = {},
                                .label = "Alergias",
                                .kind = {},
                                .keywords = {" polen  de olivo", "Polen de olivo", ""},
                                .audience = Audience::PATIENTS});
    EXPECT_EQ(area.area.kind, FocusAreaKind::SPECIALTY);
    EXPECT_EQ(area.area.keywords, Texts{"polen de olivo"});
    const AreaView changed = save({.id = area.area.id, .label = "ALERGIAS"});
    EXPECT_EQ(changed.area.audience, Audience::PATIENTS);
    EXPECT_EQ(changed.area.created_at, area.area.created_at);
}

TEST_F(AreasTest, StatusTellsWhetherHeadingsWereSeen)
{
    const std::string id = save({.id = {}, .label = "asma"}).area.id;
    look_up_area(context, {.label = "asma", .search_term = {}});

    struct Case {
        Texts uis;
        bool reviewed;
        MeshStatus expected;
    };

    const Case steps[] = {{{}, false, PENDING},
                          {{}, true, KEYWORDS_ONLY},
                          {{}, false, KEYWORDS_ONLY},
                          {{"D001249", " D001249", ""}, false, CONFIRMED},
                          {{}, false, PENDING}};
    for (const auto& [uis, reviewed, expected] : steps)
        EXPECT_EQ(save({.id = id, .label = "asma", .mesh_uis = uis, .mesh_reviewed = reviewed}).mesh_status,
                  expected);
}

TEST_F(AreasTest, AnotherSearchForgetsWhatTheOldOneFound)
{
    const AreaView area = save_asthma();
    const SearchStrategy articles = area.strategies[2].strategy;
    const auto update = [&](const std::string& id, std::optional<std::string> query,
                            std::optional<std::uint32_t> days) {
        return update_strategy(context, {id, std::move(query), {}, days});
    };
    find_something(articles);
    EXPECT_EQ(update_strategy(context, {articles.id, articles.query + " ", false, 90}).last_total, 7);
    EXPECT_EQ(count("novelty_hits"), 1);

    // Its text doesn't name the days.
    StrategyView edited = update(articles.id, {}, 30);
    EXPECT_EQ(edited.strategy.query, articles.query);
    EXPECT_FALSE(edited.matches_rules);
    EXPECT_EQ(edited.strategy.origin, StrategyOrigin::USER_EDITED);
    EXPECT_TRUE(edited.strategy.explanation.starts_with("Consulta editada a mano"));
    EXPECT_EQ(edited.strategy.last_outcome, std::nullopt);
    EXPECT_EQ(edited.last_total, std::nullopt);
    EXPECT_EQ(count("novelty_hits"), 0);
    EXPECT_FALSE(edited.strategy.enabled);

    save({.id = area.area.id, .label = "asma", .mesh_uis = {"D001249"}, .include_guidelines = true});
    EXPECT_EQ(store::get<SearchStrategy>(context, articles.id).recency_days, 30);
    const StrategyView reset = reset_strategy(context, {articles.id});
    EXPECT_TRUE(reset.matches_rules);
    EXPECT_EQ(reset.strategy.recency_days, 90);
    EXPECT_NE(reset.strategy.query, articles.query);
    EXPECT_EQ(reset.strategy.origin, StrategyOrigin::RULES);

    // One that is the rules' again is explained by them.
    const SearchStrategy pubmed = areas_state(context).areas[0].strategies[0].strategy;
    EXPECT_TRUE(update(pubmed.id, {}, 10).strategy.query.ends_with("\"last 10 days\"[edat]"));
    EXPECT_EQ(update(pubmed.id, pubmed.query, {}).strategy.explanation, pubmed.explanation);

    EXPECT_EQ(failure_of([&] { update(pubmed.id, "(asma", {}); }).message,
              "La consulta no se puede guardar: Hay un paréntesis sin cerrar.");
    EXPECT_EQ(failure_of([&] { update(pubmed.id, {}, 3651); }).message,
              "La ventana debe estar entre 1 y 3.650 días.");
}

TEST_F(AreasTest, ASearchIsTriedAsItStandsOnTheScreen)
{
    const AreaView area = save_asthma();
    const std::string id = area.strategies[0].strategy.id;
    bibliography->answer = {.total = 12, .translation = "asthma[MeSH]", .warnings = {"x"}};
    const StrategyCheckResult result = check_strategy(context, {id, " asma ", 10});
    EXPECT_EQ(result.total, 12);
    EXPECT_EQ(result.sent, "(asma) AND \"last 10 days\"[edat]");
    EXPECT_EQ(bibliography->question, result.sent);
    EXPECT_EQ(to_json(areas_state(context).areas[0]), to_json(area));

    bibliography->failing = "";
    bibliography->failure = AppError(ErrorCode::RATE_LIMITED, "");
    EXPECT_EQ(check_strategy(context, {id, {}, {}}).message,
              "PubMed ha limitado las peticiones por ahora. No significa que no haya resultados.");
    context.egress.set_offline(true);
    EXPECT_EQ(check_strategy(context, {id, {}, {}}).outcome, ProviderOutcome::OFFLINE);
    EXPECT_EQ(failure_of([&] { check_strategy(context, {id, " ", {}}); }).code, ErrorCode::INVALID_INPUT);
}

TEST_F(AreasTest, HeadingsOfASpecialtyComeByItsOwnTerms)
{
    bibliography->thesaurus = {
        {"Cardiovascular Diseases", {{"D1", "Cardiovascular Diseases"}, {"D2", "Heart"}}},
        {"Heart Diseases", {{"D2", "Heart"}, {"D3", "Heart Diseases"}}}};
    bibliography->failing = "Cardiology";
    const AreaLookupResult result = look_up_area(context, {"  cardio ", " "});
    EXPECT_EQ(result.kind, FocusAreaKind::SPECIALTY);
    ASSERT_EQ(result.groups.size(), 2);
    EXPECT_EQ(result.groups[1].descriptors.size(), 1);
    EXPECT_EQ(result.outcome, ProviderOutcome::OFFLINE);
    EXPECT_EQ(count("library_mesh_descriptors"), 3);

    EXPECT_EQ(look_up_area(context, {"cardio", "heart"}).groups.at(0).term, "heart");
    EXPECT_EQ(failure_of([&] {
                  look_up_area(context, {"asma", std::string(201, 'a')});
              }).message,
              "El término es demasiado largo para buscarlo en el tesauro MeSH.");
}

TEST_F(AreasTest, AProposedQueryUsesTheAreasHeadingsOnly)
{
    EXPECT_EQ(headings_in(
                  R"("Diabetes Mellitus/therapy"[MeSH Terms:noexp] OR (heart failure[mh] AND x NOT stroke[ )"
                  R"(MAJR ]) OR asthma[tiab])"),
              (Texts{"Diabetes Mellitus", "heart failure", "stroke"}));

    const AreaView area = save_asthma();
    const std::string articles = area.strategies[0].strategy.id;
    const std::string guidelines = area.strategies[1].strategy.id;
    const auto propose = [&](const std::string& strategy, const std::string& query) {
        prepare_proposal(context, {strategy});
        gateway->answer =
            to_json(std::map<std::string, std::string>{{"query", query}, {"rationale", "Porque."}});
        return run_proposal(context, {"token"});
    };
    const auto refusal = [&](const std::string& strategy, const std::string& query) {
        return failure_of([&] { propose(strategy, query); }).detail.value_or("");
    };
    const StrategyAiProposal proposal = propose(articles, "ASTHMA[mh]\n OR  wheeze");
    EXPECT_EQ(proposal.query, "(ASTHMA[mh] OR wheeze) AND \"last 90 days\"[edat]");
    EXPECT_TRUE(gateway->request.user.find("\n- Asthma (D001249)\n") != std::string::npos)
        << gateway->request.user;
    EXPECT_EQ(gateway->request.untrusted.size(), 2);
    EXPECT_EQ(
        refusal(articles, "stroke[mh]"),
        "la consulta propuesta usa como MeSH «stroke», que no está entre los descriptores confirmados en "
        "la NLM para esta área");
    EXPECT_EQ(refusal(articles, "(asthma"), "Hay un paréntesis sin cerrar.");
    EXPECT_EQ(refusal(guidelines, "asthma[mh]"),
              "la consulta propuesta ha quitado o cambiado el filtro de guías y consensos");

    const StrategyView accepted = accept_proposal(context, {articles, proposal.query});
    EXPECT_EQ(accepted.strategy.origin, StrategyOrigin::AI_PROPOSED);
    EXPECT_EQ(accepted.strategy.query, proposal.query);
    save({.id = area.area.id, .label = "asma", .mesh_uis = {"D029424"}});
    EXPECT_EQ(failure_of([&] {
                  accept_proposal(context, {articles, proposal.query});
              }).code,
              ErrorCode::INVALID_INPUT);
    EXPECT_EQ(failure_of([&] { prepare_proposal(context, {area.strategies[2].strategy.id}); }).code,
              ErrorCode::INVALID_INPUT);
}

TEST_F(AreasTest, TheLastAnswerIsGivenOnlyWhileItHolds)
{
    const auto expect_current = [&](const char* change) {
        EXPECT_EQ(to_sorted_json(call("library.focus_areas")), to_sorted_json(areas_state(context)))
            << change;
    };
    expect_current("none");
    const AreaView area = save_asthma();
    expect_current("a new area");
    expect_current("none again");
    find_something(area.strategies[0].strategy);
    expect_current("a search");
    context.database.execute("UPDATE novelty_strategy_state SET last_error = 'x'");
    expect_current("a failure");
    context.database.execute("UPDATE library_focus_area_meta SET search_term = 'x'");
    expect_current("another term");
    context.egress.set_offline(true);
    expect_current("no connection");
    context.clock.advance(std::chrono::hours(24));
    expect_current("another day");
}

TEST_F(AreasTest, TheWelcomeEndsOnce)
{
    EXPECT_EQ(set_occupation(context, {"  Médica   de familia "}).occupation, "Médica de familia");
    EXPECT_EQ(failure_of([&] { set_occupation(context, {std::string(201, 'a')}); }).message,
              "Descríbelo en menos de 200 caracteres; podrás ampliarlo en Perfil.");
    const auto first = complete_onboarding(context, {.skipped = true}).onboarding_completed_at;
    ASSERT_TRUE(first);
    EXPECT_EQ(complete_onboarding(context, {}).onboarding_completed_at, first);
    EXPECT_EQ(failure_of([&] { reset_areas(context); }).code, ErrorCode::UNSUPPORTED);
}

TEST_F(AreasTest, NothingIsLostWhileTheProfileIsSavedElsewhere)
{
    std::atomic<int> saved = 0;
    std::jthread window([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            context.database.write([&](Transaction& transaction) {
                profiles::update(context, transaction, [&](BrandProfile& profile) {
                    profile.bio = std::to_string(std::stoi("0" + profile.bio) + 1);
                });
            });
            ++saved;
        }
    });
    std::string last;
    for (int number = 0; number < 20; ++number) {
        const std::string id = save({.id = {}, .label = fmt::format("Tema {}", number)}).area.id;
        if (number % 2 == 1)
            delete_area(context, {last});
        last = id;
    }
    window.request_stop();
    window.join();
    const BrandProfile profile = profiles::current(context);
    EXPECT_EQ(profile.focus_areas.size(), 10);
    EXPECT_EQ(profile.bio, std::to_string(saved));
}

}
