/*
 * Checks where a segment is divided at its pauses and which times the parts get. The segments are
 * built from a line of words with bars for silence, and the parts are joined with slashes, so that
 * each case compares two readable strings.
 */
#include "core/text.h"
#include "domain/spanish/spoken/pauses.h"

#include <gtest/gtest.h>

namespace vellamor::spoken
{

namespace
{

constexpr std::int64_t TENTH = 100'000'000;

// Each "|" is a pause of half a second, each word lasts as long.
TranscriptSegment segment_of(std::string_view said)
{
    TranscriptSegment segment = {
        .id = "f1", .start_ns = 0, .end_ns = 0, .text = {}, .words = {}, .speaker = {}};
    std::int64_t now = TENTH;
    for (const std::string_view word : text::split_white_space(said)) {
        if (word != "|") {
            segment.words.push_back({std::string(word), now, now + 5 * TENTH, {}});
            segment.text.append(segment.text.empty() ? "" : " ").append(word);
        }
        // A bar moves the time on without adding a word. The gap is then exactly half a second,
        // the least that divides.
        now += 5 * TENTH;
    }
    // The segment reaches a tenth of a second beyond its words on both sides, so its edges can be
    // told from theirs.
    segment.end_ns = now + TENTH;
    return segment;
}

std::string divided(const TranscriptSegment& segment)
{
    std::string texts;
    for (const TranscriptSegment& part : divide_at_pauses(segment))
        texts.append(texts.empty() ? "" : " / ").append(part.text);
    return texts;
}

}

TEST(Pauses, DivideWhatHasNoFullStop)
{
    // In the second case the first pause comes after only three words, and the next one behind
    // "las". In the third, one follows "la" and the other leaves just two words. In the last two,
    // a single full stop, wherever it stands, keeps the segment whole.
    const std::pair<std::string, std::string> cases[] = {
        {"la gripe dura una semana | los antibióticos no la curan",
         "la gripe dura una semana / los antibióticos no la curan"},
        {"la vitamina D | no reduce las | caídas en los mayores",
         "la vitamina D no reduce las caídas en los mayores"},
        {"los antibióticos no curan la | gripe ni los catarros | y punto",
         "los antibióticos no curan la gripe ni los catarros y punto"},
        {"La gripe dura una semana. | Los antibióticos no la curan",
         "La gripe dura una semana. Los antibióticos no la curan"},
        {"La gripe | dura siempre una semana | según los datos recientes.",
         "La gripe dura siempre una semana según los datos recientes."},
    };
    for (const auto& [said, expected] : cases)
        EXPECT_EQ(divided(segment_of(said)), expected);
}

TEST(Pauses, PartsShareTheTimeOfTheirSegment)
{
    const TranscriptSegment segment = segment_of("la gripe dura una semana | los antibióticos no la curan");
    const auto parts = divide_at_pauses(segment);
    ASSERT_EQ(parts.size(), 2);
    // The outer times are those of the segment, the inner ones those of the words beside the
    // pause, the fifth and the sixth.
    EXPECT_EQ(parts[0].start_ns, segment.start_ns);
    EXPECT_EQ(parts[0].end_ns, segment.words[4].end_ns);
    EXPECT_EQ(parts[1].start_ns, segment.words[5].start_ns);
    EXPECT_EQ(parts[1].end_ns, segment.end_ns);
    EXPECT_EQ(parts[1].id, segment.id);

    // Corrected by hand, it has no words, and nobody knows where its pauses are.
    TranscriptSegment corrected = segment;
    corrected.words.clear();
    // No words are fewer than two shortest parts, so the segment comes back before any word is
    // read.
    EXPECT_EQ(divided(corrected), corrected.text);
}

}
