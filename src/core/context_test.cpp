#include "core/context.h"

#include "core/error.h"
#include "core/settings.h"
#include "core/temporary_folder.h"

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
    const std::vector<std::string> roots = {folder.path(), "/no/such", "relative"};
    {
        AppContext first(options);
        settings::set(first, "core.authorized_roots", roots);
    }
    EXPECT_EQ(AppContext(options).folders.allowed_roots().size(), 2);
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
