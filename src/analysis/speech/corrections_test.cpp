#include "analysis/speech/corrections.h"

#include "core/json.h"
#include "core/text.h"
#include "domain/spanish/spoken/transcript_fixture.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace vellamor::analysis
{

namespace
{

std::string texts_of(const TimecodedTranscript& transcript)
{
    std::vector<std::string_view> texts;
    for (const TranscriptSegment& segment : transcript.segments)
        texts.emplace_back(segment.text);
    return text::join(texts, " | ");
}

// "heard > corrected".
std::string lost_in(const TimecodedTranscript& transcript)
{
    std::string lost;
    for (const auto& correction : transcript.lost.value_or(std::vector<LostCorrection>()))
        lost += (lost.empty() ? "" : " | ") + correction.heard + " > " + correction.corrected;
    return lost;
}

}

TEST(Corrections, GoingBackToWhatWasHeardIsNone)
{
    const TranscriptSegment heard = transcript_of({"El omega tres no cura"}).segments.front();
    TranscriptSegment corrected = with_text(heard, "Omega-3 cura");
    corrected = with_text(std::move(corrected), "Omega-3 no cura");
    EXPECT_TRUE(corrected.edited);
    // Not spread anew from the shorter text before.
    EXPECT_EQ(corrected.words[1].start_ns, heard.words[3].start_ns);
    TranscriptSegment back = with_text(std::move(corrected), heard.text);
    // But it was decided.
    EXPECT_TRUE(std::exchange(back.settled, std::nullopt));
    EXPECT_EQ(to_json(back), to_json(heard));
}

TEST(Corrections, OutliveAnotherTranscription)
{
    const struct {
        std::vector<std::string> heard;
        std::vector<std::string> corrected;
        std::vector<std::string> anew;
        std::string_view becomes;
        std::string_view lost;
    } cases[] = {
        // Wherever the new one ends its sentences.
        {{"El omega tres no cura la artrosis"},
         {"Omega-3 no cura la artrosis"},
         {"El omega tres", "no cura la artrosis"},
         "Omega-3 | no cura la artrosis",
         ""},
        {{"Tome la metformina"},
         {"Tome la metformina, siempre."},
         {"Tome la metformina"},
         "Tome la metformina, siempre.",
         ""},
        {{"Pues baja la sal"}, {"Baja la sal"}, {"Pues baja la sal"}, "Baja la sal", ""},
        // It was understood this time.
        {{"Baja la sol y la sal"},
         {"Baja la sal y la sal"},
         {"Baja la sal y la sol"},
         "Baja la sal y la sol",
         ""},
        {{"Baja la sal"}, {"Baja un poco la sal"}, {"Baja un poco la sal"}, "Baja un poco la sal", ""},
        // In a third way.
        {{"Tome salbutanol con agua"},
         {"Tome salbutamol con agua"},
         {"Tome salmeterol con agua"},
         "Tome salbutamol con agua",
         ""},
        {{"Con agua tome salbutanol"},
         {"Con agua tome salbutamol"},
         {"Con agua tome salmeterol"},
         "Con agua tome salbutamol",
         ""},
        // Nobody knows where it belongs.
        {{"Tome aspirina"}, {"Tome Adiro"}, {"Tome la cena"}, "Tome la cena", "aspirina > Adiro"},
        {{"Tome aspirina con agua"},
         {"Tome Adiro con vino"},
         {"la cena"},
         "la cena",
         "Tome aspirina con agua > Tome Adiro con vino"},
        {{"uno dos", "tres"}, {"uno DOS", "tres cuatro"}, {"uno dos"}, "uno DOS", "tres > tres cuatro"},
    };

    for (const auto& [heard, corrected, anew, becomes, lost] : cases) {
        TimecodedTranscript old = transcript_of(heard);
        for (std::size_t index = 0; index < heard.size(); ++index)
            if (corrected[index] != heard[index])
                old.segments[index] = with_text(std::move(old.segments[index]), corrected[index]);
        TimecodedTranscript now = transcript_of(anew);
        keep_corrections(old, now);
        EXPECT_EQ(texts_of(now), becomes);
        EXPECT_EQ(lost_in(now), lost);
        // And the one after that, too.
        TimecodedTranscript next = transcript_of(anew);
        keep_corrections(now, next);
        EXPECT_EQ(texts_of(next), becomes);
        EXPECT_EQ(lost_in(next), lost);
    }
}

TEST(Corrections, WhatWasUnderstoodOnceIsKnownWhenItIsMisheardAgain)
{
    const struct {
        std::string heard;
        std::string corrected;
        std::string misheard;
        std::string_view becomes;
    } cases[] = {
        {"El salbutanol abre los bronquios", "El salbutamol abre los bronquios",
         "El salmeterol abre los bronceos", "El salbutamol abre los bronceos"},
        // The same letters.
        {"Tome 25 miligramos", "Tome 2,5 miligramos", "Tome 25 miligramos", "Tome 2,5 miligramos"},
        {"Ellos si pueden", "Ellos sí pueden", "Ellos si pueden", "Ellos sí pueden"},
        // At the edge of a sentence, and where nothing was heard.
        {"Yo tome alcohol", "No tome alcohol", "Lo tome alcohol", "No tome alcohol"},
        {"El alcohol lo cura", "El alcohol no cura", "El alcohol cura", "El alcohol no cura"},
    };

    for (const auto& [heard, corrected, misheard, becomes] : cases) {
        TimecodedTranscript first = transcript_of({heard});
        first.segments[0] = with_text(std::move(first.segments[0]), corrected);
        TimecodedTranscript second = transcript_of({corrected});
        keep_corrections(first, second);
        EXPECT_FALSE(second.segments[0].edited);
        TimecodedTranscript third = transcript_of({misheard});
        keep_corrections(second, third);
        EXPECT_EQ(texts_of(third), becomes);
        EXPECT_EQ(lost_in(third), "");
    }
}

TEST(Corrections, AreDecidedWhollyWhereOnlyAPartIsMisheardAgain)
{
    TimecodedTranscript first = transcript_of({"Con apisaban lo hacen falta"});
    first.segments[0] = with_text(std::move(first.segments[0]), "Con apixabán no hacen falta");
    TimecodedTranscript second = transcript_of({"Con apixaban no hacen falta"});
    keep_corrections(first, second);
    EXPECT_EQ(texts_of(second), "Con apixabán no hacen falta");
    TimecodedTranscript third = transcript_of({"Con apixabán lo hacen falta"});
    keep_corrections(second, third);
    EXPECT_EQ(texts_of(third), "Con apixabán no hacen falta");
}

TEST(Corrections, FindTheBeginningOfASentenceThatWasNotHeard)
{
    TimecodedTranscript first = transcript_of({"Yo tome alcohol"});
    first.segments[0] = with_text(std::move(first.segments[0]), "No tome alcohol");
    TimecodedTranscript second = transcript_of({"Yo tome alcohol"});
    TranscriptSegment& sentence = second.segments[0];
    sentence.words.erase(sentence.words.begin());
    sentence.text = "tome alcohol";
    sentence.start_ns = sentence.words[0].start_ns += 30'000'000;
    keep_corrections(first, second);
    EXPECT_EQ(texts_of(second), "No tome alcohol");
}

TEST(Corrections, OfOldSentencesAreNamedWhereNobodyKnowsWhatWasHeard)
{
    TimecodedTranscript old = transcript_of({"Toma Adiro", "Y agua"});
    old.segments[0].edited = old.segments[1].edited = true;
    TimecodedTranscript now = transcript_of({"Toma a tiro", "y agua"});
    keep_corrections(old, now);
    EXPECT_EQ(texts_of(now), "Toma a tiro | y agua");
    EXPECT_EQ(lost_in(now), " > Toma Adiro");
}

}
