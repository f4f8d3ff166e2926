#include "media/exports/leaving_text.h"

#include "media/edls/edl_fixture.h"

namespace vellamor::media
{

using LeavingText = EdlFixture;

TEST_F(LeavingText, TellsWhenTheFilmSaysWhatItsRecordingHasElsewhere)
{
    store::save(context, transcript_of({"Esto no sale.", "La gripe contagia."}));
    const EdlCreated created =
        create_list(context, {.session_id = "s", .range = {2 * SECOND, 20 * SECOND}, .title = "Gripe"});
    const auto text = leaving_text(context, created.piece.id);
    ASSERT_TRUE(text);
    const auto said = std::ranges::find(text->lines, PieceTextPart::SPEECH, &PieceLine::part);
    ASSERT_NE(said, text->lines.end());
    EXPECT_EQ(said->text, "La gripe contagia.");
    EXPECT_EQ(said->at_ns, 0);
    ASSERT_TRUE(said->recorded);
    EXPECT_EQ(said->recorded->start_ns, 2 * SECOND);
    EXPECT_EQ(said->recorded->end_ns, 3'500'000'000);
}

}
