#include "domain/subtitle_script/visual_style.h"
#include "domain/timeline/edits.h"
#include "media/edls/auto_zoom.h"
#include "media/edls/edl_fixture.h"
#include "media/edls/screen.h"
#include "media/edls/side_texts.h"
#include "media/edls/subtitles.h"

namespace vellamor::media
{

namespace
{

// Of words that are said one after the other, 400 ms each; "_" is a second of silence.
std::string cues(std::string_view said)
{
    std::vector<TimedText> words;
    std::int64_t time = 0;
    for (const auto word : text::split_white_space(said)) {
        if (word == "_") {
            time += SECOND;
            continue;
        }
        words.push_back({std::string(word), {time, time + 400'000'000}});
        time += 400'000'000;
    }
    std::string text;
    for (const Cue& cue : make_cues(words, subtitle_script::default_visual_identity().subtitle_style))
        text += fmt::format("{}{} [{}-{}]", text.empty() ? "" : " ", fmt::join(cue.lines, "/"),
                            cue.time.start_ns / 1'000'000, cue.time.end_ns / 1'000'000);
    return text;
}

TEST(Subtitles, EndWhereASpeakerWouldPause)
{
    EXPECT_EQ(cues("Hola . _ ¿ Qué tal ?"), "Hola. [0-900] ¿ Qué tal? [1800-3400]");
    EXPECT_EQ(cues("Sube un 25 % _ y ya"), "Sube un 25\u00A0% [0-1600] y ya [2600-3500]");
    EXPECT_EQ(cues("Sí . No ."), "Sí. [0-760] No. [800-1700]");
    // Signs between words are no punctuation.
    EXPECT_EQ(cues("p < 0,05 & n > 30 !"), "p < 0,05 & n > 30! [0-3200]");
    // What leads on goes to the next one.
    EXPECT_EQ(
        cues("El médico receta reposo y mucha agua para aliviar los síntomas de la gripe"),
        "El médico receta reposo y mucha/agua para aliviar los síntomas [0-4360] de la gripe [4400-5600]");
}

TEST(Subtitles, FollowTheCutsOfThePiece)
{
    EdlCreateArgs args = {.session_id = "s", .range = {0, 20 * SECOND}, .title = "x"};
    args.cuts = {{SECOND, 2 * SECOND}};
    EditDecisionList edl = list_from_recording(recording(), args);
    EdlTrack& track = timeline::track_of(edl, EdlTrackKind::SUBTITLES);
    track.items = {timeline::new_item({0, SECOND}, SubtitleEmphasisItem{{"dos"}}),
                   timeline::new_item({0, SECOND}, SubtitleItem{"a mano"})};
    // Half a second for each word: the third and fourth are cut.
    auto transcript = transcript_of({"Uno dos tres cuatro cinco seis"});
    const SubtitleStyle& style = subtitle_script::default_visual_identity().subtitle_style;
    fill_subtitles(edl, transcript, style);
    ASSERT_EQ(track.items.size(), 2);
    EXPECT_EQ(std::get<SubtitleItem>(track.items[1].kind).text, "Uno dos cinco seis");
    EXPECT_EQ(track.items[1].timeline.end_ns, 2 * SECOND);

    // Corrected by hand, the words are spread over the time of the sentence.
    transcript.segments[0].words.clear();
    fill_subtitles(edl, transcript, style);
    EXPECT_EQ(std::get<SubtitleItem>(track.items[1].kind).text, "Uno dos cinco seis");
}

TEST(SideTexts, NoTextEndsASubtitle)
{
    EditDecisionList edl;
    EdlTrack& track = timeline::track_of(edl, EdlTrackKind::SUBTITLES);
    timeline::add_item(
        track, timeline::new_item({3'723'456'789'000, 3'724'000'000'000}, SubtitleItem{" b \n\n c "}));
    timeline::add_item(track, timeline::new_item({-5, 1'499'999}, SubtitleItem{"Si < 5 & > 3"}));
    timeline::add_item(track, timeline::new_item({0, SECOND}, SubtitleItem{" \n"}));
    EXPECT_EQ(srt_text(edl), "1\n00:00:00,000 --> 00:00:00,001\nSi < 5 & > 3\n\n"
                             "2\n01:02:03,457 --> 01:02:04,000\nb \n c\n");
    EXPECT_EQ(vtt_text(edl), "WEBVTT\n\n00:00:00.000 --> 00:00:00.001\nSi &lt; 5 &amp; &gt; 3\n\n"
                             "01:02:03.457 --> 01:02:04.000\nb \n c\n");
    EXPECT_EQ(vtt_text({}), "WEBVTT\n\n");

    timeline::add_item(timeline::track_of(edl, EdlTrackKind::TITLES),
                       timeline::new_item({0, SECOND}, TitleItem{"Ana", "Médica", "LOWER_THIRD"}));
    timeline::add_item(timeline::track_of(edl, EdlTrackKind::TITLES),
                       timeline::new_item({0, SECOND}, TitleItem{"Uno", {}, "CHAPTER"}));
    ASSERT_EQ(burned_texts(edl, false).size(), 1);
    EXPECT_EQ(burned_texts(edl, false)[0].text, "Ana\nMédica");
    EXPECT_EQ(burned_texts(edl, true).size(), 4);
}

TEST(Screen, WhatIsCutOffIsNotSeen)
{
    // A wide screen that fills an upright frame loses two thirds of its width.
    EditDecisionList edl = list_from_recording(
        recording(),
        {.session_id = "s", .range = {0, SECOND}, .aspect = AspectPreset::VERTICAL9X16, .title = "x"});
    auto& media = std::get<MediaItem>(edl.tracks[0].items[0].kind);
    const auto seen = [&](double x) { return rect_in_frame(edl, 0, {1920, 1080}, {x, 0.4, 0.1, 0.1}); };
    ASSERT_TRUE(seen(0));
    EXPECT_NEAR(seen(0)->y, 0.12 + 0.4 * media.placement->h, 1e-9);
    media.placement.reset();
    EXPECT_FALSE(seen(0));
    EXPECT_FALSE(seen(0.28));
    ASSERT_TRUE(seen(0.45));
    EXPECT_NEAR(seen(0.45)->x + seen(0.45)->w / 2, 0.5, 1e-9);
    EXPECT_FALSE(rect_in_frame(edl, SECOND, {1920, 1080}, {0.4, 0.4, 0.1, 0.1}));
}

TEST(AutoZoom, FollowsBurstsOfClicks)
{
    const auto zooms = [](std::int64_t end, const std::vector<double>& seconds, double x = 960) {
        const EditDecisionList edl = list_from_recording(
            recording(),
            {.session_id = "s", .range = {0, end}, .aspect = AspectPreset::HORIZONTAL16X9, .title = "x"});
        std::vector<ClickEvent> clicks;
        for (const double second : seconds)
            clicks.push_back(
                {.at_ns = static_cast<std::int64_t>(second * SECOND), .x_physical = x, .y_physical = 540});
        std::string text;
        for (const EdlItem& item : zooms_from_clicks(edl, clicks, {1920, 1080}))
            text +=
                fmt::format("{}-{}:{} ", item.timeline.start_ns / 1'000'000, item.timeline.end_ns / 1'000'000,
                            std::get<ZoomItem>(item.kind).center_x.size());
        return text;
    };
    EXPECT_EQ(zooms(10 * SECOND, {1, 2.5}), "700-4300:2 ");
    EXPECT_EQ(zooms(10 * SECOND, {1, 3.2}), "700-2800:1 2900-5000:1 ");
    EXPECT_EQ(zooms(10 * SECOND, {0.2}), "0-2000:1 ");
    EXPECT_EQ(zooms(SECOND, {0.9}), "600-1300:1 ");
    EXPECT_EQ(zooms(10 * SECOND, {12}), "");
    EXPECT_EQ(zooms(10 * SECOND, {1}, 1921), "");
}

}

}
