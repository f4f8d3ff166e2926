#include "media/sessions/recorded_session_fixture.h"
#include "media/sessions/track_pictures.h"

namespace vellamor::media
{

TEST_F(RecordedSession, ShowsThePicturesOfAllMomentsThatWereRecorded)
{
    const auto seen = [&](std::uint32_t every_ms) {
        std::vector<std::int64_t> moments;
        TrackPictures(context).each(session.id, session.tracks[0].id, every_ms, {},
                                    [&](std::int64_t at_ns, const GreyPicture& picture) {
                                        EXPECT_EQ(picture.width, 160);
                                        moments.push_back(at_ns / 1'000'000);
                                    });
        return moments;
    };
    using Moments = std::vector<std::int64_t>;
    EXPECT_EQ(seen(1000), (Moments{0, 1000, 2000, 3000, 4000, 5000, 6000, 7000}));
    EXPECT_EQ(seen(60'000), Moments{0});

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
                  TrackPictures(context).each(session.id, session.tracks[1].id, 1000, {}, {});
              }).message,
              "La pista indicada no contiene imagen.");
}

}
