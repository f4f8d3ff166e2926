#include "core/store/history.h"
#include "core/store/store.h"
#include "domain/records/pieces.h"

#include "core/context_fixture.h"
#include "core/store/search_index.h"
#include "domain/calendar_date.h"
#include "domain/pieces.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"

namespace vellamor::store
{

namespace
{

class PiecesTest : public ContextFixture
{
protected:
    // The project has been announced too.
    PiecesTest() { announced(); }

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
    store::save(context, first);
    ContentPiece second = first;
    second.created_at = "2030";
    second.audience = Audience::PATIENTS;
    second.tags = {"ñ"};
    store::save(context, second);

    ContentPiece stored = store::get<ContentPiece>(context, "a");
    EXPECT_EQ(stored.created_at, "2020");
    EXPECT_GT(stored.updated_at, "2021");
    stored.created_at = second.created_at;
    stored.updated_at = second.updated_at;
    EXPECT_EQ(to_json(stored), to_json(second));
    EXPECT_EQ(projects::search(context, {.query = "hilo"}).size(), 1);
    EXPECT_EQ(announced(), std::vector(2, changed(EntityKind::PIECE, "a")));

    store::remove<ContentPiece>(context, "a");
    EXPECT_FALSE(store::find<ContentPiece>(context, "a"));
    EXPECT_TRUE(projects::search(context, {.query = "hilo"}).empty());
    EXPECT_EQ(announced(), std::vector{changed(EntityKind::PIECE, "a")});
}

TEST_F(PiecesTest, ListsTakeOnlyTheirColumns)
{
    for (const auto* id : {"a", "c", "b"})
        store::save(context, piece(id));
    context.database.execute("UPDATE content_pieces SET updated_at = 'x', tags = 'damaged'");
    std::string ids;
    for (const ContentPiece& piece : list_recent<ContentPiece>(context, 500))
        ids += piece.id;
    EXPECT_EQ(ids, "cba");
    EXPECT_EQ(list_by<ContentPiece>(context, "project_id", project_id).size(), 3);
    EXPECT_TRUE(list_by<ContentPiece>(context, "status", "REVIEW").empty());
    for (const auto* column : {"kind", "Status", "1 = 1 OR id"})
        EXPECT_THROW(list_by<ContentPiece>(context, column, ""), AppError);
}

TEST_F(PiecesTest, APieceHasVersionsLikeEverythingElse)
{
    save(context, piece("a"));
    context.database.write([&](Transaction& transaction) {
        keep_version<ContentPiece>(transaction, "a", "Antes");
        update<ContentPiece>(context, transaction, "a",
                             [](ContentPiece& changed) { changed.title = "Otro"; });
    });
    EXPECT_EQ(history_version<ContentPiece>(context, "piece", "a", 1).title, "Hilo a");
    EXPECT_EQ(get<ContentPiece>(context, "a").title, "Otro");
}

TEST_F(PiecesTest, APieceWithoutProjectIsRefusedWhole)
{
    ContentPiece lost = piece("a");
    lost.project_id = "x";
    EXPECT_THROW(store::save(context, lost), std::exception);
    EXPECT_TRUE(projects::search(context, {.query = "hilo"}).empty());
    EXPECT_TRUE(announced().empty());
}

TEST(PieceRules, TagsAreKeptAsTypedButOnlyOnce)
{
    std::string accents;
    for (int count = 0; count < 48; ++count)
        accents += "á";
    EXPECT_EQ(pieces::clean_tags({"#salud", " Salud ", "SALUD", "##", " ", "# sal", "Ñ", "ñ", accents,
                                  accents + "á", "clip:" + accents}),
              (std::vector<std::string>{"salud", " sal", "Ñ", "ñ", accents, "clip:" + accents}));
}

TEST(PieceRules, DatesAreRealDaysInOneForm)
{
    for (const auto& [typed, stored] : std::map<std::string, std::string>{
             {"2024-2-29", "2024-02-29"}, {"24-1-1", "0024-01-01"}, {"+2026-12-31", "2026-12-31"}})
        EXPECT_EQ(pieces::normalize_date(typed), stored);
    for (const char* wrong : {"2023-02-29", "2024-13-01", "2024-01-257", "2024-01-01-", "2024/01/01",
                              " 2024-01-01", "10000-01-01", "2024--1", "hoy"})
        EXPECT_FALSE(parse_date(wrong)) << wrong;
}

TEST(PieceRules, OnlyASignatureOrAnExportGivesApproval)
{
    const auto tried = [](ContentPiece& piece, WorkflowStatus status) {
        try {
            pieces::set_status(piece, status);
            return true;
        } catch (const AppError& refusal) {
            EXPECT_EQ(refusal.code, ErrorCode::REVIEW_REQUIRED);
            return false;
        }
    };
    ContentPiece piece = {.status = WorkflowStatus::APPROVED};
    pieces::archive(piece);
    EXPECT_EQ(piece.tags, std::vector<std::string>{"estado-previo:APPROVED"});
    ContentPiece untouched = piece;
    pieces::restore(untouched);
    EXPECT_EQ(untouched.status, WorkflowStatus::APPROVED);
    EXPECT_TRUE(untouched.tags.empty());

    // Changed by hand and archived again, it has lost its approval.
    EXPECT_TRUE(tried(piece, WorkflowStatus::EDITING));
    EXPECT_TRUE(tried(piece, WorkflowStatus::ARCHIVED));
    EXPECT_FALSE(tried(piece, WorkflowStatus::APPROVED));
    pieces::restore(piece);
    EXPECT_EQ(piece.status, WorkflowStatus::PROPOSAL);

    piece.status = WorkflowStatus::EXPORTED;
    pieces::archive(piece);
    pieces::end_approval(piece);
    pieces::restore(piece);
    EXPECT_EQ(piece.status, WorkflowStatus::REVIEW);
}

}
