#include "analysis/cloud/heard_words.h"

#include <gtest/gtest.h>

namespace vellamor::analysis::cloud
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;

Ranges ms(Ranges ranges)
{
    for (TimeRange& range : ranges)
        range = {range.start_ns * MILLISECOND, range.end_ns * MILLISECOND};
    return ranges;
}

std::string to_text(const Ranges& ranges)
{
    std::string text;
    for (const TimeRange& range : ranges)
        text += fmt::format("{}{}-{}", text.empty() ? "" : " ", range.start_ns / MILLISECOND,
                            range.end_ns / MILLISECOND);
    return text;
}

// "800-58600": what is heard, with "~" where it begins or ends in the middle of speech.
std::string to_text(const std::vector<Chunk>& chunks)
{
    std::string text;
    for (const Chunk& chunk : chunks)
        text += fmt::format("{}{}{}{}", text.empty() ? "" : " ", chunk.starts_in_speech ? "~" : "",
                            to_text(Ranges{chunk.range}), chunk.ends_in_speech ? "~" : "");
    return text;
}

std::string plan(const Ranges& speech, std::int64_t end_ms, std::int64_t longest_ms)
{
    return to_text(plan_chunks(ms(speech), end_ms * MILLISECOND, longest_ms * MILLISECOND));
}

// "a 0-100, b 100-200"
std::string to_text(const std::vector<Word>& words)
{
    std::string text;
    for (const Word& word : words)
        text += fmt::format("{}{} {}-{}", text.empty() ? "" : ", ", word.text, word.start_ns / MILLISECOND,
                            word.end_ns / MILLISECOND);
    return text;
}

HeardWords heard(std::string_view answer, const Ranges& speech, const Ranges& spans = {{0, 10'000}})
{
    const Ranges sent = ms(spans);
    return words_of({.chunk = {.range = {sent.front().start_ns, sent.back().end_ns}},
                     .spans = sent,
                     .answer = from_json<RelayTranscription>(answer)},
                    ms(speech));
}

}

TEST(CloudChunks, AreCutInPausesWhereThereAreAny)
{
    EXPECT_EQ(plan({}, 60'000, 60'000), "");
    EXPECT_EQ(plan({{1000, 2000}}, 60'000, 60'000), "800-2200");
    EXPECT_EQ(plan({{100, 2000}}, 2100, 60'000), "0-2100");
    // At the latest pause of 300 ms, and not at a shorter one.
    EXPECT_EQ(plan({{1000, 3000}, {3300, 5000}, {5299, 9000}}, 9500, 8000), "800-3150 3150-9200");
    // In the middle of speech, both sides hear a second more.
    EXPECT_EQ(plan({{1000, 14'000}}, 15'000, 8000), "800-8000~ ~6000-14000~ ~12000-14200");
    // Where nobody speaks there is no chunk.
    EXPECT_EQ(plan({{0, 1000}, {50'000, 51'000}}, 60'000, 8000), "0-1200 49800-51200");
}

TEST(CloudChunks, LeaveOutLongSilences)
{
    const Chunk chunk = {.range = {0, 9000 * MILLISECOND}};
    const Ranges speech = ms({{200, 2000}, {3199, 5000}, {6200, 8000}});
    EXPECT_EQ(to_text(spans_to_send(chunk, speech, 1200 * MILLISECOND)), "0-5180 6020-9000");
    EXPECT_EQ(to_text(spans_to_send(chunk, speech, 0)), "0-9000");
}

TEST(CloudChunks, AreHalvedAtThePauseNextToTheirMiddle)
{
    const Chunk chunk = {.range = {0, 60'000 * MILLISECOND}, .own = {0, 60'000 * MILLISECOND}};
    EXPECT_EQ(to_text(halves_of(chunk, ms({{0, 14'000}, {14'500, 25'000}, {25'500, 60'000}}))),
              "0-25250 25250-60000");
    EXPECT_EQ(to_text(halves_of(chunk, ms({{0, 14'000}, {14'500, 60'000}}))), "0-31000~ ~29000-60000");
    EXPECT_EQ(halves_of({.range = {0, 11'999 * MILLISECOND}}, {}).size(), 0);
}

TEST(CloudChunks, OnlyGoodTakesAreKept)
{
    const Ranges speech = ms({{0, 1000}, {2999, 4000}, {6000, 7000}});
    const auto kept = [&](std::vector<std::int64_t> marked) {
        for (std::int64_t& time : marked)
            time *= MILLISECOND;
        return to_text(good_takes(speech, marked).speech);
    };
    // Marked when it was over.
    EXPECT_EQ(kept({5999}), "0-1000 2999-4000");
    EXPECT_EQ(kept({6000}), "6000-7000");
    EXPECT_EQ(kept({}), to_text(speech));
    EXPECT_EQ(good_takes(speech, {-1}).takes, 0);
}

TEST(CloudWords, HaveTheTimesThatTheServiceTells)
{
    const HeardWords said = heard(
        R"({"segments":[{"text":" El señor — López, viene."}],"words":[{"word":"el","start":0,"end":0.5},
        {"word":"eh"},{"word":"senor","start":1,"end":2},{"word":"lopez","start":3,"end":4}]})",
        {}, {{0, 1000}, {5000, 8000}});
    EXPECT_FALSE(said.are_times_estimated);
    EXPECT_EQ(to_text(said.words), "El 0-500, señor — 5000-6000, López, 7000-8000, viene. 8000-8000");
    // What has little to do with the sentences tells nothing.
    EXPECT_TRUE(heard(R"({"segments":[{"text":"a b c","end":3}],"words":[{"word":"a"},{"word":"x"}]})", {})
                    .are_times_estimated);
}

TEST(CloudWords, ShareTheSpeechOfTheirSentence)
{
    const auto said = [](std::string_view answer, const Ranges& speech) {
        return to_text(heard(answer, speech).words);
    };
    EXPECT_EQ(said(R"({"segments":[{"start":0,"end":2,"text":"a extraordinario"}]})", {}),
              "a 0-133, extraordinario 133-2000");
    // Nobody is silent in the middle of a word.
    EXPECT_EQ(said(R"({"segments":[{"start":0,"end":4,"text":"aa bb cc"}]})", {{0, 1000}, {3000, 3500}}),
              "aa 0-500, bb 500-1000, cc 3000-3500");
    EXPECT_EQ(said(R"({"text":"uno dos"})", {}), "uno 0-5000, dos 5000-10000");
    EXPECT_EQ(said(R"({"text":" "})", {}), "");
    // Only the last of the sentences that are told too short may last to the end.
    EXPECT_EQ(said(R"({"segments":[{"start":1,"end":1,"text":"Sí."},{"start":2,"end":3,"text":"No."},
                    {"start":9,"end":9,"text":"Ya."}]})",
                   {}),
              "Sí. 1000-2000, No. 2000-3000, Ya. 9000-10000");
    // A service may tell anything.
    EXPECT_EQ(said(R"({"segments":[{"start":1e300,"end":-1e300,"text":"a"}]})", {}), "a 10000-10001");
}

}
