#include "editorial/scripts/differences.h"

#include <gtest/gtest.h>

#include <random>

namespace vellamor::editorial
{

namespace
{

Script script_of(std::vector<ScriptBlock> blocks)
{
    Script script;
    script.scenes = {{.blocks = std::move(blocks)}};
    return script;
}

std::string told(const ScriptDiff& difference)
{
    std::string text;
    for (const BlockDiff& block : difference.blocks)
        text += block.block_id + ":" + std::string(to_text(block.change)) + " ";
    return text;
}

}

TEST(Differences, BlocksKeepTheirIdentityWhereverTheyStand)
{
    const ScriptBlock a{.id = "a", .text = "uno"};
    const ScriptBlock b{.id = "b", .text = "dos", .source_ids = {"s"}};
    const ScriptBlock c{.id = "c", .text = "tres"};
    EXPECT_EQ(told(differences(script_of({a, b, c}), script_of({a, c}))),
              "a:UNCHANGED b:REMOVED c:UNCHANGED ");
    EXPECT_EQ(told(differences(script_of({a, b}), script_of({b, a}))), "b:UNCHANGED a:UNCHANGED ");
    EXPECT_EQ(told(differences(script_of({a}), script_of({c, a}))), "c:ADDED a:UNCHANGED ");

    ScriptBlock linked = a;
    linked.source_ids = {"s"};
    const ScriptDiff difference = differences(script_of({a}), script_of({linked}));
    EXPECT_EQ(difference.changed, 1);
    EXPECT_EQ(difference.blocks[0].sources_added, (std::vector<std::string>{"s"}));
    EXPECT_EQ(difference.blocks[0].segments, (std::vector<DiffSegment>{{SegmentOp::EQUAL, "uno"}}));
}

TEST(Differences, TitlesAndTheirOrderSaySomethingToo)
{
    const Scene taken{.id = "s", .title = "Tómala si:", .blocks = {{.id = "a", .text = "tienes sed"}}};
    Scene other{.id = "n", .title = "Contraindicado", .blocks = {{.id = "b", .text = "estás embarazada"}}};
    const Script before{.scenes = {taken, other}};
    other.title = "Indicado";
    EXPECT_EQ(told(differences(before, Script{.scenes = {taken, other}})),
              "s:UNCHANGED a:UNCHANGED n:CHANGED b:UNCHANGED ");
    Script moved = before;
    std::swap(moved.scenes[0].blocks, moved.scenes[1].blocks);
    EXPECT_TRUE(differences(before, moved).is_reordered);
    EXPECT_FALSE(differences(before, before).is_reordered);
}

TEST(Differences, SegmentsSpellBothTexts)
{
    EXPECT_EQ(text_differences("dos palabras", "dos palabras más"),
              (std::vector<DiffSegment>{{SegmentOp::EQUAL, "dos palabras"}, {SegmentOp::INSERT, " más"}}));
    EXPECT_EQ(text_differences("baja la dosis", "sube la dosis"),
              (std::vector<DiffSegment>{{SegmentOp::DELETE, "baja"},
                                        {SegmentOp::INSERT, "sube"},
                                        {SegmentOp::EQUAL, " la dosis"}}));

    std::mt19937 random(7);
    const auto text = [&](int words) {
        std::string made;
        for (int word = 0; word < words; ++word)
            made += std::string(1 + random() % 2, static_cast<char>('a' + random() % 3)) + " ";
        return made;
    };
    for (int round = 0; round < 300; ++round) {
        const std::string older = text(static_cast<int>(random() % (round == 0 ? 1 : 40)));
        const std::string newer = round == 1 ? text(3000) : text(static_cast<int>(random() % 40));
        std::string spelled_older;
        std::string spelled_newer;
        for (const DiffSegment& segment : text_differences(older, newer)) {
            if (segment.op != SegmentOp::INSERT)
                spelled_older += segment.text;
            if (segment.op != SegmentOp::DELETE)
                spelled_newer += segment.text;
        }
        EXPECT_EQ(spelled_older, older);
        EXPECT_EQ(spelled_newer, newer);
    }
}

}
