#include "core/store/history.h"
#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/timeline/edits.h"
#include "media/edls/citations.h"
#include "media/edls/edl_fixture.h"
#include "media/edls/storage.h"

#include <algorithm>

namespace vellamor::media
{

namespace
{

class Edls : public EdlFixture
{
protected:
    void expect_whole_history(const std::string& edl_id, std::size_t versions)
    {
        const auto history = store::history(context, "edl", edl_id);
        ASSERT_EQ(history.size(), versions);
        for (std::size_t index = 0; index < versions; ++index)
            EXPECT_EQ(history[index].version, versions - index);
        const auto last =
            store::history_version<EditDecisionList>(context, "edl", edl_id, history[0].version);
        EXPECT_EQ(to_json(last), to_json(store::get<EditDecisionList>(context, edl_id)));
    }
};

TEST_F(Edls, APieceIsMadeWithItsList)
{
    store::save(context, transcript_of({"La gripe no es un catarro."}));
    const auto [piece, edl] = create();
    EXPECT_EQ(piece.title, "Gripe");
    EXPECT_EQ(piece.edl_id, edl.id);
    EXPECT_EQ(piece.session_id, "s");
    EXPECT_EQ(piece.kind, PieceKind::SHORT_VIDEO_VERTICAL);
    EXPECT_EQ(piece.status, WorkflowStatus::EDITING);
    EXPECT_EQ(edl.piece_id, piece.id);
    EXPECT_EQ(edl.duration_ns, 20 * SECOND);
    EXPECT_EQ(std::get<SubtitleItem>(edl.tracks[3].items.at(0).kind).text, "La gripe no es un catarro.");
    expect_whole_history(edl.id, 1);
    EXPECT_EQ(to_json(call<std::optional<EditDecisionList>>("media.edl_for_piece",
                                                            R"({"piece_id": ")" + piece.id + R"("})")),
              to_json(edl));

    const auto again = failure_of([&] { create(R"(, "piece_id": ")" + piece.id + "\""); });
    EXPECT_EQ(again.message, "Esta pieza ya tiene línea de tiempo.");
    EXPECT_EQ(store::list_recent<ContentPiece>(context, 500).size(), 1);
}

TEST_F(Edls, AFailedCreationLeavesNothing)
{
    const ContentPiece piece = {
        .id = "p", .project_id = projects::default_project(context).id, .title = "Post"};
    store::save(context, piece);
    EXPECT_EQ(failure_of([&] {
                  create(R"(, "piece_id": "p", "cuts": [{"start_ns": 0, "end_ns": 20000000000}])");
              }).message,
              "Tras aplicar los cortes no queda material en el tramo elegido.");
    EXPECT_FALSE(store::get<ContentPiece>(context, "p").edl_id);
    EXPECT_EQ(create(R"(, "piece_id": "p")").piece.id, "p");
    EXPECT_EQ(store::list_recent<ContentPiece>(context, 500).size(), 1);
}

TEST_F(Edls, EveryVersionCanBeBroughtBack)
{
    EditDecisionList edl = create().edl;
    const std::string created = to_json(edl.tracks);
    store::update<ContentPiece>(context, edl.piece_id, [](ContentPiece& piece) { piece.title = "Firmado"; });
    timeline::cut(edl, {0, 5 * SECOND});
    edl.duration_ns = 999;
    edl.created_at = "ayer";
    const auto saved = call<EditDecisionList>("media.edl_save", R"({"edl": )" + to_json(edl) + "}");
    EXPECT_EQ(saved.revision, 2);
    EXPECT_EQ(saved.duration_ns, 15 * SECOND);
    EXPECT_NE(saved.created_at, "ayer");

    const auto restored =
        call<EditDecisionList>("media.edl_restore", R"({"version": 1, "edl_id": ")" + edl.id + R"("})");
    EXPECT_EQ(to_json(restored.tracks), created);
    EXPECT_EQ(restored.revision, 3);
    // The title is that of the piece, which may have been reviewed since.
    EXPECT_EQ(restored.title, "Firmado");
    expect_whole_history(edl.id, 3);
    EXPECT_EQ(store::history(context, "edl", edl.id)[0].summary, "Restaurada la versión 1");

    edl.piece_id = "otra";
    EXPECT_EQ(failure_of([&] { save_list(context, {edl, {}}); }).code, ErrorCode::CONFLICT);
    edl.id = "nueva";
    EXPECT_EQ(failure_of([&] { save_list(context, {edl, {}}); }).code, ErrorCode::NOT_FOUND);
    expect_whole_history(restored.id, 3);
}

TEST_F(Edls, ChangesAtOnceAreAllKept)
{
    constexpr int CHANGES = 12;
    const EditDecisionList edl = create().edl;
    store::save(context, SourceRecord{.id = "source", .title = "Ensayo"});
    {
        std::vector<std::jthread> threads;
        for (int change = 0; change < CHANGES; ++change)
            threads.emplace_back([&, change] {
                add_citation(context, {edl.id, "source", {}, {change * SECOND, (change + 2) * SECOND}});
            });
    }
    const auto stored = store::get<EditDecisionList>(context, edl.id);
    const auto citations = std::ranges::find(stored.tracks, EdlTrackKind::CITATIONS, &EdlTrack::kind);
    EXPECT_EQ(citations->items.size(), CHANGES);
    expect_whole_history(edl.id, CHANGES + 1);
}

TEST_F(Edls, AnOlderListTakesNothingBack)
{
    constexpr int CHANGES = 25;
    EditDecisionList edl = create().edl;
    store::save(context, SourceRecord{.id = "source", .title = "Ensayo"});
    for (int change = 0; change < CHANGES; ++change)
        add_citation(context, {edl.id, "source", {}, {0, SECOND}});
    edl.burn_subtitles = false;
    timeline::split(edl, 5 * SECOND);
    timeline::track_of(edl, EdlTrackKind::MASKS).locked = true;
    for (int times = 0; times < 2; ++times) {
        const EditDecisionList saved = save_list(context, {edl, {}});
        EXPECT_FALSE(saved.burn_subtitles);
        EXPECT_EQ(saved.tracks[0].items.size(), 2);
        EXPECT_TRUE(timeline::track_of(edl, EdlTrackKind::MASKS).locked);
        const auto citations = std::ranges::find(saved.tracks, EdlTrackKind::CITATIONS, &EdlTrack::kind);
        EXPECT_EQ(citations->items.size(), CHANGES);
    }
}

// Within minutes no save makes a version.
TEST_F(Edls, TwoWindowsKeepEachOthersChanges)
{
    EditDecisionList mine = save_list(context, {create().edl, {}});
    EditDecisionList theirs = mine;
    for (const char* name : {"Uno", "Dos"}) {
        theirs.tracks[0].name = name;
        theirs = save_list(context, {theirs, {}});
    }
    mine.burn_subtitles = false;
    mine = save_list(context, {mine, {}});
    EXPECT_EQ(mine.tracks[0].name, "Dos");
    EXPECT_FALSE(mine.burn_subtitles);
    EXPECT_EQ(store::history(context, "edl", mine.id).size(), 1);
}

TEST_F(Edls, EditingMakesAVersionNowAndThen)
{
    EditDecisionList edl = create().edl;
    const auto save = [&](const std::string& name) {
        edl.tracks[0].name = name;
        edl = save_list(context, {edl, "Cambiar el nombre"});
    };
    const auto versions = [&] {
        std::string versions;
        for (const auto& entry : store::history(context, "edl", edl.id))
            versions += entry.summary + "|";
        return versions;
    };
    save("Uno");
    save("Dos");
    EXPECT_EQ(versions(), "Pieza creada desde la sesión|");
    // As if nobody had edited for ten minutes.
    context.database.execute("UPDATE entity_history SET created_at = '2020-01-01T00:00:00Z'");
    save("Tres");
    save("Cuatro");
    EXPECT_EQ(versions(), "Antes de «Cambiar el nombre»|Pieza creada desde la sesión|");
    EXPECT_EQ(store::history_version<EditDecisionList>(context, "edl", edl.id, 2).tracks[0].name, "Dos");
    for (int times = 0; times < 2; ++times)
        keep_list(context, {edl.id, "Antes de los cambios del asistente"});
    EXPECT_EQ(store::history(context, "edl", edl.id).size(), 3);
}

TEST_F(Edls, LabelsStayInsideThePiece)
{
    const EditDecisionList edl = create().edl;
    store::save(context, SourceRecord{.id = "source", .title = "Ensayo"});
    const auto add = [&](std::int64_t start, std::int64_t end) {
        return failure_of([&] { add_citation(context, {edl.id, "source", {}, {start, end}}); }).message;
    };
    EXPECT_EQ(add(19'800'000'000, 22 * SECOND),
              "El rótulo debe durar al menos medio segundo dentro de la pieza.");
    EXPECT_EQ(add(19'500'000'000, 22 * SECOND), "");
    EXPECT_EQ(add(-SECOND, SECOND), "");
}

TEST(CitationLabel, SaysWhoWhereAndWhen)
{
    SourceRecord source = {.title = std::string(78, 'a') + "ñññ", .pmid = "7"};
    EXPECT_EQ(citation_label(source), std::string(78, 'a') + "ññ · PMID 7");
    source.year = 2024;
    EXPECT_EQ(citation_label(source), "2024 · PMID 7");
    source.journal = "Lancet";
    source.doi = "10.1/x";
    source.authors = {{.family = "Ruiz"}, {.family = "Gil"}};
    EXPECT_EQ(citation_label(source), "Ruiz et al., Lancet 2024 · doi:10.1/x");
    source.authors.pop_back();
    EXPECT_EQ(citation_label(source), "Ruiz, Lancet 2024 · doi:10.1/x");
    source.authors[0].family = "";
    EXPECT_EQ(citation_label(source), "Lancet 2024 · doi:10.1/x");
}

}

}
