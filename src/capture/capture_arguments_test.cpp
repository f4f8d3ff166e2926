#include "capture/capture_arguments.h"

#include "core/files.h"
#include "core/process/ffmpeg.h"
#include "core/process/tools.h"
#include "core/temporary_folder.h"
#include "domain/sessions/segment_files.h"

#include <gtest/gtest.h>

namespace vellamor::capture
{

// As PulseAudio does, it takes the time of the first sounds from a delay that it learns only then. Later,
// half a second of sound is really missing.
TEST(RecordingArguments, SoundWhoseClockIsStillUnsettledHasNoHoles)
{
    const TemporaryFolder folder;
    for (const char* name : {"microfono", ".tmp"})
        std::filesystem::create_directories(folder.path() / name);
    const TrackPlan track = {
        .kind = TrackKind::MICROPHONE,
        .input = {"-f", "lavfi", "-i",
                  "sine=r=48000:d=6,asetpts='N+min(N*0.8,0.5*SR)+if(gt(N,4*SR),0.5*SR,0)'"},
        .learns_delay = true};
    const ToolOutput run = run_tool({.program = ffmpeg_path(),
                                     .arguments = recording_arguments(track, {.segment_ms = 2000}),
                                     .folder = folder.path()});
    ASSERT_TRUE(run.succeeded()) << run.errors;
    const std::string text = read_file(folder.path() / list_file(track.kind, 1));
    std::string_view lines = text;
    const auto segments = sessions::take_listed_segments(lines);
    ASSERT_FALSE(segments.empty());
    EXPECT_NEAR(segments.back().end_s, 6.5, 0.05);
}

}
