#include "core/context_fixture.h"
#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/sessions/click_log.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"
#include "media/component.h"
#include "media/sessions/synthetic_content.h"
#include "media/sessions/synthetic_session.h"

namespace vellamor::media
{

using SyntheticSessions = ContextFixture;

TEST_F(SyntheticSessions, ExistForDevelopmentOnly)
{
    register_component(context, router);
    EXPECT_EQ(failure_of([&] { call("media.dev_fixture_session"); }).code, ErrorCode::UNSUPPORTED);
}

TEST_F(SyntheticSessions, LeaveWhatARecordingLeaves)
{
    const Project project = projects::create(context, {.name = "Vacunación 50% menos"});
    const auto session = generate_session(context, {.title = "Prueba",
                                                    .seconds = 9,
                                                    .camera_width = 320,
                                                    .camera_height = 180,
                                                    .with_screen = true,
                                                    .tutorial = true,
                                                    .project_id = project.id});
    ASSERT_EQ(session.tracks.size(), 4u);
    for (const Track& track : session.tracks) {
        if (track.kind == TrackKind::CLICKS)
            continue;
        ASSERT_EQ(track.segments.size(), 5u) << track.dir;
        for (const Segment& segment : track.segments) {
            const auto file = sessions::file_in_session(session, track, segment.file);
            const double length = static_cast<double>(segment.end_ns - segment.start_ns) / 1e9;
            EXPECT_NEAR(sessions::length_by_packets(file).value(), length, 0.002) << file;
            EXPECT_EQ(sessions::seal(file).sha256, segment.sha256);
        }
    }
    EXPECT_EQ(sessions::read_clicks(context, session).size(), 1u);
    EXPECT_EQ(to_json(sessions::load_manifest(session.root_dir)),
              to_json(store::get<RecordingSession>(context, session.id)));
    EXPECT_FALSE(std::filesystem::exists(std::filesystem::path(session.root_dir) / "voz-sintetica.wav"));
}

TEST(SyntheticContent, SaysWholeSentencesOnly)
{
    EXPECT_TRUE(synthetic_transcript("s", 4).segments.empty());
    const auto transcript = synthetic_transcript("s", 60);
    EXPECT_EQ(transcript.segments.size(), 11u);
    const auto clips = example_clips("s", transcript, 60);
    EXPECT_EQ(clips[1].range.start_ns, 20'300'000'000);
    EXPECT_EQ(clips[1].range.end_ns, 39'800'000'000);
    EXPECT_EQ(clips[0].transcript_segment_ids.size(), 3u);
    EXPECT_FALSE(clips[2].editorial_safety.passed);
}

}
