#include "core/store/record_watch.h"

#include "core/context_fixture.h"
#include "core/store/store.h"
#include "domain/records/ideas.h"
#include "domain/records/kinds.h"

#include <future>

namespace vellamor::store
{

// What a watch comes to look at in a program that saves some ideas and ends.
static std::vector<std::string> looked_at(const std::filesystem::path& folder,
                                          const std::vector<std::string>& saved, std::size_t expected)
{
    std::mutex mutex;
    std::condition_variable_any came;
    std::vector<std::string> ids;
    {
        AppContext context({.data_dir = folder, .secrets = std::make_shared<MemoryStore>()});
        watch(context,
              {.name = "test", .kinds = {&kind_of<Idea>()}, .look = [&](auto&, auto, const auto& id) {
                   const std::lock_guard lock(mutex);
                   ids.push_back(id);
                   came.notify_all();
                   if (id == "mala")
                       throw AppError::internal("no se entiende");
               }});
        // Told of in one moment, however busy the machine is.
        context.database.write([&](Transaction& transaction) {
            for (const std::string& id : saved)
                store::save(context, transaction, Idea{.id = id});
        });
        std::unique_lock lock(mutex);
        came.wait_for(lock, std::chrono::seconds(20), [&] { return ids.size() >= expected; });
    }
    std::ranges::sort(ids);
    return ids;
}

TEST(RecordWatch, LooksOnceAfterSeveralChanges)
{
    const TemporaryFolder folder;
    EXPECT_EQ(looked_at(folder.path(), {"mala", "una", "una", "otra", "una"}, 3),
              (std::vector<std::string>{"mala", "otra", "una"}));
}

TEST(RecordWatch, LooksLaterAtWhatWasSavedJustBeforeTheEnd)
{
    const TemporaryFolder folder;
    EXPECT_EQ(looked_at(folder.path(), {"una"}, 0), std::vector<std::string>());
    EXPECT_EQ(looked_at(folder.path(), {}, 1), std::vector<std::string>{"una"});
}

TEST(RecordWatch, LooksAtAllChangesTogether)
{
    const TemporaryFolder folder;
    std::promise<std::vector<EntityChanged>> looked_at;
    std::once_flag first;
    AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    store::save(context, Idea{.id = "before"});
    context.database.execute("UPDATE ideas SET updated_at = '2020-01-01T00:00:00Z'");
    watch(context, {.name = "test",
                    .kinds = {&kind_of<Idea>()},
                    .look_at_all =
                        [&](auto&, const auto& changes) {
                            std::call_once(first, [&] { looked_at.set_value(changes); });
                        },
                    .announced = {EntityKind::DECK_LINK},
                    .is_for_changes_only = true});
    // Until the watch listens.
    auto changes = looked_at.get_future();
    while (changes.wait_for(std::chrono::milliseconds(50)) != std::future_status::ready) {
        entity_changed(context.events, EntityKind::DECK_LINK, "p");
        entity_changed(context.events, EntityKind::DECK_LINK, "q");
    }
    EXPECT_EQ(to_json(changes.get()), R"([{"entity":"deck_link","id":"p"},{"entity":"deck_link","id":"q"}])");
}

}
