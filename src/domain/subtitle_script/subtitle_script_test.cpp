#include "core/text.h"
#include "domain/subtitle_script/cards.h"
#include "domain/subtitle_script/emphasis.h"
#include "domain/subtitle_script/overlays.h"
#include "domain/subtitle_script/piece_script.h"
#include "domain/subtitle_script/visual_style.h"
#include "domain/timeline/edits.h"

#include <gtest/gtest.h>

namespace vellamor::subtitle_script
{

namespace
{

constexpr std::int64_t SECOND = 1'000'000'000;

TEST(Ass, NoTextBecomesACommand)
{
    EXPECT_EQ(escape("{\\b1}uno\r\ndos\ntres\rDialogue: 0"), "(⧵b1)uno\\Ndos\\Ntres\\NDialogue: 0");
    EXPECT_EQ(font("Plex, Sans\n"), "Plex Sans");
    EXPECT_EQ(font(",,\n"), "IBM Plex Sans");
    EXPECT_EQ(color("ff8800"), "&H000088FF");
    EXPECT_EQ(color("#FFF", 0x30), "&H30FFFFFF");
    EXPECT_EQ(color("+12345"), "&H00FFFFFF");
    EXPECT_EQ(time(3'723'456'000'000), "1:02:03.46");
    EXPECT_EQ(time(-5), "0:00:00.00");
}

TEST(Ass, LinesAreBrokenWhereASpeakerWouldPause)
{
    const auto lines = [](std::string_view said, std::size_t longest, std::size_t most) {
        const auto found = layout_lines(text::split_white_space(said), longest, most);
        return found ? text::join({found->begin(), found->end()}, "|") : "-";
    };
    EXPECT_EQ(lines("uno dos", 7, 1), "uno dos");
    EXPECT_EQ(lines("uno dos", 6, 1), "-");
    EXPECT_EQ(lines("La vacuna de la gripe protege a los mayores", 32, 2),
              "La vacuna de la gripe|protege a los mayores");
    EXPECT_EQ(lines("Si duele, no esperes a mañana", 20, 2), "Si duele,|no esperes a mañana");
    EXPECT_EQ(lines("uno dos tres cuatro", 8, 3), "uno dos|tres|cuatro");
    EXPECT_EQ(lines("electroencefalograma", 8, 3), "-");
}

TEST(Ass, PhrasesAreEmphasisedWhereverTheyAreSaid)
{
    const auto marked = [](std::string_view text, const std::vector<std::string>& phrases) {
        return emphasise(text, folded_phrases(phrases), "#112233");
    };
    EXPECT_EQ(marked("Un 25 % menos, {sí}", {"25 % menos"}), "Un {\\1c&H332211&\\b1}25 % menos,{\\r} (sí)");
    EXPECT_EQ(marked("Un 25\u00A0% menos", {"25% MENOS"}), "Un {\\1c&H332211&\\b1}25\u00A0% menos{\\r}");
    EXPECT_EQ(marked("muy\nbien", {"muy bien", "—"}),
              "{\\1c&H332211&\\b1}muy{\\r}\\N{\\1c&H332211&\\b1}bien{\\r}");
}

EditDecisionList list_with(EdlTrackKind kind, EdlItemKind content)
{
    EditDecisionList edl = {.aspect = AspectPreset::VERTICAL9X16, .duration_ns = 10 * SECOND};
    timeline::add_item(timeline::track_of(edl, kind),
                       timeline::new_item({-SECOND, 20 * SECOND}, std::move(content)));
    return edl;
}

std::string events(const EditDecisionList& edl)
{
    const std::string script = piece_script(edl, {1080, 1920}, default_visual_identity(), true);
    return script.substr(script.find(EVENTS) + EVENTS.size());
}

TEST(Ass, APieceIsWrittenInTheAuthorsStyle)
{
    const std::string script =
        piece_script({.aspect = AspectPreset::VERTICAL9X16}, {1080, 1920}, default_visual_identity(), true);
    for (const std::string_view style :
         {"Sub,IBM Plex "
          "Sans,53,&H00FFFFFF,&H000000FF,&H00000000,&H90000000,-1,0,0,0,100,100,0,0,1,5,0,2,65,65,307,-1\n",
          "Title,IBM Plex Sans,77.14285714285714,",
          "Cite,IBM Plex "
          "Sans,36,&H00FFFFFF,&H000000FF,&H40000000,&H00000000,0,0,0,0,100,100,0,0,3,11,0,7,76,76,192,-1\n"})
        EXPECT_NE(script.find("Style: " + std::string(style)), std::string::npos) << script;

    EXPECT_EQ(events(list_with(EdlTrackKind::SUBTITLES, SubtitleItem{"Hola\n{mundo}"})),
              "Dialogue: 2,0:00:00.00,0:00:10.00,Sub,,0,0,0,,Hola\\N(mundo)\n");
    // Longer than there is room for.
    EXPECT_EQ(
        events(list_with(EdlTrackKind::SUBTITLES, SubtitleItem{std::string(64, 'a')})),
        fmt::format("Dialogue: 2,0:00:00.00,0:00:10.00,Sub,,0,0,0,,{{\\fs31}}{}\n", std::string(64, 'a')));
    EXPECT_EQ(events(list_with(EdlTrackKind::SUBTITLES,
                               SubtitleItem{"Reducir la sal baja la tensión cinco puntos en pocas semanas"})),
              "Dialogue: 2,0:00:00.00,0:00:10.00,Sub,,0,0,0,,"
              "Reducir la sal baja la tensión\\Ncinco puntos en pocas semanas\n");
    EXPECT_EQ(events(list_with(EdlTrackKind::TITLES, TitleItem{"Uno", {}, "CHAPTER"})), "");
    EXPECT_EQ(events(list_with(EdlTrackKind::TITLES, TitleItem{"Ana", "Médica", "LOWER_THIRD"})),
              "Dialogue: 3,0:00:00.00,0:00:10.00,Lower,,0,0,0,,{\\b1}Ana{\\b0}\\NMédica\n");
    auto hidden = list_with(EdlTrackKind::TITLES, TitleItem{"Uno", {}, "TITLE"});
    hidden.tracks[0].hidden = true;
    EXPECT_EQ(events(hidden), "");
}

TEST(Ass, CardsStayInTheirBand)
{
    for (const CardForm form : {CardForm::FULL, CardForm::SIDE})
        for (const Frame& frame :
             {Frame{1080, 1920}, Frame{1920, 1080}, Frame{1080, 1080}, Frame{1080, 1350}})
            for (const std::size_t length : {1, 12, 40}) {
                std::string body;
                for (std::size_t word = 0; word < length; ++word)
                    body += "palabra ";
                const CardLayout card = layout_card(frame, 65, 200, frame.height - 400, form,
                                                    {"Qué es la hipertensión arterial", body});
                EXPECT_GE(card.box.left, 65);
                EXPECT_LE(card.box.right, frame.width - 65);
                EXPECT_GE(card.box.top, 200);
                EXPECT_LE(card.box.bottom, frame.height - 399);
            }
}

TEST(Ass, ClicksAndRegionsAreDrawn)
{
    const std::string clicks = click_script({{0, 0.5, 0.5}}, {1920, 1080}, 0.03, "#F4C542");
    EXPECT_NE(clicks.find(
                  "Dialogue: 1,0:00:00.00,0:00:00.50,Click,,0,0,0,,{\\an7\\pos(960,540)\\fad(40,220)\\p1}m 0 "
                  "-32 b 18 -32 32 -18 32 0 "),
              std::string::npos)
        << clicks;

    const auto key = [](double value) { return std::vector{Keyframe{0, value, Easing::LINEAR}}; };
    RegionHighlightItem region = {
        .x = key(0.99), .y = key(0.5), .w = key(0.1), .h = key(0.25), .focus = true};
    EditDecisionList edl = list_with(EdlTrackKind::OVERLAYS, region);
    const auto script = region_script(edl, {1000, 1000}, "#F4C542");
    ASSERT_TRUE(script);
    EXPECT_NE(script->find("m 0 0 l 1000 0 l 1000 1000 l 0 1000 m 990 500 l 990 750 l 1000 750 l 1000 500"),
              std::string::npos)
        << *script;
    edl.tracks[0].hidden = true;
    EXPECT_FALSE(region_script(edl, {1000, 1000}, "#F4C542"));
}

}

}
