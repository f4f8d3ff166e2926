#include "core/context.h"

#include "core/error.h"
#include "core/platform.h"
#include "core/settings.h"
#include "core/temporary_folder.h"
#include "core/unfinished_folder.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include <semaphore>

namespace vellamor
{

TEST(AppContext, ADataFolderIsOpenOnlyOnce)
{
    const TemporaryFolder folder;
    const AppContext::Options options = {.data_dir = folder.path() / "a" / "b"};
    {
        const AppContext first(options);
        EXPECT_TRUE(std::filesystem::is_directory(first.paths.projects_dir));
        try {
            const AppContext second(options);
            FAIL();
        } catch (const AppError& error) {
            EXPECT_EQ(error.code, ErrorCode::CONFLICT);
        }
    }
    EXPECT_NO_THROW(AppContext{options});
}

TEST(AppContext, KnowsTheFoldersThatWereAuthorizedBefore)
{
    const TemporaryFolder folder;
    const AppContext::Options options = {.data_dir = folder.path() / "data"};
    const auto disk = folder.path() / "disk";
    {
        AppContext first(options);
        settings::set(first, "core.authorized_roots", std::vector<std::string>{disk, "relative"});
    }
    const AppContext context(options);
    EXPECT_EQ(context.folders.allowed_roots().size(), 2);
    // It comes after the start.
    write_file_atomic(disk / "film", "film");
    EXPECT_EQ(read_file(context.folders.open(disk / "film", O_RDONLY)), "film");
}

TEST(AppContext, OpensWhateverASettingSays)
{
    const TemporaryFolder folder;
    const AppContext::Options options = {.data_dir = folder.path(),
                                         .secrets = std::make_shared<MemoryStore>()};
    {
        AppContext context(options);
        EXPECT_FALSE(context.egress.is_offline());
        for (const char* key : {"core.authorized_roots", "egress.extra_hosts", "core.unfinished_folders"})
            settings::set(context.database, key, 5);
    }
    AppContext context(options);
    // It may have been there to hold something back.
    EXPECT_TRUE(context.egress.is_offline());
    context.with_stored_data([] { throw AppError::io("una carpeta"); });
    const auto problems = platform::capabilities(context);
    EXPECT_EQ(std::ranges::count(problems, "core.start", &Capability::id), 4);
    // What is made from now on works again.
    EXPECT_NO_THROW(UnfinishedFolder(context, folder.path() / "nueva"));
    context.egress.set_offline(false);
    context.egress.load_settings();
    EXPECT_FALSE(context.egress.is_offline());
}

TEST(AppContext, WhatRunsInTheBackgroundEndsBeforeWhatItUses)
{
    const TemporaryFolder folder;
    bool could_work = false;
    {
        AppContext context({.data_dir = folder.path()});
        context.run_in_background([](AppContext&, const std::stop_token&) { throw AppError::cancelled(); });
        context.run_in_background([&](AppContext& context, const std::stop_token& stop) {
            EventBus::Subscription events = context.events.subscribe();
            while (!stop.stop_requested())
                events.next(stop);
            context.jobs.publish_job("none");
            could_work = context.database.query_first<int>("SELECT 1").has_value();
        });
    }
    EXPECT_TRUE(could_work);
}

TEST(AppContext, WhatRepeatsItselfKeepsItsTimesAndOutlivesAFailure)
{
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path()});
    std::counting_semaphore<> done(0);
    const auto is_done_within = [&](std::chrono::milliseconds time) { return done.try_acquire_for(time); };
    constexpr std::chrono::seconds LONG(10);
    constexpr std::chrono::milliseconds SHORT(20);
    const auto do_it = context.repeat(std::chrono::seconds(30), std::chrono::hours(1), [&](AppContext&) {
        done.release();
        throw AppError::internal("esta vez no");
    });

    context.clock.advance(std::chrono::seconds(25));
    EXPECT_FALSE(is_done_within(SHORT));
    context.clock.advance(std::chrono::seconds(5));
    EXPECT_TRUE(is_done_within(LONG));
    context.clock.advance(std::chrono::minutes(59));
    EXPECT_FALSE(is_done_within(SHORT));
    context.clock.advance(std::chrono::minutes(1));
    EXPECT_TRUE(is_done_within(LONG));
    do_it();
    EXPECT_TRUE(is_done_within(LONG));
}

}
