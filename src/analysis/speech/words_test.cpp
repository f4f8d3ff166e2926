/*
 * Checks each step from recognised words to segments on small lists made by hand. Words and times
 * are compared as one line of text in milliseconds, which `told` writes, so a failure shows the
 * whole list at once.
 */
#include "analysis/speech/words.h"

#include <gtest/gtest.h>

namespace vellamor::analysis
{

namespace
{

constexpr std::int64_t MS = 1'000'000;

// "hola 0-500 mundo 500-900", in milliseconds.
std::string told(const std::vector<Word>& words)
{
    std::string text;
    for (const Word& word : words)
        text += fmt::format("{}{} {}-{}", text.empty() ? "" : " ", word.text, word.start_ns / MS,
                            word.end_ns / MS);
    return text;
}

Word word(std::string text, std::int64_t start_ms, std::int64_t end_ms)
{
    return {.text = std::move(text), .start_ns = start_ms * MS, .end_ns = end_ms * MS, .confidence = 0.5F};
}

}

TEST(SpokenWords, AreOrderedAndStayInTheirSegments)
{
    const std::vector<AsrSegment> segments = {
        {.t0_ms = 1000,
         .t1_ms = 2000,
         .text = "Hola, señora.",
         .words = {{" Hola,", 0, 1500, 1.5F}, {" ", 1500, 1500, 1}, {"señora.", 1400, 2500, 0.5F}}},
        {.t0_ms = 3000, .t1_ms = 6000, .text = " uno dos tres "},
    };
    const auto words = to_words(segments);
    EXPECT_EQ(told(words), "Hola, 1000-1500 señora. 1500-2000 uno 3000-3923 dos 3923-4846 tres 4846-6000");
    EXPECT_EQ(words[0].confidence, 1);
    // From the segment without words: its times are shared out and not heard, so there is no
    // confidence.
    EXPECT_FALSE(words[2].confidence);
}

TEST(SpokenWords, CorrectionsKeepTheMarksAround)
{
    std::vector<Word> words = {word("(metformína),", 0, 1), word("y", 1, 2), word("—", 2, 3)};
    // " " has no letters and must not replace the "—". The last entry folds like the second and
    // comes too late.
    replace_words(words, {{" ", "nada"}, {"Metformina", "metformina sódica"}, {"metformina", "otra"}});
    EXPECT_EQ(told(words), "(metformina sódica), 0-1 y 1-2 — 2-3");
}

TEST(SpokenWords, GiveWayToSilences)
{
    // "antes" has 100 ms on both sides and keeps the first part, "después" has 100 before and 200
    // after. Of "casi" only 20 ms would remain, less than the 40 a part needs, and "dentro" lies
    // wholly in the silence, so both stay as they are.
    const struct {
        std::vector<Word> words;
        TimeRange silence;
        std::string fitted;
    } cases[] = {
        {{word("antes", 4900, 5600)}, {5000 * MS, 5500 * MS}, "antes 4900-5000"},
        {{word("después", 4900, 5600)}, {5000 * MS, 5400 * MS}, "después 5400-5600"},
        // What would remain is too short for a word.
        {{word("casi", 4980, 5200)}, {5000 * MS, 6000 * MS}, "casi 4980-5200"},
        {{word("dentro", 5100, 5200)}, {5000 * MS, 6000 * MS}, "dentro 5100-5200"},
        {{word("una", 0, 900), word("dos", 500, 1200)}, {2000 * MS, 3000 * MS}, "una 0-900 dos 900-1200"},
    };

    // Taken by value, since the words are changed in place and the cases are constant.
    for (auto [words, silence, fitted] : cases) {
        fit_to_silences(words, {&silence, 1});
        EXPECT_EQ(told(words), fitted);
    }
}

TEST(SpokenWords, BecomeSegmentsBySentencesAndPauses)
{
    const auto texts = [](std::vector<Word> words) {
        std::vector<std::string> texts;
        for (const TranscriptSegment& segment : to_segments(std::move(words)))
            texts.push_back(segment.text);
        return texts;
    };
    // "Sanz." ends a sentence, "Dr." and "Pues..." do not. From 4 to 1204 ms are exactly 1200,
    // which still joins; from 1205 to 2406 are 1201, which parts.
    EXPECT_EQ(texts({word("El", 0, 1), word("Dr.", 1, 2), word("Sanz.", 2, 3), word("Pues...", 3, 4),
                     word("sí", 1204, 1205), word("claro", 2406, 2407)}),
              (std::vector<std::string>{"El Dr. Sanz.", "Pues... sí", "claro"}));
    // Without pauses or sentence ends only the number of words cuts: 45, 45 and 10.
    EXPECT_EQ(to_segments(std::vector<Word>(100, word("a", 0, 0))).size(), 3);
}

}
