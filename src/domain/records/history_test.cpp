#include "core/store/history.h"

#include "core/context_fixture.h"
#include "core/store/store.h"
#include "domain/records/scripts.h"

#include <thread>

namespace vellamor::store
{

using HistoryTest = ContextFixture;

TEST_F(HistoryTest, VersionsCountFromOneForEachRecord)
{
    const auto keep = [&](std::string_view summary, const std::string& id, const std::string& title) {
        context.database.write([&](Transaction& transaction) {
            save(context, transaction, Script{.id = id, .title = title});
            keep_version<Script>(transaction, id, summary);
        });
    };
    keep("Creación", "a", "Uno");
    keep("", "a", "Dos");
    keep("", "b", "Otro");
    EXPECT_THROW(
        context.database.write([](Transaction& transaction) { keep_version<Script>(transaction, "c", ""); }),
        AppError);

    const auto versions = history(context, "script", "a");
    ASSERT_EQ(versions.size(), 2);
    EXPECT_EQ(versions[0].version, 2);
    EXPECT_EQ(versions[1].summary, "Creación");
    EXPECT_TRUE(history(context, "Script", "a").empty());
    EXPECT_EQ(history(context, "script", "b").front().version, 1);
    EXPECT_EQ(history_version<Script>(context, "script", "a", 1).title, "Uno");
    for (const std::uint32_t missing : {0u, 3u})
        EXPECT_THROW(history_version<Script>(context, "script", "a", missing), AppError);
    context.database.execute("UPDATE entity_history SET snapshot = '{}'");
    EXPECT_THROW(history_version<Script>(context, "script", "a", 1), JsonError);
}

TEST_F(HistoryTest, NoNumberIsGivenTwice)
{
    save(context, Script{.id = "a"});
    {
        std::vector<std::jthread> threads;
        for (int index = 0; index < 20; ++index)
            threads.emplace_back([&] {
                context.database.write(
                    [](Transaction& transaction) { keep_version<Script>(transaction, "a", ""); });
            });
    }
    std::uint32_t expected = 20;
    for (const HistoryEntry& entry : history(context, "script", "a"))
        EXPECT_EQ(entry.version, expected--);
    EXPECT_EQ(expected, 0);
}

}
