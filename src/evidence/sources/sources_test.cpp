#include "core/audit.h"
#include "core/store/store.h"
#include "domain/records/claims.h"
#include "domain/records/guardian.h"
#include "domain/records/orcid.h"
#include "domain/records/scripts.h"
#include "domain/services/restore_listener.h"
#include "evidence/evidence_fixture.h"
#include "evidence/guardian/alerts.h"
#include "evidence/guardian/watches.h"
#include "evidence/sources/checking.h"
#include "evidence/sources/declared.h"
#include "evidence/sources/rules.h"
#include "evidence/sources/search.h"
#include "evidence/sources/texts.h"

namespace vellamor::evidence
{

namespace
{

using enum SourceProvider;
using Texts = std::vector<std::string>;

const MadeUpWork SALT = {.title = "Sal y presión",
                         .doi = "10.1000/sal",
                         .pmid = "7",
                         .pmcid = "PMC55",
                         .openalex_id = "W5",
                         .abstract_text = "Sube."};

class SourcesTest : public EvidenceFixture
{
protected:
    RevalidationOutcome revalidate(const SourceRecord& source)
    {
        return call_with<RevalidationOutcome>("evidence.source_revalidate", source.id);
    }

    std::vector<SourceRecord> stored() { return store::list_all<SourceRecord>(context); }
};

}

TEST_F(SourcesTest, AWorkIsFoundByAnyOfItsNumbers)
{
    literature.add(SALT);
    const SourceRecord source = resolve("https://doi.org/10.1000/SAL");
    EXPECT_EQ(source.provider, CROSSREF);
    EXPECT_EQ(source.confirmed_by, (std::vector{PUBMED, OPENALEX}));
    EXPECT_EQ(source.pmid, "7");
    EXPECT_EQ(source.openalex_id, "W5");
    for (const std::string number : {"pmid:007", "W5", "10.1000/sal", "pmc55"}) {
        const SourceRecord again = resolve(number);
        EXPECT_EQ(again.id, source.id) << number;
        EXPECT_EQ(again.version, 1) << number;
    }
    EXPECT_EQ(stored().size(), 1);
    EXPECT_EQ(audit::list(context, {})[0].subject, "source:" + source.id);
}

TEST_F(SourcesTest, AWholeBookIsNoTitle)
{
    literature.add({.title = "Largo" + std::string(5'000, 'a'), .doi = "10.1000/l", .pmid = "10"});
    for (int times = 0; times < 2; ++times)
        EXPECT_EQ(resolve("10.1000/l").title.size(), 1'000);
}

TEST_F(SourcesTest, ANumberLeadsToNoOtherArticleAndNoOtherAddress)
{
    // PubMed finds this one too when it drops what it doesn't understand.
    literature.add({.title = "10 1000 a b", .pmid = "8"});
    literature.add({.title = "Raro", .doi = "10.1000/a?b#c%d", .pmid = "9"});
    EXPECT_EQ(resolve("10.1000/a?b#c%d").pmid, "9");
    EXPECT_EQ(failure_of([&] { resolve("10.1000/a(b)"); }).code, ErrorCode::NOT_FOUND);
    EXPECT_EQ(failure_of([&] { resolve("10.1000/../../x"); }).message, "Eso no es un DOI ni un PMID.");
    for (const TestServer::Request& request : literature.requests(CROSSREF))
        EXPECT_TRUE(request.target.starts_with("/works/10.1000/a")) << request.target;
}

TEST_F(SourcesTest, UnknownIsOnlyWhatAllHaveBeenAskedAbout)
{
    for (const SourceProvider service : {CROSSREF, PUBMED, OPENALEX}) {
        fail({service});
        EXPECT_NE(failure_of([&] { resolve("10.1000/nada"); }).code, ErrorCode::NOT_FOUND)
            << to_text(service);
        literature.set(service, {});
    }
    EXPECT_EQ(failure_of([&] { resolve("10.1000/nada"); }).message,
              "Ningún proveedor oficial conoce el DOI 10.1000/nada. No se ha creado ninguna referencia.");
    EXPECT_TRUE(stored().empty());
    // A chapter of a book is no article for PubMed.
    literature.add({.title = "Capítulo", .pmid = "77", .openalex_id = "W7"});
    EXPECT_EQ(resolve("77").title, "Capítulo");
    literature.add({.title = "Manuscrito", .pmcid = "PMC88", .openalex_id = "W8"});
    EXPECT_EQ(resolve("PMC88").title, "Manuscrito");
}

TEST_F(SourcesTest, NothingIsLostWhoeverFailsOrForgets)
{
    MadeUpWork work = SALT;
    work.is_retracted = true;
    literature.add(work);
    const SourceRecord whole = resolve("7");
    const std::vector<SourceProvider> failing[] = {
        {CROSSREF}, {PUBMED}, {OPENALEX}, {CROSSREF, PUBMED}, {PUBMED, OPENALEX}, {CROSSREF, OPENALEX}};
    std::string last_checked_at = whole.last_checked_at;
    // Some fail, and others have lost the work for a while.
    for (const int status : {400, 404})
        for (const auto& services : failing) {
            for (const SourceProvider service : services)
                literature.set(service, {.status = status});
            const RevalidationOutcome checked = revalidate(whole);
            // Who is silent may know what the others don't.
            const bool is_silent = status == 400 && services != std::vector{OPENALEX};
            EXPECT_EQ(checked.outcome, is_silent ? RevalidationResult::PARTIAL : RevalidationResult::OK);
            EXPECT_EQ(checked.source.last_checked_at == last_checked_at, is_silent);
            last_checked_at = checked.source.last_checked_at;
            EXPECT_FALSE(checked.changed);
            EXPECT_EQ(checked.source.notices, whole.notices);
            EXPECT_EQ(checked.source.abstract_text, whole.abstract_text);
            EXPECT_EQ(checked.source.openalex_id, "W5");
            for (const SourceProvider service : services)
                literature.set(service, {});
        }
    fail({CROSSREF, PUBMED, OPENALEX});
    const RevalidationOutcome offline = revalidate(whole);
    EXPECT_EQ(offline.outcome, RevalidationResult::OFFLINE);
    EXPECT_EQ(resolve("10.1000/sal").last_checked_at, offline.source.last_checked_at);

    for (const SourceProvider service : {CROSSREF, PUBMED, OPENALEX})
        literature.set(service, {});
    // When all agree that it was a mistake, the notice goes.
    literature.add(SALT);
    const RevalidationOutcome cleared = revalidate(whole);
    EXPECT_TRUE(cleared.changed);
    EXPECT_EQ(cleared.source.version, 2);
    EXPECT_TRUE(cleared.source.notices.empty());
}

// Nobody has said that it stands, so no date says so.
TEST_F(SourcesTest, ARetractionThatNobodyCouldTellOfIsNotRuledOut)
{
    literature.add(SALT);
    fail({PUBMED});
    const SourceRecord source = resolve("10.1000/sal");
    EXPECT_EQ(source.last_checked_at, "");
    // Crossref has never heard of it now, which says nothing for PubMed.
    literature.set(CROSSREF, {.status = 404});
    const RevalidationOutcome half = revalidate(source);
    EXPECT_EQ(half.outcome, RevalidationResult::PARTIAL);
    EXPECT_EQ(half.silent, std::vector{PUBMED});
    EXPECT_EQ(half.source.last_checked_at, "");
    EXPECT_EQ(half.source.version, source.version);
    for (const SourceProvider service : {CROSSREF, PUBMED})
        literature.set(service, {});
    EXPECT_NE(revalidate(source).source.last_checked_at, "");
}

TEST_F(SourcesTest, WhoAnswersChangesNothing)
{
    literature.add(SALT);
    const std::vector<SourceProvider> services = {CROSSREF, PUBMED, OPENALEX};
    for (const SourceProvider first : services) {
        for (const SourceProvider service : services)
            literature.set(service, {.status = service == first ? 200 : 400});
        const SourceRecord source = resolve(first == PUBMED ? "7" : "10.1000/sal");
        EXPECT_EQ(source.provider, first);
        // All of them, and then each without one of the others.
        for (const auto missing :
             {std::optional<SourceProvider>(), std::optional(CROSSREF), {PUBMED}, {OPENALEX}}) {
            for (const SourceProvider service : services)
                literature.set(service, {.status = service == missing ? 400 : 200});
            const SourceRecord checked = revalidate(source).source;
            EXPECT_EQ(checked.version, 1) << to_text(first);
            EXPECT_EQ(checked.journal, source.journal.value_or(*checked.journal));
            EXPECT_EQ(checked.pmid, "7");
        }
        store::remove<SourceRecord>(context, source.id);
    }
}

TEST_F(SourcesTest, WhatIsKnownOfAWorkReachesEachOfItsRecords)
{
    literature.add(SALT);
    const std::string declaration = R"({"title":"Sal y presión","identifier":"10.1000/sal"})";
    const auto declare = [&] {
        fail({CROSSREF, PUBMED, OPENALEX});
        const auto declared = call<DeclaredSourceOutcome>("evidence.source_add_declared", declaration).source;
        for (const SourceProvider service : {CROSSREF, PUBMED, OPENALEX})
            literature.set(service, {});
        return declared;
    };
    // An import completes the reference that was typed with this number.
    const SourceRecord declared = declare();
    const SourceRecord source = resolve("7");
    EXPECT_EQ(source.id, declared.id);
    EXPECT_EQ(source.provider, CROSSREF);
    EXPECT_EQ(stored().size(), 1);

    // Where two exist, both know of the retraction, and the alert names what rests on either.
    SourceRecord second = source;
    second.id = "segunda";
    store::save(context, second);
    store::save(context, Claim{.id = "c", .links = {{.source_id = second.id}}});
    call("evidence.watch_add", R"({"kind":"DOI","target":"10.1000/sal"})");
    MadeUpWork retracted = SALT;
    retracted.is_retracted = true;
    literature.add(retracted);
    wait_for_job(call<Job>("evidence.guardian_check").id, JobState::SUCCEEDED);
    for (const SourceRecord& record : stored())
        EXPECT_TRUE(is_withdrawn(record)) << record.id;
    EXPECT_EQ(recent_alerts(context).at(0).affected_claim_ids, Texts{"c"});
}

TEST_F(SourcesTest, ARevalidationTellsWhatHasChanged)
{
    literature.add({.title = "Sin números", .openalex_id = "W9"});
    const SourceRecord source = resolve("W9");
    literature.add({.title = "Sin números", .openalex_id = "W9", .abstract_text = "Otro."});
    EXPECT_TRUE(revalidate(source).changed);
    EXPECT_EQ(stored().size(), 1);

    literature.forget_all();
    const RevalidationOutcome unknown = revalidate(source);
    EXPECT_EQ(unknown.outcome, RevalidationResult::NOT_FOUND);
    EXPECT_EQ(unknown.source.version, 3);
    EXPECT_FALSE(revalidate(source).changed);
    const auto manual =
        call<DeclaredSourceOutcome>("evidence.source_add_declared", R"({"title":"Folleto"})").source;
    EXPECT_EQ(revalidate(manual).outcome, RevalidationResult::SKIPPED);
}

TEST_F(SourcesTest, OfflineNothingIsAskedAndNothingCalledUnknown)
{
    literature.add(SALT);
    const SourceRecord source = resolve("7");
    settings::remove(context, "evidence.endpoints");
    context.egress.set_offline(true);
    EXPECT_EQ(resolve("7").id, source.id);
    EXPECT_EQ(failure_of([&] { resolve("8"); }).code, ErrorCode::EGRESS_BLOCKED);
    EXPECT_EQ(revalidate(source).outcome, RevalidationResult::OFFLINE);
    const Job job = call<Job>("evidence.revalidate_all");
    EXPECT_EQ(to_json(*wait_for_job(job.id, JobState::SUCCEEDED).result),
              R"({"checked":0,"offline":1,"changed":0,"skipped":0,"partial":0,"silent":[]})");
}

TEST_F(SourcesTest, AllAreCheckedBeginningWithTheOldest)
{
    SourceRecord source = new_source(CROSSREF);
    for (const std::string day : {"2", "1", "3"}) {
        source.id = "s" + day;
        source.doi = "10.1000/" + day;
        source.last_checked_at = "2026-01-0" + day + "T00:00:00Z";
        store::save(context, source);
    }
    call("evidence.source_add_declared", R"({"title":"Folleto"})");
    const Job job = call<Job>("evidence.revalidate_all");
    EXPECT_EQ(to_json(*wait_for_job(job.id, JobState::SUCCEEDED).result),
              R"({"checked":3,"offline":0,"changed":3,"skipped":1,"partial":0,"silent":[]})");
    Texts asked;
    for (const TestServer::Request& request : literature.requests(CROSSREF))
        asked.push_back(request.target);
    EXPECT_EQ(asked, (Texts{"/works/10.1000/1", "/works/10.1000/2", "/works/10.1000/3"}));
}

TEST_F(SourcesTest, NobodyWaitsForEachSourceWhenNoServiceIsThere)
{
    SourceRecord source = new_source(CROSSREF);
    for (int number = 0; number < 20; ++number) {
        source.id = fmt::format("10.1000/{}", number);
        source.doi = source.id;
        store::save(context, source);
    }
    fail({CROSSREF, PUBMED, OPENALEX});
    const Job job = call<Job>("evidence.revalidate_all");
    EXPECT_EQ(to_json(*wait_for_job(job.id, JobState::SUCCEEDED).result),
              R"({"checked":0,"offline":20,"changed":0,"skipped":0,"partial":0,"silent":[]})");
    EXPECT_EQ(literature.requests(CROSSREF).size(), 3);
}

TEST_F(SourcesTest, AServiceThatIsAwayKeepsNoneOfTheOthersFromAnswering)
{
    for (int number = 1; number <= 20; ++number) {
        literature.add({.title = fmt::format("Sal {}", number),
                        .doi = fmt::format("10.1000/{}", number),
                        .pmid = std::to_string(number)});
        resolve(std::to_string(number));
    }
    fail({CROSSREF});
    const std::size_t before = literature.requests(CROSSREF).size();
    const Job job = call<Job>("evidence.revalidate_all");
    EXPECT_EQ(to_json(*wait_for_job(job.id, JobState::SUCCEEDED).result),
              R"({"checked":0,"offline":0,"changed":0,"skipped":0,"partial":20,"silent":["CROSSREF"]})");
    // After a while it is asked again.
    EXPECT_EQ(literature.requests(CROSSREF).size() - before, 4);
}

TEST_F(SourcesTest, AStudyIsWhatItsServicesCallItNow)
{
    MadeUpWork pooled = SALT;
    pooled.title = "Salt and blood pressure: a meta-analysis";
    literature.add(pooled);
    SourceRecord source = resolve("7");
    source.evidence_type = EvidenceType::NARRATIVE_REVIEW;
    store::save(context, source);
    const SourceRecord now = revalidate(source).source;
    EXPECT_EQ(now.evidence_type, EvidenceType::META_ANALYSIS);
    EXPECT_EQ(now.version, source.version);
}

TEST_F(SourcesTest, ARetractionOutlivesARestoredCopy)
{
    literature.add(SALT);
    const SourceRecord source = resolve("7");
    const TemporaryFolder folder;
    context.database.execute("VACUUM INTO ?", (folder.path() / "copia").string());
    MadeUpWork retracted = SALT;
    retracted.is_retracted = true;
    literature.forget_all();
    literature.add(retracted);
    revalidate(source);
    Database library(folder.path() / "copia");
    for (const auto& listener : context.services.all<RestoreListener>())
        listener->before_restore(library);
    const auto restored = store::get<SourceRecord>(library, source.id);
    EXPECT_EQ(restored.notices, std::vector{SourceNotice::RETRACTED});
    EXPECT_GT(restored.version, source.version);
}

TEST_F(SourcesTest, ASearchPutsTogetherWhatIsOneWork)
{
    literature.add(SALT);
    literature.add({.title = "Sal y presión: parte 2", .doi = "10.1000/sal2", .pmid = "8"});
    const SourceRecord source = resolve("7");
    fail({OPENALEX});
    const auto found = call<SourceSearchResult>(
        "evidence.source_search", R"({"query":" sal ","providers":["pubmed","crossref","openalex","foo"]})");
    ASSERT_EQ(found.candidates.size(), 2);
    EXPECT_EQ(found.candidates[0].record.provider, PUBMED);
    EXPECT_EQ(found.candidates[0].record.confirmed_by, std::vector{CROSSREF});
    EXPECT_EQ(found.candidates[0].saved_source_id, source.id);
    EXPECT_EQ(found.candidates[1].import_identifier, "10.1000/sal2");
    EXPECT_EQ(to_json(found.provider_issues),
              R"([{"provider":"openalex","message":"OpenAlex ha devuelto un error."},)"
              R"({"provider":"foo","message":"Proveedor no disponible."}])");
    // Each service is asked once.
    const auto count = [&] { return literature.requests(PUBMED).size(); };
    const std::size_t before = count();
    call("evidence.source_search", R"({"query":"sal","providers":["pubmed","pubmed","pubmed"]})");
    EXPECT_EQ(count(), before + 2);
    EXPECT_EQ(failure_of([&] { call("evidence.source_search", R"({"query":" ño "})"); }).message,
              "Escribe al menos 3 caracteres para buscar.");
}

TEST_F(SourcesTest, ADeclaredReferenceIsComparedWithItsNumber)
{
    literature.add(SALT);
    const auto declare = [&](std::string_view title, std::string_view number) {
        return call<DeclaredSourceOutcome>(
            "evidence.source_add_declared",
            fmt::format(R"({{"title":"{}","identifier":"{}","authors":["Ruiz, Ana"," ","Gil"]}})", title,
                        number));
    };
    EXPECT_EQ(declare("Presión y sal", "7").source.provider, CROSSREF);
    const auto other = declare("Los gatos", "7");
    EXPECT_EQ(other.outcome, SourceValidationStatus::MISMATCH);
    EXPECT_EQ(other.message, "El PMID 7 existe, pero corresponde a otro artículo: «Sal y presión».");
    EXPECT_EQ(other.source.pmid, std::nullopt);
    EXPECT_EQ(other.source.canonical_url, "https://pubmed.ncbi.nlm.nih.gov/7/");
    EXPECT_EQ(other.source.authors.size(), 2);
    EXPECT_EQ(declare("Nada", "10.1000/nada").outcome, SourceValidationStatus::NOT_FOUND);

    fail({CROSSREF, PUBMED, OPENALEX});
    const auto unchecked = declare("Sal y presión", "10.1000/sal");
    EXPECT_EQ(unchecked.outcome, SourceValidationStatus::UNREACHABLE);
    EXPECT_EQ(revalidate(unchecked.source).outcome, RevalidationResult::OFFLINE);
    store::save(context, Claim{.id = "c", .links = {{.source_id = unchecked.source.id}}});
    for (const SourceProvider service : {CROSSREF, PUBMED, OPENALEX})
        literature.set(service, {});
    const RevalidationOutcome checked = revalidate(unchecked.source);
    EXPECT_EQ(checked.source.id, unchecked.source.id);
    EXPECT_EQ(checked.source.doi, "10.1000/sal");
    EXPECT_EQ(checked.source.validation_status, SourceValidationStatus::VALIDATED);
    EXPECT_EQ(call_with<SourceMeta>("evidence.source_meta", checked.source.id).validation_note, std::nullopt);
    // Now it can be watched for the claim that cites it.
    EXPECT_EQ(store::list_all<GuardianWatch>(context).at(0).target, "10.1000/sal");
}

TEST_F(SourcesTest, AFullTextSurvivesACheck)
{
    literature.add(SALT);
    const SourceRecord source = resolve("7");
    const auto set = [&](std::size_t length) {
        return call<SourceRecord>(
            "evidence.source_fulltext_set",
            fmt::format(R"({{"source_id":"{}","text":" {} ","origin":"PMC","license":" "}})", source.id,
                        std::string(length, 'a')));
    };
    EXPECT_EQ(failure_of([&] { set(199); }).code, ErrorCode::INVALID_INPUT);
    EXPECT_EQ(set(200).text_availability, TextAvailability::FULL_TEXT);
    EXPECT_FALSE(revalidate(source).changed);
    EXPECT_TRUE(call_with<SourceMeta>("evidence.source_meta", source.id).has_fulltext);
    EXPECT_EQ(call_with<SourceRecord>("evidence.source_fulltext_clear", source.id).text_availability,
              TextAvailability::ABSTRACT);
}

TEST_F(SourcesTest, WhatAClaimReliesOnStays)
{
    literature.add(SALT);
    const SourceRecord source = resolve("7");
    call("evidence.watch_add", R"({"kind":"DOI","target":"10.1000/sal"})");
    store::save(context, Claim{.id = "c", .links = {{.source_id = source.id}, {.source_id = source.id}}});
    EXPECT_EQ(failure_of([&] { call_with("evidence.source_delete", source.id); }).message,
              "Esta fuente respalda 1 afirmación. Desenlázala antes de eliminarla.");
    store::remove<Claim>(context, "c");
    store::save(context, Script{.id = "g",
                                .title = "Guion",
                                .scenes = {{.blocks = {{.text = "Hola.", .source_ids = {source.id}}}}}});
    EXPECT_EQ(failure_of([&] { call_with("evidence.source_delete", source.id); }).message,
              "«Guion» cita esta fuente.");
    store::remove<Script>(context, "g");
    call_with("evidence.source_delete", source.id);
    EXPECT_TRUE(stored().empty());
    // A check would bring it back.
    const auto is_watched = [&] { return store::list_all<GuardianWatch>(context).at(0).enabled; };
    EXPECT_FALSE(is_watched());

    const SourceRecord again = resolve("7");
    const auto cite = [&] {
        context.database.write(
            [&](Transaction& transaction) { ensure_source_watch(context, transaction, again); });
    };
    cite();
    EXPECT_TRUE(is_watched());
    call("evidence.watch_toggle",
         fmt::format(R"({{"id":"{}","enabled":false}})", store::list_all<GuardianWatch>(context)[0].id));
    cite();
    EXPECT_FALSE(is_watched());
    // Nor does it begin again with a source that comes back.
    call_with("evidence.source_delete", again.id);
    const SourceRecord back = resolve("7");
    context.database.write(
        [&](Transaction& transaction) { ensure_source_watch(context, transaction, back); });
    EXPECT_FALSE(is_watched());
}

TEST_F(SourcesTest, AnAuthorsRecordBringsHisWorks)
{
    literature.add(SALT);
    literature.add({.title = "Solo en PubMed", .pmid = "8"});
    literature.add({.title = "Sin números"});
    const auto fetch = [&] {
        return call<OrcidImport>("evidence.orcid_fetch", R"({"orcid_id":"0000000218250097"})");
    };
    const OrcidImport all = fetch();
    EXPECT_EQ(all.full_name, "Ana Ruiz");
    EXPECT_EQ(all.affiliations[0].start_year, 2015);
    ASSERT_EQ(all.works.size(), 2);
    EXPECT_EQ(all.works[0].confirmed_by, std::vector{ORCID});
    EXPECT_EQ(all.unresolved_titles, Texts{"Sin números"});

    // What came is kept, the next import begins with what is still missing, and the rest is named.
    literature.add({.title = "Nuevo en PubMed", .pmid = "9"});
    const std::size_t before = literature.requests(PUBMED).size();
    EXPECT_EQ(fetch().works.size(), 3);
    EXPECT_NE(literature.requests(PUBMED).at(before).target.find("id=9"), std::string::npos);
    literature.add({.title = "Otro más en PubMed", .pmid = "10"});
    fail({PUBMED});
    const OrcidImport part = fetch();
    EXPECT_EQ(part.works.size(), 3);
    EXPECT_EQ(part.unresolved_titles, (Texts{"Sin números", "PMID 10 sin comprobar"}));
    EXPECT_EQ(part.unchecked_count, 1);
    fail({CROSSREF});
    EXPECT_EQ(failure_of(fetch).code, ErrorCode::NETWORK);
    EXPECT_EQ(failure_of([&] { call("evidence.orcid_fetch", R"({"orcid_id":"1"})"); }).message,
              "El identificador ORCID no es válido.");
}

TEST(SourceTexts, AreReadAsOneTextAndByTheWordsThatCount)
{
    EXPECT_EQ(available_text({.title = "a", .fulltext = "c"}), "a\nc");
    EXPECT_EQ(available_text({.title = "", .abstract_text = "", .fulltext = "c"}), "\n\nc");
    EXPECT_EQ(key_terms("los pacientes con hipertension2grave y mas años"), (Texts{"hipertension", "grave"}));
    EXPECT_EQ(title_words("a la sal 2024 ñu"), (Texts{"sal", "2024", "ñu"}));
}

TEST(SourceRules, TellTheDesignOfAStudy)
{
    const std::tuple<Texts, std::string, EvidenceType> cases[] = {
        {{"Review", "Meta-Analysis"}, "", EvidenceType::META_ANALYSIS},
        {{"Journal Article", "Review"}, "Sal", EvidenceType::NARRATIVE_REVIEW},
        {{}, "Ensayo clínico aleatorizado", EvidenceType::RANDOMIZED_TRIAL},
        {{}, "A randomized cohort", EvidenceType::OBSERVATIONAL},
        {{"Comment"}, "Systematic review", EvidenceType::EDITORIAL},
        {{}, "Sal", EvidenceType::UNKNOWN},
    };
    for (const auto& [types, title, design] : cases)
        EXPECT_EQ(classify_evidence_type(types, title), design) << title;
}

}
