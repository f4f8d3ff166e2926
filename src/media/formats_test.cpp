#include "core/files.h"
#include "core/json.h"
#include "media/formats.h"

#include <gtest/gtest.h>

namespace vellamor::media
{

// The page's tests read the same cases.
TEST(Formats, AreThoseOfThePage)
{
    const Json cases = parse_json(read_file("src/media/format_cases.json"));
    for (const Json& wanted : cases.as_array()) {
        const Format& format = format_of(from_value<AspectPreset>(wanted.at("aspect")));
        EXPECT_EQ(format.ratio(), from_value<std::string>(wanted.at("ratio")));
        EXPECT_EQ(format.width, from_value<std::uint32_t>(wanted.at("width"))) << format.name;
        EXPECT_EQ(format.height, from_value<std::uint32_t>(wanted.at("height"))) << format.name;
    }
}

}
