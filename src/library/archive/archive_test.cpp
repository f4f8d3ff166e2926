/*
 * Exercises the library's methods the way a page would, by name and with JSON arguments, and then
 * checks the replies, the stored records and the files on disk. Records that a test needs are
 * mostly saved directly or written with SQL, so that a state can be set up without passing through
 * the methods under test. Removal has two steps that many of the tests follow: deleting moves a
 * piece or project to the trash, from where it can be brought back, and purging takes it away for
 * good. Refusals are compared by code or message, and often followed by the same call under the
 * right conditions, which shows that nothing else was in the way.
 */
#include "core/context_fixture.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "domain/methods.h"
#include "domain/projects.h"
#include "domain/records/assets.h"
#include "domain/records/claims.h"
#include "domain/records/edls.h"
#include "domain/records/exports.h"
#include "domain/records/reviews.h"
#include "domain/records/scripts.h"
#include "domain/records/sessions.h"
#include "domain/records/transcripts.h"
#include "library/component.h"

namespace vellamor::library
{

namespace
{

// Holds the short cuts the tests share. They build JSON by pasting strings into a template, so an
// argument with a quote or a backslash in it would have to be escaped by the caller.
class ArchiveTest : public ContextFixture
{
protected:
    ArchiveTest()
    {
        // The tests reach the methods by name, so both sets have to be in the router before a test
        // body runs.
        register_domain(context, router);
        register_component(context, router);
    }

    std::string new_project(const std::string& name)
    {
        // Goes past the router and leaves line and series empty, which is why such a project shows
        // up under "unassigned" in the tree.
        return projects::create(context, {.name = name, .description = "", .line_id = {}, .series_id = {}})
            .id;
    }

    std::string new_piece(const std::string& project, const std::string& title)
    {
        // The kind is THREAD for all pieces made here, and no script is given. Tests that need
        // another kind or a text call the method themselves or link the script with SQL
        // afterwards.
        return std::string(call("library.piece_create", fmt::format(R"({{"project_id":"{}","kind":"THREAD",)"
                                                                    R"("title":"{}"}})",
                                                                    project, title))
                               .at("id")
                               .as_string());
    }

    ContentPiece update(const std::string& id, const std::string& patch)
    {
        // The patch is a whole JSON object with its braces, and "{}" is a way to read the piece
        // back through the same method.
        return call<ContentPiece>("library.piece_update",
                                  fmt::format(R"({{"id":"{}","patch":{}}})", id, patch));
    }

    std::string batch(const std::string& id, const std::string& rest)
    {
        // Here the rest is a list of members without braces, such as "action":"ARCHIVE". The reply
        // comes back as text, so that a test can compare all of it at once.
        return to_json(
            call("library.batch", fmt::format(R"({{"entity":"piece","ids":["{}"],{}}})", id, rest)));
    }

    AppError refusal(std::string_view method, const std::string& arguments)
    {
        // Hands back the whole error, because the tests look not just at its code but also at the
        // message, the recovery text and the remedy.
        return failure_of([&] { call(method, arguments); });
    }
};

}

// Sets things that belong on the home page beside look-alikes that do not: the texts of posts, and
// a session and a piece whose project is in the trash.
TEST_F(ArchiveTest, HomeShowsWhatIsUnderWayAndNothingFromTheTrash)
{
    const std::string kept = new_project("Sal");
    const std::string trashed = new_project("Vieja");
    // Each post is a script with a piece that points to it. These thirteen scripts must neither
    // fill the list of scripts nor raise their count, which is expected to be 1 for the script "a"
    // alone.
    for (int number = 0; number < 13; ++number) {
        const std::string id = "post" + std::to_string(number);
        store::save(context, Script{.id = id, .project_id = kept, .title = id, .kind = PieceKind::POST_X});
        context.database.execute("UPDATE content_pieces SET script_id = ? WHERE id = ?", id,
                                 new_piece(kept, id));
    }
    store::save(context, Script{.id = "a", .project_id = kept, .title = "Para grabar", .updated_at = "2000"});
    // Written straight into the table, so that the row has this date whatever the save has put
    // there.
    context.database.execute("UPDATE scripts SET updated_at = '2000' WHERE id = 'a'");
    store::save(context,
                RecordingSession{.id = "s", .project_id = trashed, .state = SessionState::READY_TO_EDIT});
    // Has the same status as the planned piece below and a date after today, so its project is
    // what keeps it off the page.
    update(new_piece(trashed, "Oculta"), R"({"status":"EDITING","scheduled_for":"2026-03-05"})");
    const std::string planned = new_piece(kept, "Planificada");
    // The month has no leading zero. The last date expected in "upcoming" is the padded form,
    // 2026-03-22.
    update(planned, R"({"status":"EDITING","scheduled_for":"2026-3-22"})");
    // Comes after the trashed project's piece has been made and updated. The value is no date, and
    // its presence is enough to count as deleted.
    context.database.execute("UPDATE projects SET deleted_at = 'x' WHERE id = ?", trashed);

    const Json home = call("library.home", R"({"today":"2026-03-01"})");
    ASSERT_EQ(home.at("scripts").as_array().size(), 1);
    EXPECT_EQ(home.at("scripts").at(0).at("id"), "a");
    EXPECT_TRUE(home.at("sessions").as_array().empty());
    ASSERT_EQ(home.at("in_progress").as_array().size(), 1);
    EXPECT_EQ(home.at("in_progress").at(0).at("piece").at("id"), Json(planned));
    EXPECT_EQ(home.at("upcoming").as_array().back().at("date"), "2026-03-22");
    // World Hearing Day is on the 3rd of March, so it stands before the 22nd: health days and
    // pieces share one list.
    EXPECT_EQ(home.at("upcoming").at(0).at("id"), "world-hearing-day");
    // With the default project, which the first look makes.
    EXPECT_EQ(home.at("counts").at("projects"), 2);
    // The texts of the posts are none.
    EXPECT_EQ(home.at("counts").at("scripts"), 1);
    const Json tree = call("library.tree");
    // The kept project holds fourteen scripts, thirteen posts and "a", and the tree counts 1. The
    // default project is listed too, with 0.
    for (const Json& node : tree.at("unassigned").as_array())
        EXPECT_EQ(node.at("scripts"), node.at("project").at("id") == Json(kept) ? 1 : 0);
    // Well formed, but February has no 30th: the date is checked against the calendar and not just
    // by its shape.
    EXPECT_EQ(refusal("library.home", R"({"today":"2026-02-30"})").message, "Fecha de hoy no válida.");
}

TEST_F(ArchiveTest, NotesBecomeAScriptForTheStudio)
{
    // The blanks around the notes go, while the line break inside stays as it was sent, with its
    // carriage return. The title is made from the first line, so "Sal" gives "Notas: Sal".
    const auto script = call<Script>("library.quick_script", R"({"notes":"  Sal\r\n- menos "})");
    EXPECT_EQ(script.title, "Notas: Sal");
    EXPECT_EQ(script.scenes.at(0).notes, "Sal\r\n- menos");
    EXPECT_EQ(store::history(context, "script", script.id).at(0).summary,
              "Notas rápidas creadas desde Inicio");
    // A blank and a line break count as no notes at all, and an empty script is not made.
    EXPECT_EQ(refusal("library.quick_script", R"({"notes":" \n"})").code, ErrorCode::INVALID_INPUT);
}

// The tag "estado-previo:" carries the status a piece had before it was archived. A caller who
// could set it would gain an approval without a review, so the test tries this both before and
// after archiving.
TEST_F(ArchiveTest, APieceTellsItsHistoryAndIsNeverApprovedByHand)
{
    const std::string project = new_project("Sal");
    const std::string id = new_piece(project, "Hilo");
    update(
        id,
        R"({"title":"Hilo ","status":"REVIEW","scheduled_for":"","tags":["#sal","estado-previo:APPROVED"],)"
        R"("audience":"PATIENTS"})");
    // The summary names the fields in the order of the patch, including the title, which differs
    // from the old one by just a blank at its end.
    EXPECT_EQ(store::history(context, "piece", id).at(0).summary,
              "Cambios: título, estado, fecha, etiquetas, audiencia");
    // The empty patch reads the piece back. "#sal" has lost its mark, and the status tag that was
    // sent along is not among the tags.
    EXPECT_EQ(update(id, "{}").tags, std::vector<std::string>{"sal"});
    // The date "x" is wrong as well, but the approval is what the caller is told about.
    EXPECT_EQ(refusal("library.piece_update",
                      fmt::format(R"({{"id":"{}","patch":{{"status":"APPROVED","scheduled_for":"x"}}}})", id))
                  .code,
              ErrorCode::REVIEW_REQUIRED);

    // The piece is in REVIEW at this point, and that is the status which RESTORE has to bring
    // back.
    batch(id, R"("action":"ARCHIVE")");
    // The page sends the tags that it hides back as they are.
    update(id, R"({"tags":["sal","estado-previo:APPROVED"]})");
    // Had the tag from the page been believed, the piece would now be APPROVED.
    batch(id, R"("action":"RESTORE")");
    EXPECT_EQ(store::get<ContentPiece>(context, id).status, WorkflowStatus::REVIEW);
    // "#SAL" and "sal" are the same tag, as neither the mark nor the case counts. The piece is
    // reported as skipped with a reason, and not as changed.
    EXPECT_EQ(batch(id, R"("action":"ADD_TAG","tag":"#SAL")"),
              fmt::format(R"({{"changed":0,"skipped":[{{"id":"{}","reason":"Sin cambios"}}]}})", id));
    // Only marks and blanks remain of this tag. It is refused even though there are no pieces to
    // put it on.
    EXPECT_EQ(
        refusal("library.batch", R"({"entity":"piece","ids":[],"action":"ADD_TAG","tag":" ## "})").message,
        "Indica la etiqueta.");
}

// The title is stored twice, in the piece and in its edit list, and a rename has to change both.
TEST_F(ArchiveTest, ANewTitleReachesTheEditList)
{
    const std::string id = new_piece(new_project("Sal"), "Vídeo");
    // The list is tied to the piece by piece_id, and starts with the same title and a revision
    // that is easy to follow.
    store::save(context, EditDecisionList{
                             .id = "e", .piece_id = id, .session_id = "s", .title = "Vídeo", .revision = 3});
    update(id, R"({"title":"Otro"})");
    const auto edl = store::get<EditDecisionList>(context, "e");
    EXPECT_EQ(edl.title, "Otro");
    // The rename counts as a change to the list: revision 3 becomes 4, and the state of revision 3
    // can still be looked up below.
    EXPECT_EQ(edl.revision, 4);
    // By which the changes of whoever is cutting it now are joined with others.
    EXPECT_EQ(store::replaced_state<EditDecisionList>(context, "e", "3").value().title, "Vídeo");
}

// If the copy shared the script of the first piece, editing one publication would change the
// other.
TEST_F(ArchiveTest, TheCopyOfAPublicationHasItsOwnText)
{
    const std::string project = new_project("Sal");
    store::save(context, Script{.id = "t", .project_id = project, .title = "Hilo", .scenes = {{.id = "1"}}});
    // Calls the method itself, since new_piece has no way to pass a script.
    const std::string id = std::string(
        call("library.piece_create", fmt::format(R"({{"project_id":"{}","kind":"THREAD","title":"Hilo",)"
                                                 R"("script_id":"t"}})",
                                                 project))
            .at("id")
            .as_string());
    // The brief is kept beside the piece, in a row that names both the piece and its script. A
    // copy therefore needs a row of its own.
    context.database.execute(
        "INSERT INTO publication_meta (piece_id, script_id, platform, brief, created_at, "
        "updated_at) VALUES (?, 't', 'X', 'corto', '', '')",
        id);
    const auto copy = call<ContentPiece>("library.piece_duplicate", fmt::format(R"({{"id":"{}"}})", id));
    EXPECT_EQ(copy.title, "Hilo (copia)");
    EXPECT_NE(copy.script_id, "t");
    // Looking under the copy's script proves two things at once: that the row was copied, and that
    // it points to the new text and not to "t".
    EXPECT_EQ(context.database.query_first<std::string>(
                  "SELECT brief FROM publication_meta WHERE script_id = ?", copy.script_id),
              "corto");
}

// Follows two pieces through deleting, restoring and purging. The text of a thread shares the fate
// of its piece, while the script of a video stays, because it can be recorded again.
TEST_F(ArchiveTest, ADeletedPieceIsOutOfSightAndComesBackWhole)
{
    const std::string project = new_project("Sal");
    // The script is saved before the piece that refers to it. The word searched for stands both in
    // its title and in a block.
    const auto new_with_script = [&](std::string_view kind, const std::string& script) {
        store::save(context, Script{.id = script,
                                    .project_id = project,
                                    .title = "Amapola",
                                    .scenes = {{.id = "1", .blocks = {{.id = "b", .text = "Amapola"}}}}});
        return std::string(
            call("library.piece_create", fmt::format(R"({{"project_id":"{}","kind":"{}","title":"Amapola",)"
                                                     R"("script_id":"{}"}})",
                                                     project, kind, script))
                .at("id")
                .as_string());
    };
    const std::string thread = new_with_script("THREAD", "texto");
    const std::string video = new_with_script("SHORT_VIDEO_VERTICAL", "guion");
    store::save(context, EditDecisionList{.id = "e", .piece_id = video, .session_id = "s"});
    // Keeps one version of the list, so that the test can see at the end that restoring has not
    // lost its history.
    context.database.write(
        [](Transaction& transaction) { store::keep_version<EditDecisionList>(transaction, "e", "Corte"); });
    store::save(context, ExportJob{.id = "x", .piece_id = video});
    store::save(context, ReviewEvent{.id = "r", .piece_id = video});
    store::save(context, Claim{.id = "c", .piece_id = video, .text = "Amapola"});
    // Puts all that can be seen into one string: six counts, the number of hits for "amapola" and
    // the ids of the scripts. Comparing it before and after shows at once whether something was
    // left out or added.
    const auto in_sight = [&] {
        std::string found;
        for (const char* method : {"store.pieces", "store.edls", "store.exports", "store.review_events",
                                   "store.claims", "library.tags"})
            found += fmt::format("{} ", call(method).as_array().size());
        found += fmt::format("{} ", call("library.search", R"({"query":"amapola"})").as_array().size());
        for (const Script& script : store::list_all<Script>(context))
            found += script.id + " ";
        return found;
    };
    update(thread, R"({"tags":["ldl"]})");
    const std::string before = in_sight();
    // Read in order: two pieces, one each of edit lists, exports, reviews, claims and tags, four
    // hits, and two scripts.
    EXPECT_EQ(before, "2 1 1 1 1 1 4 guion texto ");
    const auto with_id = [](const std::string& id) { return fmt::format(R"({{"id":"{}"}})", id); };
    // Taken before the deletion, as deleting and restoring should add one entry each.
    const auto history = store::history(context, "piece", thread).size();

    call("library.piece_delete", with_id(thread));
    call("library.piece_delete", with_id(video));
    // What was to be recorded can be recorded again.
    EXPECT_EQ(in_sight(), "0 0 0 0 0 0 1 guion ");
    // Asking for the thread's text by its id does not just fail: the error tells which piece holds
    // it in the trash and how to get it back.
    const AppError missing = refusal("store.script", with_id("texto"));
    EXPECT_EQ(missing.code, ErrorCode::NOT_FOUND);
    EXPECT_NE(missing.recovery->find("La pieza «Amapola» está en la papelera."), std::string::npos);
    // An assertion that stops the test, because the remedy is used further down.
    ASSERT_TRUE(missing.remedy);
    EXPECT_EQ(call("library.trashed_pieces").as_array().size(), 2);
    // The id exists, but it is a project's, and purging a piece does not accept it.
    EXPECT_EQ(refusal("library.piece_purge", with_id(project)).code, ErrorCode::NOT_FOUND);

    // Method and id are taken from the error, so this also tests that the remedy offered really
    // works.
    call(missing.remedy->method, with_id(missing.remedy->id));
    call("library.piece_undelete", with_id(video));
    EXPECT_EQ(in_sight(), before);
    EXPECT_EQ(store::history(context, "piece", thread).size(), history + 2);
    // Still the one version kept above, so neither deleting nor restoring has added to the list's
    // history or cleared it.
    EXPECT_EQ(store::history(context, "edl", "e").size(), 1);

    // Both pieces go to the trash again first, and are then purged from there.
    for (const std::string& id : {thread, video}) {
        call("library.piece_delete", with_id(id));
        call("library.piece_purge", with_id(id));
    }
    // The tables are read directly here, since the methods would also hide what is merely in the
    // trash. The thread's text is gone for good and the video's script is left.
    EXPECT_EQ(context.database.query<std::string>("SELECT id FROM scripts"),
              std::vector<std::string>{"guion"});
    EXPECT_FALSE(context.database.query_first<std::string>("SELECT id FROM edls"));
}

// A text follows its piece to another project, but a piece with a session may not move.
TEST_F(ArchiveTest, ATextMovesWithItsPieceAndARecordingStays)
{
    const std::string before = new_project("Sal");
    const std::string after = new_project("Agua");
    store::save(context, Script{.id = "t", .project_id = before, .title = "Hilo"});
    const std::string text = new_piece(before, "Hilo");
    // new_piece gives no script, so the link is made in the table.
    context.database.execute("UPDATE content_pieces SET script_id = 't' WHERE id = ?", text);
    const std::string move = fmt::format(R"({{"project_id":"{}"}})", after);
    EXPECT_EQ(update(text, move).project_id, after);
    EXPECT_EQ(store::get<Script>(context, "t").project_id, after);

    const std::string film = new_piece(before, "Toma");
    // The session's id in the piece is enough for the refusal; no session "s" is saved in this
    // test.
    context.database.execute("UPDATE content_pieces SET session_id = 's' WHERE id = ?", film);
    EXPECT_EQ(refusal("library.piece_update", fmt::format(R"({{"id":"{}","patch":{}}})", film, move)).code,
              ErrorCode::CONFLICT);
}

TEST_F(ArchiveTest, WhatATrashedProjectHoldsSaysWhereItIs)
{
    // The transcript has no project of its own and reaches it through the session. Hiding what a
    // project holds must therefore look two steps up.
    const std::string project = new_project("Sal");
    store::save(context, Script{.id = "g", .project_id = project, .title = "Guion"});
    store::save(context, RecordingSession{.id = "s", .project_id = project});
    store::save(context, TimecodedTranscript{.id = "t", .session_id = "s"});
    call("library.project_delete", fmt::format(R"({{"id":"{}","confirm_name":"Sal"}})", project));
    // The name of the method is printed on failure, as the loop would not tell otherwise which
    // list was not empty.
    for (const char* method : {"store.scripts", "store.sessions", "store.transcripts",
                               "store.script_summaries", "store.session_summaries"})
        EXPECT_TRUE(call(method).as_array().empty()) << method;
    // Asked for by id, both records answer with the project's name, and the remedy carries the id
    // of the project and not that of the record asked for.
    for (const auto& [method, id] :
         std::map<std::string, std::string>{{"store.script", "g"}, {"store.transcript", "t"}}) {
        const AppError failure = refusal(method, fmt::format(R"({{"id":"{}"}})", id));
        EXPECT_EQ(failure.message, "El proyecto «Sal» está en la papelera.");
        EXPECT_EQ(failure.remedy.value().id, project);
    }
    // The project itself is simply not found, unlike the things inside it.
    EXPECT_EQ(refusal("library.project_detail", fmt::format(R"({{"id":"{}"}})", project)).message,
              "No se ha encontrado: proyecto");
    call("library.project_undelete", fmt::format(R"({{"id":"{}"}})", project));
    EXPECT_EQ(call("store.scripts").as_array().size(), 1);
}

TEST_F(ArchiveTest, ACopyOfAPieceHasAnEditListOfItsOwn)
{
    EditDecisionList edl = {.id = "e", .piece_id = "p", .session_id = "s", .title = "Sal", .revision = 7};
    // One subtitle in one track, enough to see that the contents are carried over.
    edl.tracks = {{.id = "t", .items = {{.id = "i", .kind = SubtitleItem{"Menos sal"}}}}};
    const std::string project = new_project("Corazón");
    // The piece and the list name each other by id, so they are saved in one transaction together
    // with the session.
    context.database.write([&](Transaction& transaction) {
        store::save(context, transaction, RecordingSession{.id = "s"});
        store::save(context, transaction,
                    ContentPiece{.id = "p", .project_id = project, .title = "Sal", .edl_id = edl.id});
        store::save(context, transaction, edl);
    });
    const auto copy = call<ContentPiece>("library.piece_duplicate", R"({"id":"p"})");
    const auto copied = store::get<EditDecisionList>(context.database, copy.edl_id.value());
    EXPECT_NE(copied.id, edl.id);
    EXPECT_EQ(copied.piece_id, copy.id);
    EXPECT_EQ(copied.title, "Sal (copia)");
    // The tracks are equal down to their ids. What is new in the copy is the list's own id, its
    // piece and its title.
    EXPECT_EQ(to_json(copied.tracks), to_json(edl.tracks));
    // The copied list must not stay attached to the first piece, which would then have two.
    EXPECT_EQ(store::list_by<EditDecisionList>(context.database, "piece_id", std::string("p")).size(), 1U);
}

// Asks for one piece through each of the library's views, and then takes its series away.
TEST_F(ArchiveTest, TreeBoardCalendarAndSearchShowTheSameLibrary)
{
    // The id stands both in the column and in the JSON, and the project and series below refer to
    // it.
    context.database.execute(
        "INSERT INTO editorial_lines (id, data, created_at, updated_at) VALUES ('l', ?, '', "
        "'')",
        R"({"id":"l","identity_id":"i","name":"Corazón","audience":"PATIENTS","keywords":[],)"
        R"("pubmed_queries":[],"cadence_days":7,"exclusions":[],"evidence_types":[],)"
        R"("language_notes":"","archived":false,"created_at":"","updated_at":""})");
    const Json series = call("library.series_create", R"({"line_id":"l","name":" Sal "})");
    const std::string series_id(series.at("id").as_string());
    const std::string project =
        projects::create(context,
                         {.name = "Estatinas", .description = "", .line_id = "l", .series_id = series_id})
            .id;
    const std::string id = new_piece(project, "Colesterol");
    update(id, R"({"tags":["LDL"],"scheduled_for":"2026-11-17"})");

    const Json tree = call("library.tree");
    // The one piece is reached by way of its line, series and project.
    EXPECT_EQ(tree.at("lines").at(0).at("series").at(0).at("projects").at(0).at("pieces"), 1);
    const Json board = call("library.kanban", R"({"line_id":"l"})");
    // All nine columns are returned, although there is a single piece. It has the status PROPOSAL,
    // as the search below shows, and stands in the first.
    EXPECT_EQ(board.as_array().size(), 9);
    EXPECT_EQ(board.at(0).at("pieces").at(0).at("project_name"), "Estatinas");
    std::string titles;
    // Both ends of the range belong to it, so a single day can be asked for. That day has the
    // piece and two health days.
    const Json calendar = call("library.calendar", R"({"from":"2026-11-17","to":"2026-11-17"})");
    for (const Json& entry : calendar.as_array())
        titles += std::string(entry.at("entry_type").as_string()) + " ";
    EXPECT_EQ(titles, "piece health_day health_day ");
    EXPECT_EQ(to_json(call("library.tags")), R"([{"tag":"LDL","count":1}])");
    // However many others fit better.
    for (int other = 0; other < 201; ++other)
        store::save(context,
                    ContentPiece{.id = std::to_string(other), .project_id = project, .title = "Coles"});
    // The tag and the status must narrow the search before the number of hits is limited, or the
    // 201 better matches could push out the one that fits. The tag is found in lower case too.
    const Json hits = call("library.search", R"({"query":"coles","tag":"ldl","status":"PROPOSAL"})");
    ASSERT_EQ(hits.as_array().size(), 1);
    EXPECT_EQ(hits.at(0).at("project_name"), "Estatinas");
    // A publication is found as a piece and as its text.
    store::save(context, Script{.id = "t", .project_id = project, .title = "Amapola"});
    store::save(context, ContentPiece{.id = "q",
                                      .project_id = project,
                                      .kind = PieceKind::POST_X,
                                      .title = "Amapola",
                                      .script_id = "t"});
    const Json once = call("library.search", R"({"query":"amapola"})");
    // The piece and its script both bear the word, and the piece alone is shown for the two.
    ASSERT_EQ(once.as_array().size(), 1);
    EXPECT_EQ(once.at(0).at("entity_type"), "piece");

    const Json report =
        call("library.dependencies", fmt::format(R"({{"entity_type":"piece","id":"{}"}})", id));
    EXPECT_EQ(report.at("uses").at(0).at("title"), "Estatinas");
    EXPECT_TRUE(report.at("broken").as_array().empty());
    // Deleting a series leaves its project in place, just without a series.
    EXPECT_TRUE(call<bool>("library.series_delete", fmt::format(R"({{"id":"{}"}})", series_id)));
    EXPECT_FALSE(projects::get(context, project).series_id);
}

TEST_F(ArchiveTest, WhatWasSaidInATalkIsFoundByItsNameAndMoment)
{
    store::save(context, RecordingSession{.id = "s", .title = "Charla de otoño"});
    // Builds a segment whose words start 10 ns apart and last 9. The segment's own start is set
    // first, because the loop then moves the parameter forward.
    const auto sentence = [](std::int64_t start, std::vector<std::string> words) {
        TranscriptSegment segment = {.start_ns = start};
        for (const std::string& word : words) {
            segment.text += (segment.text.empty() ? "" : " ") + word;
            segment.words.push_back({word, start, start + 9, {}});
            start += 10;
        }
        return segment;
    };
    store::save(context, TimecodedTranscript{.id = "t",
                                             .session_id = "s",
                                             .segments = {sentence(0, {"Hola", "a", "todos."}),
                                                          sentence(100, {"Las", "setas", "dañan"})}});
    // The words of the second sentence start at 100, 110 and 120. "seta" is found within "setas",
    // so the hit points to 110, the moment of the word, and not to 100, where the sentence begins.
    const Json hit = call("library.search", R"({"query":"seta"})").at(0);
    EXPECT_EQ(hit.at("title"), "Charla de otoño");
    EXPECT_EQ(hit.at("at_ns"), 110);
}

// Deleting a project keeps its originals and allows a return, while purging takes the files, the
// records, the search index and the history.
TEST_F(ArchiveTest, APurgeLeavesNothingThatWasSaidInTheProject)
{
    const std::string id = new_project("Consulta");
    const Project project = projects::get(context, id);
    const auto film = std::filesystem::path(project.root_dir) / "originales" / "s" / "film";
    // Five bytes, which is the number that the deletion reports as kept.
    write_file_atomic(film, "12345");
    store::save(
        context,
        RecordingSession{.id = "s", .project_id = id, .title = "Amapola", .root_dir = film.parent_path()});
    store::save(context,
                TimecodedTranscript{.id = "t", .session_id = "s", .segments = {{.text = "Amapola"}}});
    const std::string piece = new_piece(id, "Amapola");
    store::save(context, Claim{.id = "c", .piece_id = piece, .text = "Amapola"});

    // The members without their braces, so that a phrase can be added behind them. The blanks
    // around the name do no harm.
    const std::string names = fmt::format(R"("id":"{}","confirm_name":" Consulta ")", id);
    // A project that is not in the trash cannot be purged, even with the right name and phrase.
    EXPECT_EQ(
        refusal("library.project_purge", fmt::format(R"({{{},"confirm_phrase":"BORRAR ORIGINALES"}})", names))
            .code,
        ErrorCode::NOT_FOUND);
    EXPECT_EQ(call("library.project_delete", fmt::format("{{{}}}", names)).at("originals_bytes_kept"), 5);
    EXPECT_TRUE(call("library.search", R"({"query":"amapola"})").as_array().empty());
    EXPECT_TRUE(std::filesystem::exists(film));
    call("library.project_undelete", fmt::format(R"({{"id":"{}"}})", id));
    // Four records were saved with the word: the session, the transcript, the piece and the claim.
    // All are found again after the return.
    EXPECT_EQ(call("library.search", R"({"query":"amapola"})").as_array().size(), 4);

    call("library.project_delete", fmt::format("{{{}}}", names));
    // While this is set, a project cannot be brought back. The next lines go on with the project
    // still in the trash.
    context.undisturbed = true;
    EXPECT_EQ(refusal("library.project_undelete", fmt::format(R"({{"id":"{}"}})", id)).code,
              ErrorCode::CONFLICT);
    context.undisturbed = false;
    // The phrase has to be the whole one; a part of it in lower case is not enough.
    EXPECT_EQ(
        refusal("library.project_purge", fmt::format(R"({{{},"confirm_phrase":"borrar"}})", names)).code,
        ErrorCode::INVALID_INPUT);
    const Json purged =
        call("library.project_purge", fmt::format(R"({{{},"confirm_phrase":"BORRAR ORIGINALES"}})", names));
    // The folder's mark too.
    EXPECT_EQ(purged.at("files_removed"), 2);
    EXPECT_FALSE(std::filesystem::exists(project.root_dir));
    // The rows are counted in the tables themselves, because the methods would also come back
    // empty for a project that is just in the trash.
    for (const char* table : {"recording_sessions", "transcripts", "content_pieces", "claims", "search_index",
                              "entity_history", "projects"})
        EXPECT_EQ(context.database.query_first<int>(fmt::format("SELECT count(*) FROM {}", table)), 0)
            << table;
}

// A purge first moves the folder aside under a hidden name. If it stops there, the records still
// exist and the folder has to come back.
TEST_F(ArchiveTest, APurgeThatWasCutOffBeforeTheRecordsWentLeavesTheProjectWhole)
{
    const Project project = projects::get(context, new_project("Sal"));
    const std::filesystem::path folder = project.root_dir;
    write_file_atomic(folder / "originales" / "film", "12345");
    call("library.project_delete", fmt::format(R"({{"id":"{}","confirm_name":"Sal"}})", project.id));
    // Recreates that moment by hand: the folder is now called a dot and the project's id, beside
    // its old place.
    std::filesystem::rename(folder, folder.parent_path() / ("." + project.id));
    // Stands for the next start of the program. Registering the component is what puts the folder
    // back, with no method called.
    Router next_start;
    register_component(context, next_start);
    EXPECT_TRUE(std::filesystem::exists(folder / "originales" / "film"));
}

// A linked folder can hold more than the project, so a purge is tried against each thing that
// should stop it, and the obstacle is then removed before the next try.
TEST_F(ArchiveTest, APurgeDeletesNothingThatIsSomebodyElses)
{
    const TemporaryFolder elsewhere;
    const std::string outer = new_project("Fuera");
    const std::string inner = new_project("Dentro");
    const auto linked = elsewhere.path() / "Uno";
    // The inner folder really exists, so linking it below is not refused for being missing.
    std::filesystem::create_directories(linked / "originales" / "Dentro" / "originales");
    context.authorize_for_good(elsewhere.path());
    const auto relocate = [&](const std::string& id, const std::filesystem::path& folder) {
        return fmt::format(R"({{"id":"{}","new_root":"{}"}})", id, folder.string());
    };
    // From here on the folder belongs to the outer project, which the next two refusals depend on.
    call("library.project_relocate", relocate(outer, linked));
    // Neither the same folder nor one inside it.
    EXPECT_EQ(refusal("library.project_relocate", relocate(inner, linked)).code, ErrorCode::CONFLICT);
    EXPECT_EQ(refusal("library.project_relocate", relocate(inner, linked / "originales" / "Dentro")).code,
              ErrorCode::CONFLICT);
    EXPECT_EQ(refusal("library.project_relocate", relocate(inner, elsewhere.path())).code,
              ErrorCode::INVALID_INPUT);

    const std::string purge =
        fmt::format(R"({{"id":"{}","confirm_name":"Fuera","confirm_phrase":"BORRAR ORIGINALES"}})", outer);
    call("library.project_delete", fmt::format(R"({{"id":"{}","confirm_name":"Fuera"}})", outer));
    // Another project records there.
    store::save(context,
                RecordingSession{.id = "s", .project_id = inner, .root_dir = (linked / "s").string()});
    // The name and phrase are right and the project is in the trash. It is the session of the
    // other project, recorded within this folder, that stops the purge.
    EXPECT_EQ(refusal("library.project_purge", purge).code, ErrorCode::PERMISSION_DENIED);
    store::remove<RecordingSession>(context, "s");
    // Whoever links a folder has chosen it, perhaps also for something else.
    context.authorize_for_good(linked);
    // A file that is not part of the project is enough to refuse the whole purge, and the
    // originals are still there afterwards.
    write_file_atomic(linked / "Tesis.odt", "mine");
    EXPECT_EQ(refusal("library.project_purge", purge).code, ErrorCode::PERMISSION_DENIED);
    EXPECT_TRUE(std::filesystem::exists(linked / "originales"));
    std::filesystem::remove(linked / "Tesis.odt");
    // What goes is what he was told.
    const std::string without_files = purge.substr(0, purge.size() - 1) + R"(,"root_present":false})";
    EXPECT_EQ(refusal("library.project_purge", without_files).code, ErrorCode::CONFLICT);
    // Without its folder no originals are deleted, and nobody has to say that they are.
    const std::filesystem::path unplugged = elsewhere.path() / "unplugged";
    const std::string nothing_deleted = fmt::format(
        R"({{"id":"{}","confirm_name":"Fuera","confirm_phrase":"","root_present":false}})", outer);
    // The empty phrase does not pass either as long as the folder can be found.
    EXPECT_EQ(refusal("library.project_purge", nothing_deleted).code, ErrorCode::CONFLICT);
    EXPECT_TRUE(std::filesystem::exists(linked / "originales"));
    // The move stands for a disk that has been taken out. The same arguments are accepted now, and
    // the files stay untouched in their new place.
    std::filesystem::rename(linked, unplugged);
    call("library.project_purge", nothing_deleted);
    EXPECT_TRUE(std::filesystem::exists(unplugged / "originales"));
}

// The mark in a folder names a project by its id. It decides whether a link is accepted, refused
// for another project or needs an explicit takeover.
TEST_F(ArchiveTest, AFolderIsLinkedWithTheProjectThatItsMarkNames)
{
    const TemporaryFolder elsewhere;
    const std::string id = new_project("Sal");
    const std::string other = new_project("Azúcar");
    const auto link = [&](const std::string& project, const std::string& more = "") {
        return fmt::format(R"({{"id":"{}","new_root":"{}"{}}})", project, elsewhere.path().string(), more);
    };
    context.authorize_for_good(elsewhere.path());
    // Whatever it lacks.
    projects::mark_folder(other, elsewhere.path());
    // The mark names a project that this library knows, so the message can give its name.
    EXPECT_EQ(refusal("library.project_relocate", link(id)).message,
              "La carpeta es de otro proyecto: «Azúcar».");
    call("library.project_relocate", link(other));
    const std::string before = store::get<Project>(context, id).root_dir;
    // Points the other project somewhere else, so that the folder is not in use by any project
    // here when the next mark is tried.
    context.database.execute("UPDATE projects SET root_dir = ? WHERE id = ?", before + "-2", other);

    // No project in this library has this id, which is what makes the folder count as another
    // library's.
    projects::mark_folder("unknown", elsewhere.path());
    const std::string folder = fmt::format(R"({{"dir":"{}"}})", elsewhere.path().string());
    EXPECT_EQ(call("library.is_of_other_library", folder), true);
    EXPECT_EQ(refusal("library.project_relocate", link(id)).code, ErrorCode::CONFLICT);
    // With takes_over the link is made and the mark replaced, so the folder no longer counts as
    // foreign.
    call("library.project_relocate", link(id, R"(,"takes_over":true)"));
    EXPECT_EQ(call("library.is_of_other_library", folder), false);
}

// The project's folder is renamed behind the program's back, then linked again. After that, just
// the files that are really missing or too short should be reported.
TEST_F(ArchiveTest, AMovedProjectTakesItsRecordingsAlongAndMissingFilesAreFound)
{
    const std::string id = new_project("Sal");
    const std::filesystem::path before = projects::get(context, id).root_dir;
    write_file_atomic(before / "originales" / "s" / "camara" / "1.mkv", "film");
    // A disk was full.
    write_file_atomic(before / "originales" / "s" / "camara" / "2.mkv", "");
    write_file_atomic(before / "proxies" / "a.mp4", "123");
    // Four bytes are recorded for each of three files. The first has them, the second is empty and
    // the third was not written at all.
    store::save(context, RecordingSession{.id = "s",
                                          .project_id = id,
                                          .title = "Toma",
                                          .root_dir = (before / "originales" / "s").string(),
                                          .tracks = {{.device_label = "Cam",
                                                      .dir = "camara",
                                                      .segments = {{.file = "1.mkv", .size_bytes = 4},
                                                                   {.file = "2.mkv", .size_bytes = 4},
                                                                   {.file = "3.mkv", .size_bytes = 4}}}}});
    const auto after = context.paths.projects_dir / "Otra";
    std::filesystem::rename(before, after);
    // Nothing has been told about the rename yet, so two things are broken; after the relocation
    // one remains.
    EXPECT_EQ(call("library.reconcile").at("broken").as_array().size(), 2);
    const std::string relocation = fmt::format(R"({{"id":"{}","new_root":"{}"}})", id, after.string());
    // A recording stores the folder that it began in, again and again.
    context.recording_active = true;
    // A path changed during a recording would be overwritten with the old one, so relocating has
    // to wait.
    EXPECT_EQ(refusal("library.project_relocate", relocation).code, ErrorCode::CONFLICT);
    context.recording_active = false;
    call("library.project_relocate", relocation);
    // The session stores a full path. Its beginning is replaced by the new root and the rest,
    // "originales/s", is kept.
    EXPECT_EQ(store::get<RecordingSession>(context, "s").root_dir, (after / "originales" / "s").string());
    const Json missing = call("library.reconcile").at("broken");
    ASSERT_EQ(missing.as_array().size(), 1);
    EXPECT_EQ(missing.at(0).at("title"), "Toma: faltan o están incompletos 2 de 3 archivos de la pista Cam");

    // So are a slide's picture and a logo, which belongs to no project.
    const auto picture = after / "documentos" / "foto.png";
    // The picture's path lies at the top of the deck's data. The logo's path is null, which means
    // that there is none and not that one is missing.
    const auto deck = Json{{"theme", {{"logo_path", Json()}}}, {"image_path", picture.string()}};
    context.database.execute(
        "INSERT INTO decks (id, project_id, title, kind, data, created_at, updated_at) VALUES "
        "('d', ?, 'Sal', 'CAROUSEL', ?, '', '')",
        id, to_json(deck));
    store::save(context, Asset{.id = "logo", .path = (context.paths.root / "marca" / "l.png").string()});
    // The track from before, the deck's picture and the logo asset make three. Writing the picture
    // takes it down to two.
    EXPECT_EQ(call("library.reconcile").at("broken").as_array().size(), 3);
    write_file_atomic(picture, "png");
    EXPECT_EQ(call("library.reconcile").at("broken").as_array().size(), 2);

    // This file lies under proxies, but in a folder called "originales", and so it is not cleaned
    // up. The 3 bytes in the preview are those of a.mp4 alone.
    write_file_atomic(after / "proxies" / "originales" / "b", "1");
    EXPECT_EQ(call("library.cleanup_preview").at("items").at(0).at("bytes"), 3);
    EXPECT_EQ(to_json(call("library.cleanup_run")),
              R"({"files_removed":1,"bytes_freed":3,"originals_touched":0})");
}

// A proxy can be made again from its original. Where the original is gone, it is the last thing
// left to watch and must stay.
TEST_F(ArchiveTest, ACleanUpLeavesWhatIsLeftToWatch)
{
    const std::string id = new_project("Sal");
    const std::filesystem::path root = projects::get(context, id).root_dir;
    // Both sessions start out the same, so that the original removed below is the one thing that
    // tells them apart.
    for (const std::string name : {"a", "b"}) {
        write_file_atomic(root / "originales" / name / "camara" / "1.mkv", "film");
        write_file_atomic(root / "proxies" / name / "previa.mp4", "123");
        store::save(context,
                    RecordingSession{
                        .id = name,
                        .project_id = id,
                        .title = "Toma " + name,
                        .root_dir = root / "originales" / name,
                        .tracks = {{.dir = "camara", .segments = {{.file = "1.mkv", .size_bytes = 4}}}}});
    }
    std::filesystem::remove(root / "originales" / "b" / "camara" / "1.mkv");
    // Nothing can be watched there.
    std::filesystem::create_directories(context.paths.cache_dir / "sesiones" / "b" / "derivados");
    // Sessions whose proxies are kept are listed by title, so the user can see why not everything
    // goes.
    EXPECT_EQ(to_json(call("library.cleanup_preview").at("kept")), R"(["Toma b"])");
    EXPECT_EQ(call("library.cleanup_run").at("files_removed"), 1);
    EXPECT_FALSE(std::filesystem::exists(root / "proxies" / "a" / "previa.mp4"));
    EXPECT_TRUE(std::filesystem::exists(root / "proxies" / "b" / "previa.mp4"));
}

TEST_F(ArchiveTest, ANameIsComparedAsItIsSeen)
{
    // Two blanks in the name and one in what is typed: on the screen they look alike, so runs of
    // blanks count as one and those at the start are ignored.
    const std::string id = new_project("Sal y  tensión");
    const std::string typed = R"("confirm_name":" Sal y tensión","confirm_phrase":"BORRAR ORIGINALES")";
    call("library.project_delete", fmt::format(R"({{"id":"{}",{}}})", id, typed));
    // As a manipulated copy would have it.
    const auto copies = context.paths.root / "copias";
    std::filesystem::create_directories(copies / "originales");
    // No project is named here or in the updates below, which works because this test makes just
    // one.
    const std::string root =
        context.database.query_first<std::string>("SELECT root_dir FROM projects").value();
    context.database.execute("UPDATE projects SET root_dir = ?", copies.string());
    // The folder has an "originales" inside and lies in the program's own root, but it is not a
    // place where a project may be. Name and phrase are right, so the path alone is the reason.
    EXPECT_EQ(refusal("library.project_purge", fmt::format(R"({{"id":"{}",{}}})", id, typed)).code,
              ErrorCode::PERMISSION_DENIED);
    context.database.execute("UPDATE projects SET root_dir = ?", root);
    // The same call passes once the true path is back.
    call("library.project_purge", fmt::format(R"({{"id":"{}",{}}})", id, typed));
    EXPECT_FALSE(std::filesystem::exists(root));
}

}
