#include "privacy/storage.h"

#include "core/context_fixture.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/projects.h"
#include "domain/records/sessions.h"
#include "privacy/component.h"

namespace vellamor::privacy
{

namespace
{

class StorageTest : public ContextFixture
{
protected:
    StorageTest() { register_component(context, router); }
};

constexpr JobKind<> WORK = {"test.work", JobClass::LIGHT};

}

TEST_F(StorageTest, TellsWhatEachAreaTakesAndEmptiesOnlyTheCache)
{
    write_file_atomic(context.paths.cache_dir / "sesiones" / "1" / "a", "12345");
    write_file_atomic(context.paths.projects_dir / "p" / "b", "123");
    write_file_atomic(context.paths.root / "copias" / "copia" / "c", "1234");
    auto report = call<StorageReport>("privacy.storage_report");
    ASSERT_EQ(report.entries.size(), 8);
    EXPECT_EQ(report.entries[0].size_bytes, 3);
    EXPECT_EQ(report.entries[2].size_bytes, 5);
    EXPECT_GT(report.entries[5].size_bytes, 0);
    EXPECT_EQ(report.entries[6].size_bytes, 4);
    EXPECT_GT(report.free_bytes, 0);

    EXPECT_EQ(call<CacheClearResult>("privacy.cache_clear").freed_bytes, 5);
    report = call<StorageReport>("privacy.storage_report");
    EXPECT_EQ(report.entries[0].size_bytes, 3);
    EXPECT_EQ(report.entries[2].files, 0);
    EXPECT_TRUE(std::filesystem::exists(context.paths.cache_dir));

    // What lies on another disk is named too, whether that is there or not.
    const Project project = projects::default_project(context);
    const TemporaryFolder disk;
    const auto size_in = [&](const std::filesystem::path& folder) {
        context.database.execute("UPDATE projects SET root_dir = ? WHERE id = ?", folder.string(),
                                 project.id);
        return call<StorageReport>("privacy.storage_report").entries.at(8).size_bytes;
    };
    EXPECT_EQ(size_in(disk.path() / "sin"), -1);
    write_file_atomic(disk.path() / "originales" / "a", "12");
    EXPECT_EQ(size_in(disk.path()), 2);
}

TEST_F(StorageTest, CacheStaysWhileAJobMayUseIt)
{
    write_file_atomic(context.paths.cache_dir / "a", "1");
    std::stop_source end;
    context.jobs.add(WORK, [&](AppContext&, const JobHandle&) {
        while (!end.stop_requested())
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
    });
    const Job job = context.jobs.enqueue(WORK, {.title = "Trabajo"});
    EXPECT_EQ(failure_of([&] { clear_cache(context); }).code, ErrorCode::CONFLICT);
    end.request_stop();
    wait_for_job(job.id, JobState::SUCCEEDED);
    EXPECT_EQ(clear_cache(context).files_removed, 1);
}

// They can't be made again, whatever else is said of the cache.
TEST_F(StorageTest, CopiesOfRecordingsWhoseFilesAreGoneStay)
{
    const auto copies = context.paths.cache_dir / "sesiones";
    for (const char* id : {"gone", "there"}) {
        const auto root = folder.path() / id;
        store::save(context, RecordingSession{.id = id,
                                              .title = id,
                                              .root_dir = root,
                                              .tracks = {{.segments = {{.file = "film", .size_bytes = 4}}}}});
        write_file_atomic(copies / id / "proxies" / "a", "12345");
    }
    write_file_atomic(folder.path() / "there" / "film", "film");
    const auto cleared = clear_cache(context);
    EXPECT_EQ(cleared.kept, std::vector<std::string>{"gone"});
    EXPECT_EQ(cleared.freed_bytes, 5);
    EXPECT_TRUE(std::filesystem::exists(copies / "gone" / "proxies" / "a"));
    EXPECT_FALSE(std::filesystem::exists(copies / "there"));
}

TEST_F(StorageTest, CacheThatIsALinkIsLeftAlone)
{
    write_file_atomic(context.paths.projects_dir / "a", "1");
    std::filesystem::remove(context.paths.cache_dir);
    std::filesystem::create_directory_symlink(context.paths.projects_dir, context.paths.cache_dir);
    EXPECT_EQ(failure_of([&] { clear_cache(context); }).code, ErrorCode::INTERNAL);
    EXPECT_TRUE(std::filesystem::exists(context.paths.projects_dir / "a"));
}

}
