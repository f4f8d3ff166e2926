#include "app/backend.h"
#include "core/hash.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/projects.h"
#include "domain/records/decks.h"
#include "domain/records/scripts.h"
#include "evidence/review/review.h"

#include <gtest/gtest.h>

namespace vellamor::app
{

namespace
{

class MovingTest : public testing::Test
{
protected:
    Json call(std::string_view method, const Json& arguments)
    {
        return parse_json(backend.router.dispatch(backend.context, method, arguments));
    }

    std::string new_project(const std::string& name)
    {
        return projects::create(backend.context,
                                {.name = name, .description = "", .line_id = {}, .series_id = {}})
            .id;
    }

    std::string new_publication(const std::string& kind, const std::string& project)
    {
        const Json made =
            call("editorial.publication_create", {{"kind", kind}, {"title", kind}, {"project_id", project}});
        return std::string(made.at("piece").at("id").as_string());
    }

    // With a picture, also in an earlier version, and an exported file.
    Deck new_deck(const std::string& project, const std::string& piece)
    {
        const std::filesystem::path root = projects::get(backend.context, project).root_dir;
        const auto picture = root / "documentos" / "laminas" / "imagenes" / "foto.png";
        const auto exported = root / "exportaciones" / "laminas" / "Sal" / "1.png";
        for (const auto& file : {picture, exported}) {
            std::filesystem::create_directories(file.parent_path());
            write_file_atomic(file, "imagen de " + project);
        }
        backend.context.database.execute(
            "INSERT INTO deck_images VALUES (?1, ?2, ?3, ?4, 'image/png', 1, 1, 1, 'foto.png', "
            "'Propia', NULL, '')",
            "foto-" + piece, project, picture.string(), sha256("imagen de " + project));
        auto deck = from_value<Deck>(call(
            "slides.deck_create",
            {{"project_id", project}, {"title", "Sal"}, {"format_id", "STORY_9X16"}, {"piece_id", piece}}));
        deck.slides = {
            {.id = "1",
             .name = "Datos",
             .elements = {{.id = "e",
                           .frame = {0, 0, 1, 1},
                           .content = FigureElement{.image_id = "foto-" + piece, .image_path = picture}}}}};
        deck = from_value<Deck>(
            call("slides.deck_save", {{"deck", parse_json(to_json(deck))}, {"snapshot", true}}));
        backend.context.database.execute("INSERT INTO deck_exports (id, deck_id, batch_id, deck_revision, "
                                         "format, file_name, path, size_bytes, sha256, "
                                         "created_at) VALUES (?1, ?1, 'b', 1, 'PNG', '1.png', ?2, 1, '', '')",
                                         deck.id, exported.string());
        return deck;
    }

    bool is_approved(const std::string& piece)
    {
        return from_value<evidence::PieceReview>(call("evidence.review_piece", {{"piece_id", piece}}))
            .human_approved;
    }

    void sign(const std::string& piece)
    {
        call("evidence.review_piece", {{"piece_id", piece}});
        call("evidence.sign", {{"piece_id", piece}, {"decision", "APPROVED"}, {"reviewer_name", "Ana"}});
    }

    void purge(const std::string& project, const std::string& name)
    {
        call("library.project_delete", {{"id", project}, {"confirm_name", name}});
        call("library.project_purge",
             {{"id", project}, {"confirm_name", name}, {"confirm_phrase", "BORRAR ORIGINALES"}});
    }

    // Its picture lies in the project's own folder, and can be taken back there too.
    void expect_whole(const std::string& deck_id, const std::string& project)
    {
        const std::filesystem::path root = projects::get(backend.context, project).root_dir;
        const auto look = [&](const Deck& deck) {
            EXPECT_EQ(deck.project_id, project);
            const auto& figure = std::get<FigureElement>(deck.slides.at(0).elements.at(0).content);
            EXPECT_TRUE(is_within(*figure.image_path, root)) << *figure.image_path;
            EXPECT_TRUE(read_file(*figure.image_path).starts_with("imagen de "));
        };
        const Deck deck = store::get<Deck>(backend.context, deck_id);
        look(deck);
        const Json exports = call("slides.exports", {{"id", deck_id}});
        EXPECT_EQ(exports.at(0).at("present"), true);
        look(from_value<Deck>(call("slides.deck_restore", {{"id", deck_id}, {"version", 1}})));
    }

    const TemporaryFolder folder;
    Backend backend{{.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()}};
};

}

TEST_F(MovingTest, APurgeTakesNothingThatWasMovedBefore)
{
    const std::string old_project = new_project("Vieja");
    const std::string project = new_project("Nueva");
    const std::string carousel = new_publication("CAROUSEL", old_project);
    const Deck deck = new_deck(old_project, carousel);
    std::vector<std::string> pieces = {carousel};
    for (const std::string kind : {"POST_LINKEDIN", "THREAD", "NEWSLETTER", "RESEARCH_SUMMARY"})
        pieces.push_back(new_publication(kind, old_project));
    for (const std::string& piece : pieces)
        sign(piece);
    for (const std::string& piece : pieces)
        call("library.piece_update", {{"id", piece}, {"patch", {{"project_id", project}}}});
    purge(old_project, "Vieja");
    for (const std::string& piece : pieces) {
        const auto moved = store::get<ContentPiece>(backend.context, piece);
        EXPECT_TRUE(is_approved(piece)) << moved.title;
        EXPECT_TRUE(store::find<Script>(backend.context, moved.script_id.value())) << moved.title;
    }
    expect_whole(deck.id, project);
}

TEST_F(MovingTest, APurgeLeavesWhatPiecesElsewhereAreMadeOf)
{
    const std::string old_project = new_project("Vieja");
    const std::string project = new_project("Nueva");
    // As earlier versions moved a piece: its deck has stayed.
    const std::string carousel = new_publication("CAROUSEL", old_project);
    const Deck deck = new_deck(old_project, carousel);
    backend.context.database.execute("UPDATE content_pieces SET project_id = ? WHERE id = ?", project,
                                     carousel);
    // Both have one script.
    store::save(backend.context, Script{.id = "guion", .project_id = old_project, .title = "Sal"});
    const Json piece = call("library.piece_create", {{"project_id", old_project},
                                                     {"kind", "SHORT_VIDEO_VERTICAL"},
                                                     {"title", "Sal"},
                                                     {"script_id", "guion"}});
    const Json copy = call("library.piece_duplicate", {{"id", piece.at("id")}});
    call("library.piece_update", {{"id", copy.at("id")}, {"patch", {{"project_id", project}}}});
    call("library.project_delete", {{"id", old_project}, {"confirm_name", "Vieja"}});
    const Json told = call("library.trash", {}).at(0).at("used_elsewhere");
    EXPECT_EQ(told.at("scripts"), 1);
    EXPECT_EQ(told.at("decks"), 1);
    call("library.project_undelete", {{"id", old_project}});
    // What lies in the trash beside it comes back whole too.
    call("library.project_delete", {{"id", project}, {"confirm_name", "Nueva"}});
    purge(old_project, "Vieja");
    call("library.project_undelete", {{"id", project}});
    EXPECT_EQ(store::get<Script>(backend.context, "guion").project_id, project);
    expect_whole(deck.id, project);
}

}
