#include "media/edls/imported_films.h"

#include "core/process/ffmpeg.h"
#include "core/store/history.h"
#include "domain/projects.h"
#include "domain/records/pieces.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/reading.h"
#include "media/edls/edl_fixture.h"
#include "media/sessions/turned_film_fixture.h"

namespace vellamor::media
{

// An upright film that was stored as one that lies on its side.
TEST_F(EdlFixture, FilmsThatWereTakenForWideOnesAreSeenUpright)
{
    const auto make_session = [&](const std::string& id, const std::array<std::int32_t, 4>& matrix) {
        RecordingSession session = {.id = id,
                                    .title = "Charla",
                                    .state = SessionState::READY_TO_EDIT,
                                    .root_dir = folder.path() / id};
        std::filesystem::create_directories(folder.path() / id / "media");
        const auto film = folder.path() / id / "media" / "film.mp4";
        run_ffmpeg({.arguments = {"-f", "lavfi", "-i", "color=s=64x36:r=5:d=2", film}});
        turn(film, matrix);
        Track track = {.id = "t" + id, .session_id = id, .kind = TrackKind::CAMERA};
        track.backend = CaptureBackend::IMPORTED;
        track.dir = "media";
        track.width = 64;
        track.height = 36;
        track.segments = {{.file = "film.mp4", .end_ns = 2'000'000'000, .size_bytes = 1}};
        session.tracks = {track};
        store::save(context, session);
        EditDecisionList edl = {.id = "e" + id,
                                .piece_id = "p" + id,
                                .session_id = id,
                                .aspect = AspectPreset::VERTICAL9X16,
                                .width = 1080,
                                .height = 1920,
                                .duration_ns = 2'000'000'000};
        timeline::track_of(edl, EdlTrackKind::WEBCAM)
            .items.push_back(timeline::new_item(
                {0, 2'000'000'000},
                MediaItem{.session_id = id, .track_id = track.id, .source = {0, 2'000'000'000}}));
        const std::vector<Keyframe> key = {{0, 0.2, Easing::HOLD}};
        timeline::track_of(edl, EdlTrackKind::MASKS)
            .items.push_back(timeline::new_item({0, 2'000'000'000},
                                                MaskItem{MaskEffect::BLUR, key, key, key, key, 1, false}));
        store::save(context, edl);
    };
    context.folders.add_authorized_root(folder.path());
    make_session("turned", {0, 1, -1, 0});
    make_session("plain", {1, 0, 0, 1});
    // One that may come back from the trash.
    make_session("thrown", {0, -1, 1, 0});
    store::save(context, ContentPiece{.id = "pthrown",
                                      .project_id = projects::default_project(context).id,
                                      .title = "Charla"});
    context.database.execute("UPDATE content_pieces SET deleted_at = '2027-01-01' WHERE id = 'pthrown'");
    look_at_all_films(context);

    const auto needs_look = [&](const std::string& id) {
        const auto edl = store::get<EditDecisionList>(context, id);
        const bool is_unseen = timeline::items<MaskItem>(edl).at(0).content.needs_manual_review;
        EXPECT_EQ(timeline::items<MarkerItem>(edl).size(), is_unseen ? 1 : 0);
        return is_unseen;
    };
    EXPECT_EQ(store::get<RecordingSession>(context, "turned").tracks[0].height, 64);
    EXPECT_TRUE(needs_look("eturned"));
    EXPECT_EQ(store::get<RecordingSession>(context, "plain").tracks[0].height, 36);
    EXPECT_FALSE(needs_look("eplain"));
    EXPECT_EQ(store::get<RecordingSession>(context, "thrown").tracks[0].height, 64);
    context.database.execute("UPDATE content_pieces SET deleted_at = NULL");
    EXPECT_TRUE(needs_look("ethrown"));
    // Once is enough.
    look_at_all_films(context);
    EXPECT_EQ(store::get<EditDecisionList>(context, "eturned").revision, 2);
}

}
