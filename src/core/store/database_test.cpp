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

TEST_F(DatabaseTest, InsideATransactionNothingElseCanBeAsked)
{
    const std::function<void()> mistakes[] = {
        [&] { database.write([](Transaction&) {}); },
        [&] { database.query<int>("SELECT 1"); },
        [&] { database.execute("DELETE FROM things"); },
        [&] { OwnConnection(database).query<int>("SELECT 1"); },
    };
    for (const auto& mistake : mistakes)
        EXPECT_THROW(database.write([&](Transaction&) { mistake(); }), std::logic_error);
    for (const auto& allowed : mistakes)
        database.write([&](Transaction& transaction) { transaction.after_commit(allowed); });
}

TEST_F(DatabaseTest, WritersWaitInOrderAndKeepNobodyFromReading)
{
    // More than there are connections.
    constexpr int WRITERS = 12;
    std::vector<int> order;
    std::atomic<int> waiting = 0;
    std::vector<std::jthread> threads;
    database.write([&](Transaction&) {
        for (int writer = 0; writer < WRITERS; ++writer) {
            threads.emplace_back([&, writer] {
                ++waiting;
                database.write([&](Transaction&) {
                    order.push_back(writer);
                    std::this_thread::sleep_for(std::chrono::milliseconds(20));
                });
            });
            while (waiting <= writer)
                std::this_thread::yield();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    });
    std::chrono::steady_clock::duration longest_read{};
    for (int read = 0; read < 50; ++read) {
        const auto start = std::chrono::steady_clock::now();
        database.query<int>("SELECT count(*) FROM things");
        longest_read = std::max(longest_read, std::chrono::steady_clock::now() - start);
    }
    EXPECT_LT(longest_read, std::chrono::milliseconds(20 * WRITERS / 2));
    threads.clear();
    EXPECT_TRUE(std::ranges::is_sorted(order));
    EXPECT_EQ(order.size(), WRITERS);
}

TEST_F(DatabaseTest, AFailedAnnouncementIsNoFailedWrite)
{
    bool was_told = false;
    database.write([&](Transaction& transaction) {
        transaction.execute("INSERT INTO things (id) VALUES ('a')");
        transaction.after_commit([] { throw std::runtime_error("nobody there"); });
        transaction.after_commit([&] { was_told = true; });
    });
    EXPECT_TRUE(was_told);
}

TEST_F(DatabaseTest, OneConnectionServesAWholeTask)
{
    {
        OwnConnection connection(database);
        connection.execute("ATTACH ? AS copy", (folder.path() / "copy.sqlite").string());
        connection.write([](Transaction& transaction) {
            transaction.execute("CREATE TABLE copy.things (id TEXT)");
            transaction.execute("INSERT INTO copy.things VALUES ('a')");
            transaction.execute("INSERT INTO things (id) SELECT id FROM copy.things");
        });
        connection.execute("DETACH copy");
    }
    EXPECT_EQ(database.query<std::string>("SELECT id FROM things"), std::vector<std::string>{"a"});
}

TEST_F(DatabaseTest, AFullDiskIsCalledSo)
{
    OwnConnection connection(database);
    connection.query<int>("PRAGMA max_page_count = 3");
    try {
        connection.execute("INSERT INTO things (id) VALUES (hex(randomblob(100000)))");
        FAIL();
    } catch (const std::exception& failure) {
        const AppError error = to_app_error(failure);
        EXPECT_EQ(error.code, ErrorCode::DISK_FULL);
        EXPECT_TRUE(error.recovery);
    }
}

}
