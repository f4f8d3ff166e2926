#include "core/store/store.h"

#include "core/context_fixture.h"
#include "core/router.h"
#include "core/store/history.h"
#include "core/store/stored_paths.h"
#include "domain/projects.h"
#include "domain/records/assets.h"
#include "domain/records/claims.h"
#include "domain/records/comments.h"
#include "domain/records/exports.h"
#include "domain/records/ideas.h"
#include "domain/records/kinds.h"
#include "domain/records/privacy.h"
#include "domain/records/profiles.h"
#include "domain/records/scripts.h"
#include "domain/records/sessions.h"
#include "domain/records/transcripts.h"
#include "domain/summaries.h"

namespace vellamor::store
{

namespace
{

using StoreTest = ContextFixture;

using Row = std::map<std::string, std::string>;

Script script_with(const std::vector<std::string>& texts)
{
    Script script{.id = "s", .title = "Estatinas"};
    for (const std::string& text : texts)
        script.scenes.push_back({.blocks = {{.text = text}}});
    return script;
}

}

TEST_F(StoreTest, EveryKindFitsItsTable)
{
    for (const DocumentKind* kind : document_kinds()) {
        std::vector<std::string_view> written = {"id", "data", "created_at", "updated_at"};
        written.insert(written.end(), kind->keys.begin(), kind->keys.end());
        const auto columns =
            context.database.query<std::string>("SELECT name FROM pragma_table_info(?)", kind->table);
        if (columns.empty()) {
            ADD_FAILURE() << "No migration makes the table " << kind->table << ".";
            continue;
        }
        const auto needed = context.database.query<std::string>(
            "SELECT name FROM pragma_table_info(?) WHERE \"notnull\" AND dflt_value IS NULL", kind->table);
        if (kind->body == "data") {
            for (const std::string_view name : written)
                EXPECT_TRUE(std::ranges::count(columns, name)) << kind->table << " " << name;
            for (const std::string& name : needed)
                EXPECT_TRUE(std::ranges::count(written, name)) << kind->table << " " << name;
        } else
            for (const Member& member : kind->record.members())
                EXPECT_TRUE(std::ranges::count(columns, member.name)) << kind->table << " " << member.name;
        for (const std::string_view name : kind->keys)
            EXPECT_TRUE(std::ranges::count(kind->record.members(), name, &Member::name)) << name;
    }
}

TEST_F(StoreTest, WhatBelongsToARecordIsDescribedAsItIsStored)
{
    const auto has_column = [&](std::string_view table, std::string_view column) {
        return context.database
                   .query_first<int>("SELECT count(*) FROM pragma_table_info(?) WHERE name = ?", table,
                                     column)
                   .value() == 1;
    };
    for (const DocumentKind* kind : document_kinds()) {
        for (const Owner& owner : kind->belongs_to)
            EXPECT_TRUE(has_column(kind->table, owner.key)) << kind->table << " " << owner.key;
        for (const Detail& detail : kind->details) {
            // What belongs to none only has paths.
            EXPECT_TRUE(detail.key.empty() || has_column(detail.table, detail.key))
                << detail.table << " " << detail.key;
            for (const std::string_view path : detail.paths)
                EXPECT_TRUE(has_column(detail.table, path.substr(0, path.find('.')))) << path;
        }
        for (const std::string_view path : kind->paths)
            EXPECT_TRUE(
                std::ranges::count(kind->record.members(), path.substr(0, path.find('.')), &Member::name))
                << path;
    }
}

TEST_F(StoreTest, WhatIsNothingWithoutARecordGoesWithIt)
{
    const Project project = projects::create(context, {.name = "P"});
    save(context, Script{.id = "s", .project_id = project.id});
    save(context, RecordingSession{.id = "r", .project_id = project.id});
    save(context, ContentPiece{.id = "p", .project_id = project.id, .script_id = "s"});
    save(context, ScriptComment{.id = "1", .script_id = "s", .body = "Pepa Ruiz"});
    save(context, Idea{.id = "i"});
    save(context, PrivacyFinding{.id = "f", .subject_type = "script", .subject_id = "s"});
    save(context, PrivacyFinding{.id = "g", .subject_type = "session_frames", .subject_id = "r"});
    save(context, Claim{.id = "of the script", .script_id = "s"});
    save(context, Claim{.id = "of the piece", .piece_id = "p", .script_id = "s"});
    context.database.execute(
        "INSERT INTO privacy_finding_meta (finding_id, fingerprint, subject_type, subject_id) "
        "VALUES ('f', 'x', 'script', 's')");
    context.database.execute("INSERT INTO script_imports VALUES ('s', 'TXT', 'ruiz.txt', '', 1, '[]', '')");
    context.database.write([](Transaction& transaction) {
        keep_version<Script>(transaction, "s", "");
        keep_version<ContentPiece>(transaction, "p", "");
    });
    const auto left = [&](std::string_view table) {
        return context.database.query_first<int>(fmt::format("SELECT count(*) FROM {}", table)).value();
    };

    EXPECT_TRUE(remove<Script>(context, "s"));
    for (const auto* table : {"scripts", "script_comments", "script_imports", "privacy_finding_meta"})
        EXPECT_EQ(left(table), 0) << table;
    EXPECT_EQ(left("privacy_findings"), 1);
    EXPECT_EQ(left("entity_history"), 1);
    EXPECT_EQ(list_all<Claim>(context).at(0).id, "of the piece");
    EXPECT_EQ(left("recording_sessions") + left("content_pieces") + left("ideas"), 3);

    EXPECT_TRUE(remove<Project>(context, project.id));
    for (const auto* table :
         {"recording_sessions", "content_pieces", "claims", "privacy_findings", "entity_history"})
        EXPECT_EQ(left(table), 0) << table;
    EXPECT_EQ(left("ideas"), 1);
}

TEST_F(StoreTest, StoredPathsFollowAMovedFolder)
{
    const std::string far = "/v/Uno-2";
    save(context, RecordingSession{.id = "r", .title = "/v/Uno", .root_dir = "/v/Uno/originales/x"});
    save(context, RecordingSession{.id = "q", .root_dir = far});
    save(context, Asset{.id = "a", .path = "/v/Uno/\"niños\".png"});
    save(context, ExportJob{.id = "e", .piece_id = "p", .output_dir = "/v/Uno"});
    context.database.execute(R"(INSERT INTO media_session_state (session_id, derivatives, updated_at) VALUES
        ('r', '{"tracks":[{"path":"/v/Uno/p.mp4","fps":0.052240740740740636}],"preview":null}', ''))");
    context.database.write(
        [](Transaction& transaction) { keep_version<RecordingSession>(transaction, "r", ""); });
    announced();
    context.database.write(
        [&](Transaction& transaction) { move_paths(context, transaction, "/v/Uno/", "/w/Dos"); });

    EXPECT_EQ(get<RecordingSession>(context, "r").root_dir, "/w/Dos/originales/x");
    EXPECT_EQ(get<RecordingSession>(context, "r").title, "/v/Uno");
    EXPECT_EQ(get<RecordingSession>(context, "q").root_dir, far);
    EXPECT_EQ(get<Asset>(context, "a").path, "/w/Dos/\"niños\".png");
    EXPECT_EQ(get<ExportJob>(context, "e").output_dir, "/w/Dos");
    EXPECT_EQ(history_version<RecordingSession>(context, "session", "r", 1).root_dir, "/w/Dos/originales/x");
    EXPECT_EQ(context.database.query_first<std::string>("SELECT derivatives FROM media_session_state"),
              R"({"tracks":[{"path":"/w/Dos/p.mp4","fps":0.052240740740740636}],"preview":null})");
    EXPECT_EQ(announced().size(), 3);
}

TEST_F(StoreTest, ASaveReplacesTheRecordAndItsKeys)
{
    Script script = script_with({"a"});
    script.line_id = "l";
    script.updated_at = "2020-01-01T00:00:00Z";
    save(context, script);
    const auto times = [&] {
        return context.database
            .query_first<std::string>("SELECT created_at || ' ' || updated_at FROM scripts WHERE id = 's'")
            .value();
    };
    const std::string first = times();
    script.line_id = {};
    script.status = ScriptStatus::APPROVED;
    save(context, script);

    EXPECT_EQ(to_json(get<Script>(context, "s")), to_json(script));
    EXPECT_TRUE(list_by<Script>(context, "line_id", "l").empty());
    EXPECT_TRUE(list_by<Script>(context, "line_id", "").empty());
    EXPECT_EQ(list_by<Script>(context, "status", "APPROVED").size(), 1);
    EXPECT_EQ(times().substr(0, first.find(' ')), first.substr(0, first.find(' ')));
    EXPECT_NE(times(), first);
    EXPECT_EQ(announced(), std::vector(2, changed(EntityKind::SCRIPT, "s")));
}

TEST_F(StoreTest, WhatAFailedTransactionWroteIsNeitherFoundNorAnnounced)
{
    save(context, script_with({"antes"}));
    announced();
    EXPECT_THROW(context.database.write([&](Transaction& transaction) {
        save(context, transaction, script_with({"después"}));
        remove<Script>(context, transaction, "s");
        throw AppError::cancelled();
    }),
                 AppError);
    EXPECT_EQ(get<Script>(context, "s").scenes[0].blocks[0].text, "antes");
    EXPECT_EQ(projects::search(context, {.query = "antes"}).size(), 1);
    EXPECT_TRUE(announced().empty());
}

TEST_F(StoreTest, SearchableKindsKeepOneEntryEach)
{
    std::string long_text;
    for (int index = 0; index < 130; ++index)
        long_text += "ñ";
    const auto check = [&](const auto& record, const std::string& title, const std::string& body) {
        save(context, record);
        save(context, record);
        const auto entries = context.database.query<std::string>(
            "SELECT title || '|' || body || '|' || COALESCE(project_id, '-') FROM search_index");
        EXPECT_EQ(entries, std::vector{title + "|" + body});
        using Kept = std::remove_cvref_t<decltype(record)>;
        EXPECT_TRUE(remove<Kept>(context, record.id));
        EXPECT_EQ(context.database.query_first<int>("SELECT count(*) FROM search_index"), 0);
    };
    check(RecordingSession{.id = "1", .project_id = "p", .title = "Consulta"}, "Consulta", "|p");
    check(script_with({"  uno ", "", "   ", "dos"}), "Estatinas", "uno\n\ndos|-");
    check(TimecodedTranscript{.id = "1", .segments = {{.text = "a "}, {.text = "b"}}}, "Transcripción",
          "a  b|-");
    check(SourceRecord{.id = "1", .title = "T"}, "T", "    |-");
    check(SourceRecord{.id = "1",
                       .title = "T",
                       .authors = {{.family = "Gil"}, {.family = "Ruiz"}},
                       .journal = "J",
                       .doi = "10.1/x",
                       .pmid = "7",
                       .abstract_text = "A"},
          "T", "Gil Ruiz J 10.1/x 7 A|-");
    check(Claim{.id = "1", .text = long_text}, long_text.substr(0, 240), long_text + "|-");
    check(Idea{.id = "1", .title = "I"}, "I", " |-");
}

TEST_F(StoreTest, OneProfileIsKeptForEachIdentity)
{
    EXPECT_FALSE(find<BrandProfile>(context, "i"));
    save(context, BrandProfile{.identity_id = "i", .full_name = "Ana"});
    save(context, BrandProfile{.identity_id = "i", .full_name = "Eva"});
    EXPECT_EQ(find<BrandProfile>(context, "i")->full_name, "Eva");
    EXPECT_EQ(announced().back(), changed(EntityKind::BRAND_PROFILE, "i"));
}

TEST_F(StoreTest, RemovingSaysWhetherThereWasOne)
{
    EXPECT_FALSE(remove<Script>(context, "s"));
    EXPECT_TRUE(announced().empty());
    save(context, script_with({}));
    EXPECT_TRUE(remove<Script>(context, "s"));
    EXPECT_FALSE(find<Script>(context, "s"));
    EXPECT_EQ(announced(), std::vector(2, changed(EntityKind::SCRIPT, "s")));
}

TEST_F(StoreTest, ListsHaveTheLastSavedFirst)
{
    for (const auto* id : {"a", "c", "b", "d"})
        save(context, Claim{.id = id});
    context.database.execute("UPDATE claims SET updated_at = 'x' WHERE id <> 'd'");
    std::string ids;
    for (const Claim& claim : list_recent<Claim>(context, 3))
        ids += claim.id;
    EXPECT_EQ(ids, "cba");
    EXPECT_EQ(list_recent<Claim>(context, -5).size(), 1);
    EXPECT_EQ(list_recent<Claim>(context, 20'000).size(), 4);
}

TEST_F(StoreTest, FailuresNameTheKind)
{
    save(context, Claim{.id = "a", .session_id = "x' OR 1 = 1 --"});
    EXPECT_TRUE(list_by<Claim>(context, "session_id", "' OR 1 = 1 --").empty());
    for (const auto* key : {"Status", "status ", "id", "data", "doi", "1 = 1 OR id"}) {
        const AppError error = failure_of([&] { list_by<Claim>(context, key, ""); });
        EXPECT_EQ(error.code, ErrorCode::INTERNAL);
        EXPECT_EQ(error.detail, std::string("clave no indexada en claims: ") + key);
    }
    EXPECT_EQ(failure_of([&] { get<Claim>(context, "b"); }).text(),
              "NotFound: No se ha encontrado: afirmación");

    for (const auto* damaged : {"", "{}", "null", "{", "[1] 2"}) {
        context.database.execute("UPDATE claims SET data = ?", damaged);
        const AppError error = failure_of([&] { get<Claim>(context, "a"); });
        EXPECT_EQ(error.text(), "Integrity: Un registro guardado no tiene el formato esperado.");
        EXPECT_TRUE(error.detail->starts_with("claims: ")) << *error.detail;
        EXPECT_EQ(failure_of([&] { list_recent<Claim>(context, 9); }).code, ErrorCode::INTEGRITY);
    }
}

TEST_F(StoreTest, ThePageReadsEveryListedKind)
{
    for (const DocumentKind* kind : document_kinds())
        kind->register_methods(router);
    const Idea idea{.id = "a", .line_id = "l"};
    save(context, idea);
    save(context, Idea{.id = "b"});
    EXPECT_EQ(router.dispatch(context, "store.idea", parse_json(R"({"id":"a"})")), to_json(idea));
    EXPECT_EQ(
        router.dispatch(context, "store.ideas", parse_json(R"({"key":"line_id","value":"l","limit":0})")),
        "[" + to_json(idea) + "]");
    // A key without a value is no filter.
    const std::string all = router.dispatch(context, "store.ideas", parse_json(R"({"key":"nothing"})"));
    EXPECT_EQ(from_json<std::vector<Idea>>(all).size(), 2);
}

TEST_F(StoreTest, TwoChangesAtOnceAreBothKept)
{
    save(context, Idea{.id = "a"});
    {
        std::vector<std::jthread> threads;
        for (int index = 0; index < 20; ++index)
            threads.emplace_back(
                [&] { update<Idea>(context, "a", [](Idea& idea) { idea.tags.emplace_back("t"); }); });
    }
    EXPECT_EQ(get<Idea>(context, "a").tags.size(), 20);
    EXPECT_EQ(failure_of([&] { update<Idea>(context, "b", [](Idea&) {}); }).code, ErrorCode::NOT_FOUND);
}

TEST_F(StoreTest, ListsCanDoWithoutWholeRecords)
{
    Script notes = script_with({"  ", ""});
    notes.status = ScriptStatus::APPROVED;
    save(context, notes);
    const auto scripts = script_summaries(context, {.key = "status", .value = "APPROVED", .limit = {}});
    EXPECT_EQ(to_json(scripts),
              R"([{"id":"s","title":"Estatinas","status":"APPROVED","kind":")" +
                  std::string(to_text(notes.kind)) +
                  R"(","estimated_seconds":0.0,"word_count":0,"project_id":null,"updated_at":"",)"
                  R"("notes_only":true}])");
    save(context, script_with({"", "hola"}));
    EXPECT_FALSE(script_summaries(context, {}).at(0).notes_only);

    save(context, RecordingSession{.id = "r", .tracks = {{.synthetic = false}, {.synthetic = true}}});
    save(context, RecordingSession{.id = "otra"});
    save(context, TimecodedTranscript{.id = "t", .session_id = "r"});
    const auto sessions = session_summaries(context, {.key = {}, .value = {}, .limit = 2});
    const auto of = [&](const std::string& id) {
        return *std::ranges::find(sessions, id, &SessionSummary::id);
    };
    EXPECT_EQ(of("r").tracks, 2);
    EXPECT_TRUE(of("r").synthetic && of("r").has_transcript);
    EXPECT_FALSE(of("otra").synthetic || of("otra").has_transcript);
}

}
