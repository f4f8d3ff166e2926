#include "core/store/record_watch.h"

#include "core/context_fixture.h"
#include "core/store/store.h"
#include "domain/records/ideas.h"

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
        for (const std::string& id : saved)
            store::save(context, Idea{.id = id});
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

}
