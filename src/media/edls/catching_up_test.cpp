/*
 * Checks how a finished piece follows its transcript when words are corrected or stretches cut
 * out. The cases build a piece from a transcript whose words the subtitles remember as heard, then
 * alter the transcript, the piece or both, and run bring_up_to on the piece in place. They compare
 * the subtitle texts, the reported PieceBehind and, where time is cut, the duration. Where a piece
 * has lost what its subtitles heard, recall_heard restores it first, because the comparison starts
 * from those words. Several cases run twice, since a piece that has caught up must have nothing
 * left to report.
 */
#include "media/edls/catching_up.h"

#include "core/text.h"
#include "domain/spanish/spoken/rewording.h"
#include "domain/spanish/spoken/transcript_fixture.h"
#include "domain/subtitle_script/visual_style.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/reading.h"
#include "media/edls/subtitles.h"

#include <gtest/gtest.h>

namespace vellamor::media
{

namespace
{

// Times are in nanoseconds. The cuts from SECOND to 2 * SECOND count on the third and fourth word
// of the first sentence lying in that stretch: in "La paciente Ana Gil tose" it takes out "Ana
// Gil" and nothing else.
constexpr std::int64_t SECOND = 1'000'000'000;

// The whole talk, with subtitles that say these texts one after the other.
EditDecisionList piece_of(const TimecodedTranscript& transcript, const std::vector<std::string>& subtitles)
{
    EditDecisionList edl;
    timeline::add_item(timeline::track_of(edl, EdlTrackKind::AUDIO),
                       timeline::new_item({0, 60 * SECOND}, MediaItem{.source = {0, 60 * SECOND}}));
    // Taken while only the 60 seconds of audio are in the list, so it is the length of the
    // recording and not of the subtitles.
    edl.duration_ns = timeline::duration_ns(edl);
    // Held in a local because next and end point into it for the whole loop.
    const auto said = recorded_words(transcript);
    auto next = said.begin();
    for (const std::string& text : subtitles) {
        // Each subtitle takes as many recorded words as its text has parts between white space, so
        // a line break separates words too: "La sal y\nla sol" takes five and the next subtitle
        // starts at the sixth. No text may be empty, as end - 1 has to be a word of this subtitle,
        // and together they may not need more words than were recorded.
        const auto end = next + static_cast<std::ptrdiff_t>(text::split_white_space(text).size());
        timeline::add_item(timeline::track_of(edl, EdlTrackKind::SUBTITLES),
                           timeline::new_item({next->start_ns, (end - 1)->end_ns},
                                              SubtitleItem{.text = text, .heard = std::vector(next, end)}));
        next = end;
    }
    return edl;
}

// Corrects a sentence as an edit by hand would leave it: new words and text, marked as edited,
// with the words first heard kept beside them.
void correct(TranscriptSegment& segment, std::string text)
{
    // Only the first correction stores what was heard. A second one would otherwise take the
    // already corrected words for the recording.
    if (!segment.heard)
        segment.heard = segment.words;
    // Has to come before the text is moved into the segment on the next line, as it still reads
    // it.
    segment.words = spoken::reword(segment.words, *segment.heard, text);
    segment.text = std::move(text);
    segment.edited = true;
}

std::vector<std::string> subtitles_of(const EditDecisionList& edl)
{
    std::vector<std::string> texts;
    for (const auto& subtitle : timeline::items<SubtitleItem>(edl))
        texts.push_back(subtitle.content.text);
    return texts;
}

// Without changes nothing counts as cut out and no sentence as just corrected, so only differences
// between the piece and the transcript are left to act on.
PieceBehind bring_up(EditDecisionList& edl, const TimecodedTranscript& transcript,
                     const TextChanges& changes = {})
{
    return bring_up_to(edl, transcript, changes, subtitle_script::default_visual_identity().subtitle_style);
}

}

TEST(CatchingUp, SubtitlesSayWhatWasCorrected)
{
    // Corrections are counted for each subtitle they touch: "omega tres" to "Omega-3" is one edit,
    // but it lies across two subtitles and gives 2. A subtitle left without words disappears, as
    // "Pues" does.
    const struct {
        std::string_view before;
        std::string_view corrected;
        std::vector<std::string> subtitles;
        std::vector<std::string> becomes;
        std::size_t corrections = 1;
    } cases[] = {
        // Another place says the same.
        {"La sal y la sol la sol",
         "La sal y la sal la sol",
         {"La sal y\nla sol", "la sol"},
         {"La sal y\nla sal", "la sol"}},
        {"Baja la tensión.", "Baja un poco la tensión.", {"Baja la tensión."}, {"Baja un poco la tensión."}},
        {"Pues baja la sal", "baja la sal", {"Pues baja", "la sal"}, {"baja", "la sal"}},
        {"Pues baja la sal", "baja la sal", {"Pues", "baja la sal"}, {"baja la sal"}},
        // Over two subtitles.
        {"toma omega tres a diario",
         "toma Omega-3 a diario",
         {"toma omega", "tres a diario"},
         {"toma", "Omega-3 a diario"},
         2},
        {"toma la sal y agua",
         "come la sal y azúcar",
         {"toma la sal", "y agua"},
         {"come la sal", "y azúcar"},
         2},
        {"toma la sal", "toma la sal", {"toma la sal"}, {"toma la sal"}, 0},
    };

    for (const auto& [before, corrected, subtitles, becomes, corrections] : cases) {
        // The sentences before and after show that a correction does not spill over into its
        // neighbours.
        TimecodedTranscript transcript = transcript_of({"Hola.", std::string(before), "Adiós."});
        std::vector<std::string> all = {"Hola."};
        all.insert(all.end(), subtitles.begin(), subtitles.end());
        all.emplace_back("Adiós.");
        EditDecisionList edl = piece_of(transcript, all);
        // In the last case both texts are equal, so the sentence stays unedited and no correction
        // may be reported.
        if (before != corrected)
            correct(transcript.segments[1], std::string(corrected));
        EXPECT_EQ(bring_up(edl, transcript).corrections.size(), corrections) << corrected;
        std::vector<std::string> wanted = {"Hola."};
        wanted.insert(wanted.end(), becomes.begin(), becomes.end());
        wanted.emplace_back("Adiós.");
        EXPECT_EQ(subtitles_of(edl), wanted);
        // Once is enough.
        EXPECT_TRUE(bring_up(edl, transcript).corrections.empty()) << corrected;
        EXPECT_EQ(subtitles_of(edl), wanted);
    }
}

TEST(CatchingUp, ADoseThatWasUnderstoodSinceIsCorrected)
{
    EditDecisionList edl = piece_of(transcript_of({"Tome 25 miligramos"}), {"Tome 25 miligramos"});
    TimecodedTranscript now = transcript_of({"Tome 2,5 miligramos"});
    const Word& dose = now.segments[0].words[1];
    // This transcript is not marked as edited. The settled range over "2,5" is what lets the new
    // reading into the piece.
    now.segments[0].settled = {{dose.start_ns, dose.end_ns}};
    bring_up(edl, now);
    EXPECT_EQ(subtitles_of(edl), std::vector<std::string>{"Tome 2,5 miligramos"});
}

TEST(CatchingUp, WhatSomebodyWroteInASubtitleStaysAndIsNamed)
{
    TimecodedTranscript transcript = transcript_of({"El omega tres no cura la artrosis"});
    EditDecisionList edl = piece_of(transcript, {"El omega tres no cura", "la artrosis"});
    auto& subtitle = std::get<SubtitleItem>(edl.tracks[1].items[0].kind);
    // Only the text changes, while the words heard stay. The two no longer agree, and that marks
    // the subtitle as written by hand.
    subtitle.text = "El pescado azul NUNCA cura";
    correct(transcript.segments[0], "Omega-3 no cura la artritis");
    // The sentence is named as just corrected, so the subtitle by hand is reported. The run at the
    // end names none and must stay silent about the same subtitle.
    const PieceBehind behind = bring_up(edl, transcript, {.sentences = {"f1"}, .removed = {}});
    EXPECT_EQ(subtitles_of(edl), (std::vector<std::string>{"El pescado azul NUNCA cura", "la artritis"}));
    EXPECT_EQ(to_json(behind.corrections), R"([{"before":"artrosis","now":"artritis"}])");
    EXPECT_EQ(behind.by_hand, std::vector<std::string>{"El pescado azul NUNCA cura"});
    EXPECT_TRUE(bring_up(edl, transcript).by_hand.empty());
}

TEST(CatchingUp, ACorrectionThatWasTakenBackIsTakenBackThereToo)
{
    TimecodedTranscript transcript = transcript_of({"toma la sal"});
    // Copied before the correction, so it holds the first text with no trace of an edit.
    TimecodedTranscript heard = transcript;
    EditDecisionList edl = piece_of(transcript, {"toma la sal"});
    correct(transcript.segments[0], "toma la col");
    bring_up(edl, transcript);
    // The piece says "col" and this transcript "sal", but a bare difference is not enough to
    // change it. Once the range over "sal" is settled, the same difference counts as one
    // correction.
    EXPECT_TRUE(bring_up(edl, heard).corrections.empty());
    heard.segments[0].settled = {{SECOND, 2 * SECOND}};
    EXPECT_EQ(bring_up(edl, heard).corrections.size(), 1);
    EXPECT_EQ(subtitles_of(edl), std::vector<std::string>{"toma la sal"});
}

TEST(CatchingUp, WhatAnotherTranscriptionHasMisheardStaysAway)
{
    // The piece was made from an earlier transcription. Of all the places where the new one
    // differs, only those corrected in it may reach the piece: "salbutamol" comes in, while
    // "bronceos" does not replace "bronquios".
    const struct {
        std::string_view heard_again;
        std::string_view corrected;
        std::string_view becomes;
    } cases[] = {
        {"El salbutanol abre los bronceos", "El salbutamol abre los bronceos",
         "El salbutamol abre los bronquios"},
        // Side by side with it, in more words or in fewer.
        {"El salbutanol a brea los bronceos", "El salbutamol a brea los bronceos",
         "El salbutamol abre los bronquios"},
        {"El salbutanol brelos bronquios", "El salbutamol brelos bronquios",
         "El salbutamol abre los bronquios"},
        {"El salbutanol abre tres bronquios", "El salbutanol abre y limpia tres bronquios",
         "El salbutanol abre\ny limpia los bronquios"},
        {"Él salbutanol abre los bronceos", "Él abre los bronceos", "El abre los bronquios"},
    };

    for (const auto& [heard_again, corrected, becomes] : cases) {
        EditDecisionList edl = piece_of(transcript_of({"El salbutanol abre los bronquios"}),
                                        {"El salbutanol abre los bronquios"});
        TimecodedTranscript now = transcript_of({std::string(heard_again)});
        correct(now.segments.front(), std::string(corrected));
        bring_up(edl, now);
        EXPECT_EQ(subtitles_of(edl), std::vector<std::string>{std::string(becomes)}) << corrected;
    }
}

TEST(CatchingUp, WhatWasCutOutOfTheTextGoesWithItsWords)
{
    const TimecodedTranscript transcript = transcript_of({"La paciente Ana Gil tose"});
    EditDecisionList edl = piece_of(transcript, {"La paciente Ana Gil tose"});
    const TextChanges changes = {.sentences = {}, .removed = {{SECOND, 2 * SECOND}}};
    EXPECT_EQ(bring_up(edl, transcript, changes).removed.size(), 1);
    EXPECT_EQ(subtitles_of(edl), std::vector<std::string>{"La paciente tose"});
    // One of the 60 seconds is gone from the piece. A second run finds that stretch no longer
    // played and reports nothing removed.
    EXPECT_EQ(edl.duration_ns, 59 * SECOND);
    EXPECT_TRUE(bring_up(edl, transcript, changes).removed.empty());
}

TEST(CatchingUp, ALockedTrackIsNamed)
{
    TimecodedTranscript transcript = transcript_of({"Hola a Ana Gil."});
    const EditDecisionList edl = piece_of(transcript, {"Hola a Ana Gil."});
    correct(transcript.segments[0], "Hola a Eva Gil.");
    const TextChanges cut = {.sentences = {}, .removed = {{SECOND, 2 * SECOND}}};
    // Index 0 is the audio and 1 the subtitles. The cut concerns both, so whichever is locked has
    // to be named. Each round works on a fresh copy.
    for (const std::size_t locked : {0, 1}) {
        EditDecisionList piece = edl;
        piece.tracks[locked].locked = true;
        EXPECT_EQ(bring_up(piece, transcript, cut).locked_track, piece.tracks[locked].name);
    }
}

TEST(CatchingUp, ACorrectionBringsNothingBackThatWasCut)
{
    TimecodedTranscript transcript = transcript_of({"Hola a Ana Gil.", "Baja la sal"});
    EditDecisionList edl = piece_of(transcript, {"Hola a Ana Gil.", "Baja la sal"});
    timeline::cut(edl, {SECOND, 2 * SECOND});
    // One that was made before it was kept what was heard, too.
    for (const bool is_older : {false, true}) {
        EditDecisionList piece = edl;
        if (is_older)
            std::get<SubtitleItem>(piece.tracks[1].items[0].kind).heard.reset();
        // Runs in both rounds with the same text, which is harmless because what was heard is kept
        // from the first. "Ruiz" is added right after the words that were cut and must stay out
        // with them.
        correct(transcript.segments[0], "Buenas a Ana Gil Ruiz.");
        // Has to come before bring_up, which needs the heard words that the older piece has lost.
        recall_heard(piece, transcript);
        EXPECT_EQ(bring_up(piece, transcript).corrections.size(), 1);
        EXPECT_EQ(subtitles_of(piece), (std::vector<std::string>{"Buenas a.", "Baja la sal"}));
    }
}

TEST(CatchingUp, TheRestOfACutSentenceIsCorrectedAndStaysOne)
{
    TimecodedTranscript transcript = transcript_of({"Ana Gil toma sal a diario."});
    EditDecisionList edl = piece_of(transcript, {"Ana Gil toma sal a diario."});
    const auto& words = transcript.segments[0].words;
    // The later stretch goes first. Cutting "Ana Gil" first would move "a diario" forward in the
    // piece, and its times from the transcript would no longer fit.
    timeline::cut(edl, {words[4].start_ns, words[5].end_ns});
    timeline::cut(edl, {words[0].start_ns, words[1].end_ns});
    ASSERT_EQ(subtitles_of(edl), std::vector<std::string>{"Toma sal."});
    correct(transcript.segments[0], "Ana Gil come azúcar a diario.");
    const PieceBehind behind = bring_up(edl, transcript, {.sentences = {"f1"}, .removed = {}});
    EXPECT_EQ(subtitles_of(edl), std::vector<std::string>{"Come azúcar."});
    // Cutting has itself altered the subtitle, with a capital and a full stop in "Toma sal.". That
    // must not pass for something written by hand, even though the sentence is named.
    EXPECT_TRUE(behind.by_hand.empty());
}

TEST(CatchingUp, OlderSubtitlesFindWhatWasHeard)
{
    const TimecodedTranscript transcript = transcript_of({"Hola.", "El omega tres no cura la artrosis"});
    EditDecisionList edl = piece_of(transcript, {"Hola.", "El omega tres no cura", "la artrosis"});
    // Keeps the heard words as they were before the reset, to compare with what is recalled.
    const EditDecisionList known = edl;
    for (EdlItem& item : edl.tracks[1].items)
        std::get<SubtitleItem>(item.kind).heard.reset();
    // The text no longer matches the recording word for word, yet its words must still be found.
    std::get<SubtitleItem>(edl.tracks[1].items[1].kind).text = "Omega-3 no cura";
    // Starts at 0 like "Hola." and comes to stand after it, so the later subtitles move up by one:
    // index 2 here is index 1 in known. Nothing in the recording matches its text, so it stays
    // without heard words although it overlaps some in time.
    timeline::add_item(edl.tracks[1],
                       timeline::new_item({0, SECOND}, SubtitleItem{.text = "Escrito a mano"}));
    recall_heard(edl, transcript);
    const auto heard_in = [](const EditDecisionList& list, std::size_t index) {
        return to_json(std::get<SubtitleItem>(list.tracks[1].items[index].kind).heard);
    };
    EXPECT_EQ(heard_in(edl, 0), heard_in(known, 0));
    EXPECT_EQ(heard_in(edl, 1), "null");
    EXPECT_EQ(heard_in(edl, 2), heard_in(known, 1));
    EXPECT_EQ(heard_in(edl, 3), heard_in(known, 2));
}

}
