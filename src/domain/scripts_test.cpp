#include "domain/scripts.h"

#include "core/context_fixture.h"
#include "core/store/history.h"
#include "domain/projects.h"
#include "domain/records/profiles.h"

namespace vellamor::scripts
{

class Scripts : public ContextFixture
{
};

TEST_F(Scripts, RulesRepairAndRefuseNothing)
{
    Script empty;
    normalize_script(empty);
    EXPECT_EQ(empty.title, "Guion sin título");
    ASSERT_EQ(empty.scenes.size(), 1);
    EXPECT_EQ(empty.scenes[0].title, "Escena 1");

    Script script{.title = " Gripe "};
    script.scenes = {{.id = "a", .title = " Intro "}, {.id = "a"}};
    script.scenes[0].blocks = {
        {.id = "a", .claim_ids = {"c"}, .source_ids = {"x", "x", "y", "x"}},
        {.id = "b", .claim_ids = {"c"}, .pronunciation = {{.term = "  ", .say_as = "nada"}, {.term = "mg"}}}};
    normalize_script(script);
    EXPECT_EQ(script.title, "Gripe");
    EXPECT_EQ(script.scenes[0].id, "a");
    EXPECT_EQ(script.scenes[0].title, "Intro");
    EXPECT_NE(script.scenes[1].id, "a");
    const auto& [first, second] = std::tie(script.scenes[0].blocks[0], script.scenes[0].blocks[1]);
    EXPECT_NE(first.id, "a");
    EXPECT_TRUE(first.claim_ids.empty());
    EXPECT_EQ(first.source_ids, (std::vector<std::string>{"x", "y", "x"}));
    EXPECT_EQ(second.id, "b");
    EXPECT_EQ(second.claim_ids.size(), 1);
    EXPECT_EQ(second.pronunciation.size(), 1);
}

TEST_F(Scripts, DurationFollowsTheAuthorsPaceAndLeavesNotesOut)
{
    const auto pace_with = [&](std::uint16_t stored) {
        BrandProfile profile{.identity_id = projects::current_identity(context.database).id};
        profile.voice.pace_wpm = stored;
        store::save(context, profile);
        return speaking_pace(context.database);
    };
    EXPECT_EQ(speaking_pace(context.database), 150);
    EXPECT_EQ(pace_with(40), 150);
    EXPECT_EQ(pace_with(300), 300);

    Script script;
    script.scenes = {{.blocks = {{.text = "uno dos tres", .pause_ms = 1500},
                                 {.kind = ScriptBlockKind::NOTE, .text = "nada de esto", .pause_ms = 2000}}},
                     {.blocks = {{.text = "cuatro"}}}};
    estimate_timing(script, 300);
    EXPECT_EQ(script.word_count, 4);
    EXPECT_DOUBLE_EQ(script.scenes[0].estimated_seconds, 1.5 + 3 * 60 / 260.0);
    EXPECT_DOUBLE_EQ(script.estimated_seconds, 1.5 + 4 * 60 / 260.0);
}

}
