#include "core/process/ffmpeg.h"
#include "domain/sessions/segment_files.h"
#include "media/sessions/recorded_session_fixture.h"
#include "media/sessions/track_pictures.h"

namespace vellamor::media
{

TEST_F(RecordedSession, ShowsThePicturesOfAllMomentsThatWereRecorded)
{
    const auto seen = [&](std::uint32_t every_ms, const std::optional<TimeRange>& stretch = {}) {
        std::vector<std::int64_t> moments;
        TrackPictures(context).each(session.id, session.tracks[0].id, stretch, every_ms, {},
                                    [&](std::int64_t at_ns, const GreyPicture& picture) {
                                        EXPECT_EQ(picture.width, 160);
                                        moments.push_back(at_ns / 1'000'000);
                                    });
        return moments;
    };
    using Moments = std::vector<std::int64_t>;
    EXPECT_EQ(seen(1000), (Moments{0, 1000, 2000, 3000, 4000, 5000, 6000, 7000}));
    EXPECT_EQ(seen(60'000), Moments{0});
    EXPECT_EQ(seen(1000, TimeRange{3'000'000'000, 6'000'000'000}), (Moments{3000, 4000, 5000}));

    // The camera began late, and there was a pause.
    RecordingSession changed = session;
    auto& segments = changed.tracks[0].segments;
    segments.erase(segments.begin() + 2);
    for (Segment& segment : segments) {
        segment.start_ns += 300'000'000;
        segment.end_ns += 300'000'000;
    }
    store::save(context, changed);
    EXPECT_EQ(seen(1000), (Moments{300, 1000, 2000, 3000, 4000, 7000, 8000}));

    std::filesystem::remove(file(0, 1));
    EXPECT_EQ(failure_of([&] { seen(1000); }).code, ErrorCode::EXTERNAL_TOOL);
    EXPECT_EQ(failure_of([&] {
                  TrackPictures(context).each(session.id, session.tracks[1].id, {}, 1000, {}, {});
              }).message,
              "La pista indicada no contiene imagen.");
}

TEST_F(RecordedSession, ShowsThePicturesOfAFilmThatWasCutOff)
{
    const auto film = folder.path() / "media/charla.mp4";
    std::filesystem::create_directories(film.parent_path());
    run_ffmpeg({.arguments = {"-f", "lavfi", "-i", "testsrc=s=64x48:r=10:d=8", "-pix_fmt", "yuv420p",
                              "-movflags", "+faststart", film}});
    std::filesystem::resize_file(film, std::filesystem::file_size(film) / 2);
    RecordingSession talk = session;
    talk.root_dir = folder.path();
    const double length = sessions::length_by_packets(film).value();
    talk.tracks = {{.id = "charla",
                    .kind = TrackKind::CAMERA,
                    .backend = CaptureBackend::IMPORTED,
                    .dir = "media",
                    .segments = {{.file = "charla.mp4", .end_ns = std::llround(length * 1e9)}}}};
    store::save(context, talk);
    int pictures = 0;
    const auto look = [&] {
        TrackPictures(context).each(talk.id, "charla", {}, 1000, {},
                                    [&](std::int64_t, const GreyPicture&) { ++pictures; });
    };
    look();
    EXPECT_EQ(pictures, std::ceil(length));
    // The recording should have eight seconds and its film has fewer: that is a damaged file, and not its
    // end.
    talk.tracks[0].segments[0].end_ns = 8'000'000'000;
    store::save(context, talk);
    EXPECT_EQ(failure_of(look).code, ErrorCode::INTEGRITY);
}

}
