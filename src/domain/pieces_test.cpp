#include "domain/pieces.h"

#include "core/context_fixture.h"
#include "core/store/search_index.h"
#include "domain/projects.h"

namespace vellamor::store
{

namespace
{

class PiecesTest : public ContextFixture
{
protected:
    ContentPiece piece(const std::string& id) const
    {
        return {.id = id, .project_id = project_id, .kind = PieceKind::THREAD, .title = "Hilo " + id};
    }

    const std::string project_id = projects::create(context, {.name = "p"}).id;
};

}

TEST_F(PiecesTest, ASaveKeepsTheFirstTimeAndSetsTheLast)
{
    ContentPiece first = piece("a");
    first.created_at = "2020";
    first.updated_at = "2020";
    save_piece(context, first);
    ContentPiece second = first;
    second.created_at = "2030";
    second.audience = Audience::PATIENTS;
    second.tags = {"ñ"};
    save_piece(context, second);

    ContentPiece stored = get_piece(context, "a");
    EXPECT_EQ(stored.created_at, "2020");
    EXPECT_GT(stored.updated_at, "2021");
    stored.created_at = second.created_at;
    stored.updated_at = second.updated_at;
    EXPECT_EQ(to_json(stored), to_json(second));
    EXPECT_EQ(projects::search(context, {.query = "hilo"}).size(), 1);
    EXPECT_EQ(announced(), std::vector(2, changed(EntityKind::PIECE, "a")));

    delete_piece(context, "a");
    EXPECT_FALSE(find_piece(context, "a"));
    EXPECT_TRUE(projects::search(context, {.query = "hilo"}).empty());
    EXPECT_EQ(announced(), std::vector{changed(EntityKind::PIECE, "a")});
}

TEST_F(PiecesTest, ListsTakeOnlyTheirColumns)
{
    for (const auto* id : {"a", "c", "b"})
        save_piece(context, piece(id));
    context.database.execute("UPDATE content_pieces SET updated_at = 'x', tags = 'damaged'");
    std::string ids;
    for (const ContentPiece& piece : list_pieces(context))
        ids += piece.id;
    EXPECT_EQ(ids, "cba");
    EXPECT_EQ(list_pieces(context, {{"project_id", project_id}}).size(), 3);
    EXPECT_TRUE(list_pieces(context, {{"status", "REVIEW"}}).empty());
    for (const auto* column : {"kind", "Status", "1 = 1 OR id"})
        EXPECT_THROW(list_pieces(context, {{column, ""}}), AppError);
}

TEST_F(PiecesTest, APieceWithoutProjectIsRefusedWhole)
{
    ContentPiece lost = piece("a");
    lost.project_id = "x";
    EXPECT_THROW(save_piece(context, lost), std::exception);
    EXPECT_TRUE(projects::search(context, {.query = "hilo"}).empty());
    EXPECT_TRUE(announced().empty());
}

}
