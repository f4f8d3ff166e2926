#include "core/store/history.h"
#include "domain/services/shown_data.h"
#include "domain/timeline/edits.h"
#include "media/edls/edl_fixture.h"
#include "media/edls/storage.h"
#include "media/exports/shown_data.h"

namespace vellamor::media
{

class ShownDataTest : public EdlFixture
{
protected:
    ShownDataTest()
    {
        offer_shown_data(context);
        store::save(context, seen);
        context.database.execute(
            "INSERT INTO privacy_finding_meta (finding_id, fingerprint, subject_type, subject_id, "
            "scan_id, frame_width, frame_height) VALUES ('f', '', 'export', ?, 'scan', 1920, 1080)",
            created.piece.id);
        context.database.execute("INSERT INTO privacy_export_scans (id, piece_id, edl_id, edl_revision, "
                                 "file, state, started_at) VALUES "
                                 "('scan', ?, ?, ?, '', 'DONE', '')",
                                 created.piece.id, created.edl.id, created.edl.revision);
    }

    template <class Change>
    bool is_shown_after(Change&& change)
    {
        change_list(context, created.edl.id, "", [&](Transaction&, EditDecisionList& edl) { change(edl); });
        return context.services.find<ShownData>()->is_still_shown(seen);
    }

    const EdlCreated created = create();
    // In the middle of the recorded screen.
    const PrivacyFinding seen = {.id = "f",
                                 .subject_type = "export",
                                 .subject_id = created.piece.id,
                                 .location =
                                     FrameLocation{{4 * SECOND, 6 * SECOND}, {0.4, 0.4, 0.1, 0.1}, "export"}};
};

TEST_F(ShownDataTest, IsGoneOnceItIsCutOutOrMasked)
{
    EXPECT_TRUE(is_shown_after([](EditDecisionList& edl) { edl.title = "Otro"; }));
    // What comes before it moves it.
    EXPECT_TRUE(is_shown_after([](EditDecisionList& edl) { timeline::cut(edl, {0, 3 * SECOND}); }));
    const auto mask_for = [](const std::string& finding, std::int64_t start) {
        return [=](EditDecisionList& edl) {
            const std::vector<Keyframe> half = {{0, 0.5}};
            timeline::track_of(edl, EdlTrackKind::MASKS).items = {timeline::new_item(
                {start, 3 * SECOND},
                MaskItem{.x = half, .y = half, .w = half, .h = half, .privacy_finding_id = finding})};
        };
    };
    EXPECT_TRUE(is_shown_after(mask_for("f", 2 * SECOND)));
    EXPECT_FALSE(is_shown_after(mask_for("f", SECOND)));
    EXPECT_TRUE(is_shown_after(mask_for("another", SECOND)));
    EXPECT_FALSE(is_shown_after([](EditDecisionList& edl) { timeline::cut(edl, {SECOND, 3 * SECOND}); }));
}

}
