#include "domain/merge.h"

#include "core/files.h"

#include <boost/json.hpp>
#include <gtest/gtest.h>

namespace vellamor
{

TEST(Merge, PutsTogetherWhatTwoHaveChanged)
{
    const Json cases = parse_json(read_file("src/domain/merge_cases.json"));
    for (const Json& one : cases.as_array()) {
        boost::json::array lost;
        const Json merged = merge_changes(one.at("before"), one.at("mine"), one.at("theirs"),
                                          {.on_loss = [&](const Json& theirs) { lost.push_back(theirs); }});
        EXPECT_EQ(merged, one.at("merged")) << one.at("name");
        const Json* expected = one.as_object().if_contains("lost");
        EXPECT_EQ(Json(lost), expected ? *expected : Json(boost::json::array())) << one.at("name");
    }
}

}
