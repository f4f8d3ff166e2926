#include "app/backend.h"
#include "core/closing.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

namespace vellamor::app
{

TEST(Backend, KeepsItsDataWhereTheUserHasHis)
{
    unsetenv("VELLAMOR_DATA_DIR");
    setenv("HOME", "/home/ana", 1);
    setenv("XDG_DATA_HOME", "relativa", 1);
    EXPECT_EQ(data_folder(), "/home/ana/.local/share/app.vellamor.desktop");
    setenv("XDG_DATA_HOME", "/datos", 1);
    EXPECT_EQ(data_folder(), "/datos/app.vellamor.desktop");
    setenv("VELLAMOR_DATA_DIR", "/otra", 1);
    EXPECT_EQ(data_folder(), "/otra");
}

TEST(Backend, LetsWorkFinishBeforeItCloses)
{
    const TemporaryFolder folder;
    Backend backend({.data_dir = folder.path()});
    std::optional<Deadline> given;
    const auto provide = [&](FinishWork work) {
        backend.context.services.provide(std::make_shared<FinishWork>(std::move(work)));
    };
    provide([](Deadline) { throw AppError::internal("a recording without a disk"); });
    provide([&](Deadline until) { given = until; });
    EXPECT_FALSE(backend.context.closing.stop_requested());
    backend.finish_work();
    EXPECT_TRUE(backend.context.closing.stop_requested());
    EXPECT_GT(given, std::chrono::steady_clock::now());
}

}
