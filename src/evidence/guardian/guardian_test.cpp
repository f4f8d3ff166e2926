#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/records/claims.h"
#include "domain/records/guardian.h"
#include "domain/records/scripts.h"
#include "evidence/evidence_fixture.h"
#include "evidence/guardian/alerts.h"
#include "evidence/guardian/checks.h"
#include "evidence/guardian/watches.h"

namespace vellamor::evidence
{

namespace
{

using enum SourceProvider;

const MadeUpWork SALT = {.title = "Sal y presión", .doi = "10.1000/sal", .pmid = "7", .openalex_id = "W5"};

class GuardianTest : public EvidenceFixture
{
protected:
    GuardianWatch watch(std::string_view kind, std::string_view target)
    {
        return call<GuardianWatch>("evidence.watch_add",
                                   fmt::format(R"({{"kind":"{}","target":"{}"}})", kind, target));
    }

    std::string check()
    {
        const Job job = call<Job>("evidence.guardian_check");
        const auto summary =
            from_value<GuardianCheckSummary>(*wait_for_job(job.id, JobState::SUCCEEDED).result);
        return fmt::format("{} checked, {} offline, {} new", summary.checked, summary.offline,
                           summary.new_alerts);
    }

    GuardianWatch now(const GuardianWatch& watch) { return store::get<GuardianWatch>(context, watch.id); }

    std::vector<GuardianAlert> alerts() { return recent_alerts(context); }
};

}

TEST_F(GuardianTest, NewArticlesPushOutNoRetraction)
{
    const std::string id = watch("PUBMED_QUERY", "sal").id;
    context.database.write([&](Transaction& transaction) {
        insert_alert(context, transaction, {.watch_id = id, .kind = AlertKind::RETRACTION}, "Retracted");
        for (int number = 0; number < 500; ++number)
            insert_alert(context, transaction,
                         {.watch_id = id, .kind = AlertKind::NEW_POTENTIALLY_RELEVANT_ARTICLE},
                         std::to_string(number));
    });
    EXPECT_EQ(alerts().size(), 500);
    EXPECT_EQ(alerts().back().kind, AlertKind::RETRACTION);
    const auto oldest =
        context.database.query_first<std::string>("SELECT id FROM guardian_alerts WHERE dedupe_key = '0'");
    EXPECT_EQ(std::ranges::count(alerts(), oldest, &GuardianAlert::id), 0);
    context.database.execute("UPDATE guardian_alerts SET acknowledged = 1 WHERE id <> ?", oldest);
    EXPECT_EQ(std::ranges::count(alerts(), oldest, &GuardianAlert::id), 1);
    // One of them has no room there, and is found among those that were answered.
    EXPECT_EQ(reviewed_alerts(context, {499}).size(), 499);
    EXPECT_EQ(reviewed_alerts(context, {1000}).size(), 500);
}

TEST_F(GuardianTest, ARetractionIsToldOnce)
{
    literature.add(SALT);
    const SourceRecord source = resolve("7");
    const GuardianWatch doi = watch("DOI", "https://doi.org/10.1000/SAL.");
    EXPECT_EQ(watch("DOI", "doi:10.1000/sal").id, doi.id);
    const std::string project = projects::default_project(context).id;
    store::save(context, ContentPiece{.id = "p", .project_id = project, .script_id = "s"});
    store::save(context, Claim{.id = "c", .script_id = "s", .links = {{.source_id = source.id}}});
    // Another only has it among its references.
    store::save(context, Script{.id = "t", .scenes = {{.blocks = {{.source_ids = {source.id}}}}}});
    store::save(context, ContentPiece{.id = "q", .project_id = project, .script_id = "t"});
    EXPECT_EQ(check(), "1 checked, 0 offline, 0 new");

    MadeUpWork retracted = SALT;
    retracted.is_retracted = true;
    retracted.update = "correction";
    literature.add(retracted);
    EXPECT_EQ(check(), "1 checked, 0 offline, 2 new");
    EXPECT_EQ(check(), "1 checked, 0 offline, 0 new");
    const auto told = alerts();
    const GuardianAlert& alert = told[0].kind == AlertKind::RETRACTION ? told[0] : told[1];
    EXPECT_EQ(alert.title, "«Sal y presión» está retractado o retirado");
    EXPECT_EQ(alert.affected_piece_ids, (std::vector<std::string>{"p", "q"}));
    EXPECT_NE(alert.explanation.find("(Crossref, PubMed, OpenAlex)"), std::string::npos) << alert.explanation;
    EXPECT_NE(alert.explanation.find("el aviso «Retractado». Afecta a 1 afirmación y 2 piezas."),
              std::string::npos);
}

TEST_F(GuardianTest, TheFirstAnswerOfAQueryIsWhereItBegins)
{
    const GuardianWatch query = watch("PUBMED_QUERY", " sal ");
    EXPECT_EQ(check(), "1 checked, 0 offline, 0 new");
    EXPECT_EQ(now(query).last_outcome, "OK (línea base de 0 resultados)");
    literature.add(SALT);
    EXPECT_EQ(check(), "1 checked, 0 offline, 1 new");
    EXPECT_EQ(alerts()[0].title, "Nuevo artículo potencialmente relevante: «Sal y presión»");
    EXPECT_EQ(alerts()[0].new_source_id, resolve("7").id);
    EXPECT_EQ(check(), "1 checked, 0 offline, 0 new");
}

TEST_F(GuardianTest, WhatIsTooMuchForOneCheckIsToldByTheNext)
{
    watch("PUBMED_QUERY", "sal");
    check();
    for (int number = 1; number <= 12; ++number)
        literature.add({.title = fmt::format("Sal {}", number), .pmid = std::to_string(number)});
    EXPECT_EQ(check(), "1 checked, 0 offline, 10 new");
    EXPECT_EQ(check(), "1 checked, 0 offline, 2 new");
    EXPECT_EQ(check(), "1 checked, 0 offline, 0 new");
}

TEST_F(GuardianTest, WhatCouldNotBeAskedKeepsItsDate)
{
    literature.add(SALT);
    const GuardianWatch doi = watch("DOI", "10.1000/sal");
    const GuardianWatch query = watch("PUBMED_QUERY", "sal");
    check();
    const auto before = now(doi).last_checked_at;
    fail({PUBMED, CROSSREF, OPENALEX});
    EXPECT_EQ(check(), "0 checked, 1 offline, 0 new");
    EXPECT_EQ(now(doi).last_checked_at, before);
    EXPECT_EQ(now(query).last_outcome, "REFUSED");
    for (const SourceProvider service : {CROSSREF, PUBMED, OPENALEX})
        literature.set(service, {});
    literature.forget_all();
    EXPECT_EQ(check(), "2 checked, 0 offline, 0 new");
    EXPECT_EQ(now(doi).last_outcome, "NOT_FOUND");
}

TEST_F(GuardianTest, QueriesThatAreRefusedKeepNobodyFromBeingAsked)
{
    literature.add(SALT);
    std::vector<GuardianWatch> queries;
    for (const char* target : {"(((", "((((", "(((((", "((((((", "sal"})
        queries.push_back(watch("PUBMED_QUERY", target));
    EXPECT_EQ(check(), "1 checked, 0 offline, 0 new");
    EXPECT_EQ(now(queries[0]).last_outcome, "REFUSED");
    EXPECT_FALSE(now(queries[0]).last_checked_at);
    EXPECT_TRUE(now(queries[4]).last_checked_at);
}

TEST_F(GuardianTest, WhatTheUserChangesDuringACheckStands)
{
    literature.add(SALT);
    const GuardianWatch off = watch("DOI", "10.1000/sal");
    const GuardianWatch gone = watch("PUBMED_QUERY", "sal");
    literature.set(PUBMED, {.delay_ms = 300});
    const Job job = call<Job>("evidence.guardian_check");
    wait_for_job(job.id, JobState::RUNNING);
    call("evidence.watch_toggle", fmt::format(R"({{"id":"{}","enabled":false}})", off.id));
    call_with("evidence.watch_delete", gone.id);
    wait_for_job(job.id, JobState::SUCCEEDED);
    const auto watches = store::list_all<GuardianWatch>(context);
    ASSERT_EQ(watches.size(), 1);
    EXPECT_FALSE(watches[0].enabled);
}

TEST_F(GuardianTest, WhatIsReliedOnIsWatchedUnlessTheUserSaysNo)
{
    literature.add(SALT);
    const SourceRecord source = resolve("7");
    const auto rely = [&] {
        context.database.write(
            [&](Transaction& transaction) { ensure_source_watch(context, transaction, source); });
        return store::list_all<GuardianWatch>(context);
    };
    const GuardianWatch made = rely().at(0);
    EXPECT_EQ(made.target, "10.1000/sal");
    EXPECT_EQ(made.source_id, source.id);
    call("evidence.watch_toggle", fmt::format(R"({{"id":"{}","enabled":false}})", made.id));
    EXPECT_FALSE(rely().at(0).enabled);
    EXPECT_EQ(rely().size(), 1);
}

TEST_F(GuardianTest, ChecksItselfFromTheMomentItIsWanted)
{
    const auto has_been_queued = [&] {
        for (int tries = 0; tries < 200; ++tries) {
            if (!jobs::list(context, {}).empty())
                return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return false;
    };
    context.clock.advance(std::chrono::hours(1));
    call("evidence.guardian_settings_set", R"({"auto_check":true,"interval_hours":720})");
    EXPECT_TRUE(has_been_queued());
    EXPECT_EQ(failure_of([&] {
                  call("evidence.guardian_settings_set", R"({"auto_check":true,"interval_hours":721})");
              }).message,
              "El intervalo debe estar entre 1 hora y 30 días.");
}

TEST_F(GuardianTest, AnAlertIsAnsweredWithAReason)
{
    watch("PUBMED_QUERY", "sal");
    check();
    literature.add(SALT);
    check();
    const std::string id = alerts()[0].id;
    const auto acknowledge = [&](std::string_view note, bool changes_consensus) {
        return call<GuardianAlert>("evidence.alert_ack",
                                   fmt::format(R"({{"id":"{}","note":"{}","mark_consensus_change":{}}})", id,
                                               note, changes_consensus));
    };
    EXPECT_EQ(failure_of([&] { acknowledge("  demasiado corta   ", true); }).code, ErrorCode::INVALID_INPUT);
    EXPECT_FALSE(alerts()[0].acknowledged);
    EXPECT_EQ(acknowledge("Guía europea de 2026", true).kind, AlertKind::DEMONSTRATED_CONSENSUS_CHANGE);
    EXPECT_EQ(acknowledge(" ", false).human_note, std::nullopt);
    EXPECT_TRUE(alerts()[0].acknowledged);
}

}
