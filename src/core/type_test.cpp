#include "core/describe.h"
#include "core/json.h"

#include <gtest/gtest.h>

#include <cmath>

namespace vellamor
{

namespace
{

CHOICE(Ratio, (WIDE, "16:9"), SQUARE)

struct Text {
    std::uint32_t start = 0;
};
RECORD(Text, start)

struct Frame {
    std::string track;
    std::vector<Text> texts;
};
RECORD(Frame, track, texts)

struct Nothing {
};
RECORD(Nothing)

VARIANT(Place, "kind", (TEXT, Text), (FRAME, Frame), (NOTHING, Nothing))

struct Sample {
    std::string id;
    Ratio ratio = Ratio::WIDE;
    double size = 0.5;
    bool class_ = false;
    std::optional<std::string> note;
    std::optional<std::string> hint;
    std::map<std::string, std::int64_t> counts;
    Place place;
    Json free;
    std::pair<std::string, Ratio> pair;
};
RECORD(Sample, id, ratio, DEFAULTED(size), class_, note, LEFT_OUT(hint), DEFAULTED(counts), place, free, pair)

const std::string WHOLE =
    R"({"id":"ñ\"\n","ratio":"16:9","size":0.7,"class":true,"note":null,"counts":{"a":1,"b":-2},)"
    R"("place":{"kind":"FRAME","track":"t","texts":[{"start":3}]},"free":{"x":[30.0,1]},)"
    R"("pair":["h","SQUARE"]})";

std::string failure_of(const std::string& text)
{
    try {
        from_json<Sample>(text);
    } catch (const JsonError& error) {
        return error.what();
    }
    return "";
}

std::string replaced(std::string text, std::string_view old, std::string_view with)
{
    return text.replace(text.find(old), old.size(), with);
}

}

TEST(Json, RecordComesBackAsItWasWritten)
{
    EXPECT_EQ(to_json(from_json<Sample>(WHOLE)), WHOLE);
}

TEST(Json, AbsentMembersTakeTheirDefault)
{
    const auto sample = from_json<Sample>(
        R"({"pair":["h","16:9"],"free":null,"place":{"kind":"NOTHING"},"unknown":{"a":1},"class":false,"ratio":"SQUARE","id":"x"})");
    EXPECT_EQ(to_json(sample),
              R"({"id":"x","ratio":"SQUARE","size":0.5,"class":false,"note":null,"counts":{},)"
              R"("place":{"kind":"NOTHING"},"free":null,"pair":["h","16:9"]})");
}

TEST(Json, FailuresSayWhatAndWhereButNeverTheValue)
{
    const struct {
        std::string_view old;
        std::string_view with;
        std::string_view message;
    } cases[] = {
        {R"("id":"ñ\"\n",)", "", "missing field `id`"},
        {R"("ñ\"\n")", "5", "invalid type: integer, expected string in `id`"},
        {"0.7", "null", "invalid type: null, expected number in `size`"},
        {"0.7", "1e400", "invalid value: number out of range in `size`"},
        {R"("16:9")", R"("secret")", "unknown variant, expected one of `16:9`, `SQUARE` in `ratio`"},
        {R"("kind":"FRAME",)", "", "missing field `kind` in `place`"},
        {"FRAME", "secret", "unknown variant, expected one of `TEXT`, `FRAME`, `NOTHING` in `place`"},
        {R"("start":3)", R"("start":-3)",
         "invalid value: integer out of range, expected 0 to 4294967295 in `place.texts[0].start`"},
        {R"("start":3)", R"("start":3.5)",
         "invalid type: fraction, expected integer in `place.texts[0].start`"},
    };

    for (const auto& [old, with, message] : cases)
        EXPECT_EQ(failure_of(replaced(WHOLE, old, with)), message);
}

TEST(Json, ReaderTakesOneValueOfLimitedDepth)
{
    EXPECT_NO_THROW(parse_json(" [1] \n"));
    EXPECT_THROW(parse_json("[1] 2"), JsonError);
    EXPECT_THROW(parse_json(""), JsonError);
    EXPECT_NO_THROW(parse_json(std::string(127, '[') + std::string(127, ']')));
    EXPECT_THROW(parse_json(std::string(128, '[') + std::string(128, ']')), JsonError);
}

TEST(Json, NumbersAreWrittenShortAndPlain)
{
    const std::pair<double, std::string> cases[] = {{0.7, "0.7"},           {30, "30.0"},
                                                    {-0.00025, "-0.00025"}, {1234567.5, "1234567.5"},
                                                    {1e22, "1e+22"},        {NAN, "null"}};
    for (const auto& [number, text] : cases)
        EXPECT_EQ(to_json(number), text);
    EXPECT_EQ(to_json(0.93F), "0.93");
    EXPECT_EQ(from_json<float>("0.93"), 0.93F);
    EXPECT_EQ(from_json<double>("0.052240740740740636"), 0.052240740740740636);
    EXPECT_THROW(from_json<float>("1e39"), JsonError);
    EXPECT_EQ(to_json(INT64_MIN), "-9223372036854775808");
}

TEST(Json, BytesThatAreNoUtf8DoNotSpoilTheText)
{
    EXPECT_EQ(to_json(std::string("a\xFF\xC3z\x01")), "\"a\xEF\xBF\xBD\xEF\xBF\xBDz\\u0001\"");
}

TEST(Json, SortedTextDoesNotDependOnTheOrderOfMembers)
{
    EXPECT_EQ(to_sorted_json(parse_json(R"({"b":[{"d":1,"c":2}],"a":0})")), R"({"a":0,"b":[{"c":2,"d":1}]})");
}

TEST(Json, IndentedTextKeepsOrderAndStrings)
{
    EXPECT_EQ(indented(R"({"b":[1,{"a":"x,{\"\\"}],"c":[],"d":{}})"), R"({
  "b": [
    1,
    {
      "a": "x,{\"\\"
    }
  ],
  "c": [],
  "d": {}
})");
}

}
