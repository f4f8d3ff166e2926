#include "editorial/publications/measuring.h"

#include "core/files.h"
#include "core/json.h"
#include "editorial/publications/units.h"

#include <boost/json.hpp>
#include <gtest/gtest.h>

namespace vellamor::editorial
{

namespace
{

// What the page's tests read too.
const Json& cases()
{
    static const Json read = parse_json(read_file("src/editorial/publications/measuring_cases.json"));
    return read;
}

JudgedText judged_text(const Json& test)
{
    Json text = test.at("more");
    const std::string_view rules = test.at("rules").as_string();
    text.as_object()["rules"] = cases().at("rules").at(rules);
    text.as_object()["units"] = test.at("units");
    text.as_object()["companions"] = test.at("companions");
    return from_value<JudgedText>(text);
}

// Blocks as [label, unit, heading, text, characters, limit]; what the limit says of them follows.
Json summary(const PublicationCheck& check)
{
    boost::json::array blocks;
    for (const MeasuredBlock& block : check.items) {
        EXPECT_EQ(block.over, block.limit > 0 && block.chars > block.limit);
        EXPECT_EQ(block.kind == MeasuredBlockKind::CONTENT, block.unit_id || check.items.size() == 1);
        const auto or_null = [](const auto& text) { return text ? Json(*text) : Json(); };
        blocks.push_back({block.label, or_null(block.unit_id), or_null(block.heading), block.text,
                          block.chars, block.limit});
    }
    boost::json::array warnings;
    for (const PublicationCheckItem& warning : check.warnings)
        warnings.emplace_back(warning.code + (warning.unit_id ? " " + *warning.unit_id : "") +
                              (warning.blocking ? " !" : ""));
    return {{"blocks", blocks},
            {"characters", check.body_chars},
            {"words", check.words},
            {"hashtags", boost::json::value_from(check.hashtags)},
            {"warnings", warnings}};
}

TEST(PublicationText, TextIsMeasuredAndJudgedAsItWouldGoOut)
{
    for (const Json& test : cases().at("cases").as_array())
        EXPECT_EQ(boost::json::serialize(summary(check_publication(judged_text(test)))),
                  boost::json::serialize(test.at("expected")))
            << test.at("name");
}

}

}
