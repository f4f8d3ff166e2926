#include "core/context_fixture.h"
#include "core/store/store.h"
#include "core/store/wanted_queries.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/records/claims.h"
#include "domain/records/scripts.h"
#include "domain/records/sessions.h"
#include "domain/records/transcripts.h"

namespace vellamor::projects
{

namespace
{

class SearchIndexTest : public ContextFixture
{
protected:
    SearchIndexTest()
    {
        add("project", "1", {.title = "Migraña", .body = "", .project_id = "1"});
        add("script", "1", {.title = "Guion", .body = "El CÁNCER y la migraña", .project_id = "1"});
        add("source", "2", {.title = "Cáncer", .body = "Dolor de cabeza", .project_id = {}});
    }

    void add(const std::string& type, const std::string& id, const IndexEntry& entry)
    {
        context.database.write([&](Transaction& transaction) { reindex(transaction, type, id, entry); });
    }

    std::string found(const SearchArgs& args)
    {
        std::string text;
        for (const SearchHit& hit : search(context, args))
            text += hit.entity_type + hit.entity_id + " ";
        return text;
    }
};

}

TEST_F(SearchIndexTest, FindsEveryWordAtItsBeginning)
{
    const std::pair<std::string, std::string> cases[] = {
        {"CANC", "source2 script1 "},       {"migrana", "project1 script1 "},
        {"dolor-cabeza", "source2 "},       {"dolor OR cancer", ""},
        {"cabeza \"dolor* (", "source2 "},  {"¿?*\"", ""},
        {"ca\u0301nc", "source2 script1 "},
    };
    for (const auto& [query, expected] : cases)
        EXPECT_EQ(found({.query = query}), expected) << query;
    EXPECT_EQ(search(context, {.query = "cancer mig"})[0].snippet, "El ‹CÁNCER› y la ‹migraña›");
}

TEST_F(SearchIndexTest, ShowsWholeWordsAndWholeThingsFirst)
{
    add("script", "a", {.title = "Salud", .body = "Salud, salud y salud", .project_id = {}});
    add("script", "b", {.title = "Tensión", .body = "Con menos sal baja la tensión", .project_id = {}});
    add("script", "c", {.title = "La sal", .body = "", .project_id = {}});
    for (int claim = 0; claim < 50; ++claim)
        add("claim", std::to_string(claim), {.title = "La sal", .body = "Sal", .project_id = {}});
    const std::string order = found({.query = "sal", .limit = 60});
    EXPECT_TRUE(order.starts_with("scriptc scriptb claim")) << order;
    EXPECT_LT(order.find("scripta"), order.size() / 2) << order;
    EXPECT_EQ(found({.query = "sal", .entity_types = {{"script"}}}), "scriptc scriptb scripta ");
}

TEST_F(SearchIndexTest, IsNotHeldUpByAWordThatIsSaidAgainAndAgain)
{
    std::string text = "Antes de todo eso ya se decía";
    for (int time = 0; time < 150'000; ++time)
        text += " sal";
    add("script", "a", {.title = "", .body = text, .project_id = {}});
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(search(context, {.query = "sal"}).at(0).snippet,
              "…eso ya se decía ‹sal› ‹sal› ‹sal› ‹sal› ‹sal› ‹sal› ‹sal› ‹sal›…");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(30));

    const WantedQueries unwanted([] { return false; });
    EXPECT_EQ(failure_of([&] {
                  context.database.query<int>(
                      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT max(i) FROM n");
              }).code,
              ErrorCode::CANCELLED);
}

TEST_F(SearchIndexTest, FiltersAndLimits)
{
    EXPECT_EQ(found({.query = "c", .entity_types = {{"source", "x"}}}), "source2 ");
    EXPECT_EQ(found({.query = "c", .entity_types = {{}}}), "source2 script1 ");
    EXPECT_EQ(found({.query = "c", .project_id = "1"}), "script1 ");
    EXPECT_EQ(found({.query = "c", .limit = -5}), "source2 ");
}

TEST_F(SearchIndexTest, KeepsOneEntryForEachThing)
{
    add("script", "1", {.title = "Otro", .body = "", .project_id = {}});
    EXPECT_EQ(found({.query = "guion"}), "");
    EXPECT_EQ(found({.query = "otro"}), "script1 ");
    context.database.write([](Transaction& transaction) {
        unindex(transaction, "script", "1");
        unindex(transaction, "script", "none");
    });
    EXPECT_EQ(found({.query = "otro"}), "");
    EXPECT_EQ(found({.query = "migraña"}), "project1 ");
}

TEST_F(SearchIndexTest, PassesOverWhatIsInTheTrash)
{
    const std::string project =
        create(context, {.name = "Consulta", .description = "", .line_id = {}, .series_id = {}}).id;
    store::save(context, RecordingSession{.id = "s", .project_id = project, .title = "Toma"});
    store::save(context, TimecodedTranscript{
                             .id = "t", .session_id = "s", .segments = {{.text = "La paciente Amapola"}}});
    store::save(context, Claim{.id = "c", .session_id = "s", .text = "Amapola mejoró"});
    EXPECT_EQ(search(context, {.query = "amapola"}).size(), 2);
    context.database.execute("UPDATE projects SET deleted_at = ? WHERE id = ?", now_rfc3339(), project);
    EXPECT_EQ(found({.query = "amapola"}), "");
    EXPECT_EQ(found({.query = "toma"}), "");
    context.database.execute("UPDATE projects SET deleted_at = NULL");
    EXPECT_EQ(search(context, {.query = "amapola"}).size(), 2);
}

TEST_F(SearchIndexTest, LeavesNoWordOfWhatWasDeletedInAnyFile)
{
    // An index keeps of a word only what the one before it doesn't begin with.
    const auto files_with = [&](std::string_view end_of_word) {
        std::string names;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(context.paths.root))
            if (entry.is_regular_file() && read_file(entry.path()).find(end_of_word) != std::string::npos)
                names += entry.path().filename().string() + " ";
        return names;
    };
    for (int script = 0; script < 50; ++script)
        store::save(context, Script{.id = fmt::format("{}", script), .title = "Guion sobre la sal"});
    store::save(context, Script{.id = "s", .title = "Hipopotomonstruo"});
    store::save(context, Script{.id = "s", .title = "Otro"});
    EXPECT_NE(files_with("potomonstruo"), "");
    store::remove<Script>(context, "s");
    erase_deleted_words(context.database, [] { return false; });
    EXPECT_NE(files_with("potomonstruo"), "");
    erase_deleted_words(context.database, [] { return true; });
    EXPECT_EQ(files_with("potomonstruo"), "");
    EXPECT_EQ(search(context, {.query = "guion", .limit = 100}).size(), 50);
}

TEST(QueryTerms, TakesTwelveWords)
{
    EXPECT_EQ(query_terms("l'art, 3,5 foo_bar"), R"("l"* "art"* "3"* "5"* "foo"* "bar"*)");
    EXPECT_EQ(query_terms("a b c d e f g h i j k l m n o"),
              R"("a"* "b"* "c"* "d"* "e"* "f"* "g"* "h"* "i"* "j"* "k"* "l"*)");
    EXPECT_EQ(query_terms(" ¿? "), std::nullopt);
}

}
