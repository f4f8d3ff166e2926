#include "core/store/database.h"

#include "core/error.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

#include <thread>

namespace vellamor
{

namespace
{

CHOICE(Colour, RED, BLUE)

struct Thing {
    std::string id;
    Colour colour{};
    bool shown = false;
    std::vector<std::string> tags;
    std::optional<double> weight;
    std::int64_t size = 7;
};
RECORD(Thing, id, colour, shown, tags, weight, DEFAULTED(size))

class DatabaseTest : public testing::Test
{
protected:
    DatabaseTest()
    {
        database.execute(
            "CREATE TABLE things (id TEXT PRIMARY KEY, colour TEXT, shown INTEGER, tags TEXT, weight "
            "REAL, size INTEGER)");
    }

    TemporaryFolder folder;
    // Would be another file if the path were read as an address.
    Database database{folder.path() / "a%20b?mode=memory#c.sqlite"};
};

}

TEST_F(DatabaseTest, RecordsAreWrittenAndReadByTheirMembers)
{
    EXPECT_TRUE(std::filesystem::exists(folder.path() / "a%20b?mode=memory#c.sqlite"));
    const Thing thing{
        .id = "a'b", .colour = Colour::BLUE, .shown = true, .tags = {"ñ", "\""}, .weight = 2.0, .size = 1};
    database.insert("things", thing);
    database.insert_or_update(
        "things",
        Thing{.id = "a'b", .colour = Colour::RED, .shown = true, .tags = {"x"}, .weight = {}, .size = 1});
    database.execute("UPDATE things SET size = NULL WHERE shown = ? AND tags = ?", true,
                     std::vector<std::string>{"x"});

    const auto things = database.query<Thing>("SELECT * FROM things WHERE colour = ?", Colour::RED);
    ASSERT_EQ(things.size(), 1);
    EXPECT_EQ(to_json(things[0]),
              R"({"id":"a'b","colour":"RED","shown":true,"tags":["x"],"weight":null,"size":7})");
    EXPECT_EQ(database.query_first<std::int64_t>("SELECT count(*) FROM things"), 1);
    EXPECT_EQ(database.query_first<Thing>("SELECT * FROM things WHERE id = ?", "b"), std::nullopt);
}

TEST_F(DatabaseTest, TransactionsTakeTurnsAndAreUndoneByAFailure)
{
    database.execute("INSERT INTO things (id, size) VALUES ('n', 0)");
    {
        std::vector<std::jthread> threads;
        for (int index = 0; index < 20; ++index)
            threads.emplace_back([&] {
                database.write([](Transaction& transaction) {
                    const auto size = transaction.query_first<std::int64_t>("SELECT size FROM things");
                    transaction.execute("UPDATE things SET size = ?", *size + 1);
                });
            });
    }
    int announced = 0;
    EXPECT_THROW(database.write([&](Transaction& transaction) {
        transaction.after_commit([&] { ++announced; });
        transaction.execute("DELETE FROM things");
        throw AppError::cancelled();
    }),
                 AppError);
    EXPECT_EQ(announced, 0);
    const auto size = database.write([&](Transaction& transaction) {
        transaction.after_commit(
            [&] { announced += database.query_first<int>("SELECT count(*) FROM things").value(); });
        return transaction.query_first<std::int64_t>("SELECT size FROM things");
    });
    EXPECT_EQ(size, 20);
    EXPECT_EQ(announced, 1);
}

TEST_F(DatabaseTest, ATransactionWithinAnotherFailsAtOnce)
{
    const auto nest = [&](Transaction&) { database.write([](Transaction&) {}); };
    EXPECT_THROW(database.write(nest), std::logic_error);
    database.write([&](Transaction& transaction) {
        transaction.after_commit([&] { database.write([](Transaction&) {}); });
    });
}

}
