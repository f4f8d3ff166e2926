#include "core/server/preview_frames.h"

#include <gtest/gtest.h>

#include <thread>

namespace vellamor
{

TEST(PreviewFrames, WatcherGetsTheLatestUntilThePreviewEnds)
{
    PreviewFrames previews;
    EXPECT_EQ(previews.latest("a"), nullptr);
    auto early = previews.subscribe("a");
    EXPECT_EQ(previews.latest("a"), nullptr);
    previews.put("a", "1");
    previews.put("b", "other");
    auto late = previews.subscribe("a");
    previews.put("a", "2");
    EXPECT_EQ(*early.next({}), "2");
    EXPECT_EQ(*late.next({}), "2");
    EXPECT_EQ(*previews.latest("a"), "2");

    std::jthread camera([&] {
        previews.put("a", "3");
        previews.remove("a");
    });
    while (const auto frame = early.next({}))
        EXPECT_EQ(*frame, "3");
    EXPECT_EQ(previews.latest("a"), nullptr);

    auto waiting = previews.subscribe("a");
    std::stop_source stop;
    std::jthread server([&] { stop.request_stop(); });
    EXPECT_EQ(waiting.next(stop.get_token()), nullptr);
}

}
