/*
 * Checks when something found in a picture counts as shown and when as open, while the tracks,
 * masks, places and cuts of a piece change. The fixture stores one recording with a screen and a
 * camera, one piece with a list of ten seconds, and one finding on the screen from second 2 to 6.
 * shown_in saves other tracks as the next revision of the list, asks shown_data and writes the
 * answer as text, which the tests compare. A finding of an exported film belongs to the revision
 * saved last, so the list of the film has to be saved before find_in_export, and the list to be
 * judged after it.
 */
#include "domain/shown_data.h"

#include "core/context_fixture.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/records/pieces.h"
#include "domain/timeline/edits.h"

namespace vellamor
{

namespace
{

constexpr std::int64_t SECOND = 1'000'000'000;
// It reaches from 0.4 to 0.5 across and from 0.4 to 0.44 down, in shares of the picture. The masks
// below are measured against these edges.
constexpr NormRect DNI = {0.4, 0.4, 0.1, 0.04};

Track track(std::string id, TrackKind kind)
{
    return {.id = std::move(id), .kind = kind, .width = 1920, .height = 1080, .segments = {{}}};
}

// The item takes the same time from the recording as it fills in the list, so second 3 of the
// piece shows second 3 of the track, and the finding stays at 2 to 6 until something is cut.
EdlTrack picture(EdlTrackKind kind, const std::string& track, std::optional<NormRect> place = {},
                 TimeRange time = {0, 10 * SECOND})
{
    EdlTrack made = timeline::new_track(kind, "");
    made.items = {timeline::new_item(time, MediaItem{.track_id = track, .source = time, .placement = place})};
    return made;
}

// One keyframe at 0 for each value keeps the mask still. Without a track it lies over whatever is
// there; with one it belongs to that track's picture.
EdlTrack mask(const NormRect& rect, TimeRange time, std::optional<std::string> track = {})
{
    const auto key = [](double value) { return std::vector<Keyframe>{{0, value}}; };
    EdlTrack made = timeline::new_track(EdlTrackKind::MASKS, "");
    made.items = {timeline::new_item(time, MaskItem{.x = key(rect.x),
                                                    .y = key(rect.y),
                                                    .w = key(rect.w),
                                                    .h = key(rect.h),
                                                    .track_id = std::move(track)})};
    return made;
}

// Whole seconds, with a blank behind each range: 2 to 6 seconds become "2-6 ", and no ranges an
// empty text. The division drops fractions, so the tests keep to full seconds.
std::string seconds(const std::vector<TimeRange>& times)
{
    std::string text;
    for (const auto& [start, end] : times)
        text += fmt::format("{}-{} ", start / SECOND, end / SECOND);
    return text;
}

}

class ShownDataTest : public ContextFixture
{
protected:
    ShownDataTest()
    {
        store::save(context, RecordingSession{.id = "s",
                                              .tracks = {track("screen", TrackKind::SCREEN),
                                                         track("camera", TrackKind::CAMERA)}});
        store::save(
            context,
            ContentPiece{.id = "p", .project_id = projects::default_project(context).id, .edl_id = "e"});
        // The list already has its id and length here, since the initialisers of the members run
        // before this body.
        save_list({picture(EdlTrackKind::SCREEN, "screen")});
        store::save(context,
                    PrivacyFinding{.id = "seen",
                                   .subject_type = "session_frames",
                                   .subject_id = "s",
                                   .location = FrameLocation{{2 * SECOND, 6 * SECOND}, DNI, "screen"}});
    }

    void save_list(std::vector<EdlTrack> tracks)
    {
        edl.tracks = std::move(tracks);
        // A film is tied to a number of revision, so each saved list needs its own. The list and
        // its kept version go into one transaction, so that neither is there without the other.
        ++edl.revision;
        context.database.write([&](Transaction& transaction) {
            store::save(context, transaction, edl);
            store::keep_version<EditDecisionList>(transaction, "e", "");
        });
    }

    // When it is shown, and when nothing covers it.
    std::string shown_in(std::vector<EdlTrack> tracks, const std::string& finding = "seen")
    {
        // This list stays the current one after the call, and a find_in_export that follows refers
        // to it.
        save_list(std::move(tracks));
        for (const ShownDatum& datum : shown_data(context, "p").data)
            if (datum.finding_id == finding)
                return fmt::format("{}| {}{}", seconds(datum.times), seconds(datum.open),
                                   datum.is_known ? "" : "?");
        // There was no datum for the finding at all. One that is shown at no time gives "| "
        // instead, and one of which nobody can tell "| ?".
        return "";
    }

    // What a film showed of the list as it is now.
    void find_in_export(const TimeRange& time)
    {
        store::save(context, PrivacyFinding{.id = "f",
                                            .subject_type = "export",
                                            .subject_id = "p",
                                            .location = FrameLocation{time, DNI, "export"}});
        // The finding leads to its scan, and the scan to the list and revision of the film. The
        // ids are fixed, so a second call replaces these rows and points the same scan at the list
        // saved since.
        context.database.execute(
            "INSERT OR REPLACE INTO privacy_finding_meta (finding_id, fingerprint, subject_type, subject_id, "
            "scan_id, frame_width, frame_height) VALUES ('f', '', 'export', 'p', 'scan', 1920, 1080)");
        context.database.execute(
            "INSERT OR REPLACE INTO privacy_export_scans (id, piece_id, edl_id, edl_revision, file, state, "
            "started_at) VALUES ('scan', 'p', 'e', ?, '', 'DONE', '')",
            edl.revision);
    }

    // The list as it was last saved. save_list changes its tracks and revision in place, and
    // find_in_export reads the revision from here.
    EditDecisionList edl = {.id = "e",
                            .piece_id = "p",
                            .session_id = "s",
                            .width = 1920,
                            .height = 1080,
                            .duration_ns = 10 * SECOND};
};

// The mask changes only what is open, so the times before the bar stay 2-6 throughout. With the
// screen at half its size, the finding moves to 0.2 in both directions, while the mask still
// begins at 0.38.
TEST_F(ShownDataTest, IsCoveredByWhateverLiesOverIt)
{
    const EdlTrack screen = picture(EdlTrackKind::SCREEN, "screen");
    // It leaves 0.02 around the finding on each side: 0.38 to 0.52 across and 0.38 to 0.46 down.
    const NormRect over = {0.38, 0.38, 0.14, 0.08};
    constexpr TimeRange WHOLE = {0, 10 * SECOND};
    EXPECT_EQ(shown_in({screen}), "2-6 | 2-6 ");
    // Whoever made the mask, and however many it takes.
    EXPECT_EQ(shown_in({screen, mask(over, WHOLE)}), "2-6 | ");
    // The two masks meet at 0.45. Neither reaches over the whole finding, but both together do.
    EXPECT_EQ(
        shown_in({screen, mask({0.38, 0.38, 0.07, 0.08}, WHOLE), mask({0.45, 0.38, 0.07, 0.08}, WHOLE)}),
        "2-6 | ");
    // The part from 0.45 to 0.5 is left bare, and what is covered in part is open.
    EXPECT_EQ(shown_in({screen, mask({0.38, 0.38, 0.07, 0.08}, WHOLE)}), "2-6 | 2-6 ");
    EXPECT_EQ(shown_in({screen, mask(over, {0, 4 * SECOND})}), "2-6 | 4-6 ");
    // The screen was moved away from under it.
    EXPECT_EQ(
        shown_in({picture(EdlTrackKind::SCREEN, "screen", NormRect{0, 0, 0.5, 0.5}), mask(over, WHOLE)}),
        "2-6 | 2-6 ");
    EXPECT_EQ(shown_in({screen, mask(over, WHOLE, "screen")}), "2-6 | ");
    EXPECT_EQ(shown_in({screen, mask(over, WHOLE, "camera")}), "2-6 | 2-6 ");
    EdlTrack hidden = mask(over, WHOLE);
    hidden.hidden = true;
    EXPECT_EQ(shown_in({screen, hidden}), "2-6 | 2-6 ");
}

TEST_F(ShownDataTest, IsNotShownBelowAnotherPictureInAnyFormat)
{
    const EdlTrack screen = picture(EdlTrackKind::SCREEN, "screen");
    // Behind another picture the finding isn't shown at all, so seconds 2 to 4 are missing before
    // the bar too. A mask would have left them there.
    EXPECT_EQ(shown_in({screen, picture(EdlTrackKind::WEBCAM, "camera", {}, {0, 4 * SECOND})}), "4-6 | 4-6 ");
    // The presenter in her corner stands below the screen in an upright film.
    store::update<PrivacyFinding>(context, "seen", [](PrivacyFinding& finding) {
        std::get<FrameLocation>(finding.location).rect = {0.85, 0.75, 0.05, 0.03};
    });
    // 0.18 of 1920 and 0.32 of 1080 are both 345.6 pixels, so the circle fills a square. The
    // finding lies near its middle, and would be hidden if this format alone counted.
    EdlTrack presenter = picture(EdlTrackKind::WEBCAM, "camera", NormRect{0.79, 0.62, 0.18, 0.32});
    std::get<MediaItem>(presenter.items[0].kind).shape = MediaShape::CIRCLE;
    EXPECT_EQ(shown_in({screen, presenter}), "2-6 | 2-6 ");
    // What somebody has placed stays there.
    const EdlTrack placed = picture(EdlTrackKind::SCREEN, "screen", NormRect{0, 0, 1, 0.99});
    std::get<MediaItem>(presenter.items[0].kind).placement = NormRect{0.7, 0.6, 0.3, 0.4};
    EXPECT_EQ(shown_in({placed, presenter}), "| ");
}

TEST_F(ShownDataTest, OfAnExportedFilmIsLookedForWhereItIsNow)
{
    const NormRect over = {0.38, 0.38, 0.14, 0.08};
    const EdlTrack screen = picture(EdlTrackKind::SCREEN, "screen");
    find_in_export({4 * SECOND, 6 * SECOND});
    // The cut is made in a copy, and in the tracks that are handed in, so that one cut doesn't add
    // to the one before. The finding keeps pointing at the revision that the film showed.
    const auto cut = [&](const TimeRange& time, std::vector<EdlTrack> tracks) {
        EditDecisionList changed = edl;
        changed.tracks = std::move(tracks);
        timeline::cut(changed, time);
        return shown_in(changed.tracks, "f");
    };
    // Without the first three seconds, what the film showed at 4 to 6 now stands at 1 to 3.
    EXPECT_EQ(cut({0, 3 * SECOND}, {screen}), "1-3 | 1-3 ");
    EXPECT_EQ(cut({4 * SECOND, 6 * SECOND}, {screen}), "| ");
    EXPECT_EQ(shown_in({screen, mask(over, {4 * SECOND, 6 * SECOND})}, "f"), "4-6 | ");
    EXPECT_EQ(shown_in({screen, mask(over, {0, SECOND})}, "f"), "4-6 | 4-6 ");
    // Where a mask let it be read, the same mask doesn't hide it now.
    const EdlTrack weak = mask(over, {0, 10 * SECOND});
    // Saved before the finding is made, so that the film is one in which the mask was already
    // there.
    save_list({screen, weak});
    find_in_export({4 * SECOND, 6 * SECOND});
    EXPECT_EQ(shown_in({screen, weak}, "f"), "4-6 | 4-6 ");
    // The second mask has the same place and time, but it was not in the film, so it counts.
    EXPECT_EQ(shown_in({screen, weak, mask(over, {0, 10 * SECOND})}, "f"), "4-6 | ");
    // On no recorded picture.
    save_list({picture(EdlTrackKind::SCREEN, "screen", NormRect{0, 0, 0.2, 0.2})});
    find_in_export({4 * SECOND, 6 * SECOND});
    // The screen filled only the corner up to 0.2, and the finding lies at 0.4. It can't be
    // followed to a recorded picture, so no times are given, and is_open is true for it.
    EXPECT_EQ(shown_in({screen}, "f"), "| ?");
}

}
