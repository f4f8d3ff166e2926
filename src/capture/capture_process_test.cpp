#include "capture/capture_arguments.h"
#include "capture/capture_process.h"
#include "capture/clock_drift.h"
#include "capture/meters.h"
#include "core/files.h"
#include "core/temporary_folder.h"

#include <gtest/gtest.h>

namespace vellamor::capture
{

TEST(CaptureProcess, KnowsWhyItEnded)
{
    const auto kind = [](std::vector<std::string> lines) {
        const auto found = classify_failure(lines);
        return found ? std::string(to_text(found->kind)) : "";
    };
    EXPECT_EQ(kind({"av_interleaved_write_frame(): No space left on device"}), "DISK_FULL");
    // A camera says the same of a full USB bus.
    EXPECT_EQ(kind({"[video4linux2,v4l2 @ 0x1] ioctl(VIDIOC_STREAMON): No space left on device",
                    "/dev/video0: No space left on device"}),
              "DEVICE_BUSY");
    EXPECT_EQ(kind({"No such file or directory", "Permission denied"}), "PERMISSION_REVOKED");
    EXPECT_EQ(kind({"frame= 100"}), "");
}

TEST(CaptureProcess, FindsOutWhenAnInputBegan)
{
    InputStartReader reader;
    EXPECT_FALSE(reader.read("  Duration: N/A, start: 3.000000, bitrate: N/A"));
    EXPECT_FALSE(reader.read("Input #1, x11grab, from ':0':"));
    const auto start = reader.read("  Duration: N/A, start: 1769869805.123000, bitrate: N/A");
    ASSERT_TRUE(start);
    EXPECT_DOUBLE_EQ(*start, 1769869805.123);
    EXPECT_EQ(reader.read("  Duration: N/A, bitrate: 768 kb/s"), 0);
    EXPECT_FALSE(reader.read("Output #0, segment, to 'x':"));
    EXPECT_FALSE(reader.read("  Duration: N/A, start: 3.000000, bitrate: N/A"));
}

TEST(CaptureProcess, PlacesAnInputOnWhateverClockItTellsOf)
{
    using namespace std::chrono_literals;
    const Clocks start = {Deadline(5000s), std::chrono::system_clock::time_point(1'769'869'800s)};
    const Clocks now = {Deadline(5002s), std::chrono::system_clock::time_point(1'769'869'802s)};
    for (const auto& [told, milliseconds] : {std::pair(5000.25, 250),
                                             {1'769'869'800.75, 750},
                                             // Its own clock, before the process, and after now.
                                             {0.0, 2000},
                                             {1'769'860'000.0, 2000},
                                             {1'769'869'900.0, 2000}})
        EXPECT_NEAR(std::chrono::duration<double>(input_start(told, start, now) - start.since_boot).count(),
                    milliseconds / 1000.0, 1e-5)
            << told;
}

TEST(CaptureProcess, CutsPicturesOutOfPieces)
{
    PictureStream stream;
    stream.add("\x01\xff\xd8uno\xff");
    EXPECT_FALSE(stream.next());
    stream.add("\xd9\xff\xd8"
               "dos\xff\xd9\xff");
    EXPECT_EQ(stream.next(), "\xff\xd8uno\xff\xd9");
    EXPECT_EQ(stream.next(), "\xff\xd8"
                             "dos\xff\xd9");
    EXPECT_FALSE(stream.next());
}

TEST(CaptureArguments, KnowTheOldNameOfAnOption)
{
    for (const auto& [version, is_old] : {std::pair("ffmpeg version 4.4.2-0ubuntu", true),
                                          {"ffmpeg version n5.0.1", true},
                                          {"ffmpeg version 5", true},
                                          {"ffmpeg version 5.1.9-0+deb12u1", false},
                                          {"ffmpeg version 7.1-full", false},
                                          {"ffmpeg version N-109", false},
                                          {"otra cosa", false}})
        EXPECT_EQ(has_old_vsync(version), is_old) << version;
}

TEST(Meters, ReadOnlyWholeLinesOfAGrowingFile)
{
    const TemporaryFolder folder;
    const auto path = folder.path() / "x";
    GrowingFile file(path);
    EXPECT_EQ(file.read_new_lines(), "");
    write_file_atomic(path, "uno\ndo");
    EXPECT_EQ(file.read_new_lines(), "uno\n");
    EXPECT_EQ(file.read_new_lines(), "");
    write_file_atomic(path, "uno\ndos\n");
    EXPECT_EQ(file.read_new_lines(), "dos\n");
    write_file_atomic(path, "a\n");
    EXPECT_EQ(file.read_new_lines(), "a\n");
}

TEST(Meters, HoldTheClippingLight)
{
    SoundLevel level;
    const Deadline now = std::chrono::steady_clock::now();
    level.read("lavfi.astats.Overall.Peak_level=-0.05\nlavfi.astats.Overall.Peak_level=-3.5\n", now);
    level.read("lavfi.astats.Overall.RMS_level=-inf\n", now);
    EXPECT_EQ(level.peak_db, -0.05);
    EXPECT_EQ(level.rms_db, -120);
    EXPECT_GT(level.clipping_until, now);
}

TEST(ClockDrift, FitsALineWithoutTheStrayPoint)
{
    std::vector<ClockPoint> points;
    for (int index = 0; index < 20; ++index)
        points.push_back({2.0 * index, 0.01 + 50e-6 * 2 * index});
    points[10].ahead += 0.5;
    const auto fit = fit_drift(points);
    ASSERT_TRUE(fit);
    EXPECT_NEAR(fit->drift_ppm, 50, 0.01);
    EXPECT_NEAR(fit->initial_offset_ms, 10, 0.01);
    EXPECT_FALSE(fit_drift(std::span(points).first(4)));
}

}
