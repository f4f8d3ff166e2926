#include "core/pattern.h"

#include "core/error.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(Pattern, SearchThatCannotBeFinishedIsNoAnswer)
{
    const Pattern explosive(R"( ^ (?: a+ )+ $ )");
    EXPECT_TRUE(explosive.occurs_in("aaaa"));
    EXPECT_THROW(explosive.occurs_in(std::string(60, 'a') + "b"), AppError);
}

TEST(Pattern, FindsAroundBytesThatAreNoText)
{
    const Pattern word(R"( \b \p{L}+ \b )");
    const std::string text = "año\xFF\xC3 niña";
    const auto matches = word.find_all(text);
    ASSERT_EQ(matches.size(), 2);
    EXPECT_EQ(matches[0][0].of(text), "año");
    EXPECT_EQ(matches[1][0].of(text), "niña");
}

}
