#include "capture/meters.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace vellamor::capture
{

TEST(CaptureProgress, PicturesLostAtOnceCountHoweverLongTheTakeIs)
{
    CaptureProgress progress;
    std::int64_t frames = 0;
    for (int second = 1; second <= 3600; ++second) {
        // A camera that is a little slow has lost none of them.
        frames += second % 100 == 0 ? 29 : 30;
        if (second == 1800)
            frames -= 27;
        progress.read(
            fmt::format("frame={}\nout_time_us={:.0f}\nprogress=continue\n", frames, second * 1.0e6));
    }
    EXPECT_NEAR(progress.missing_frames(30), 27, 1);
}

}
