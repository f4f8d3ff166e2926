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

// Whoever is asked much knows where its matches can begin, and finds the same.
TEST(Pattern, FindsTheSameHoweverMuchItHasSearched)
{
    const std::string text =
        "Ana, su hija, y Ñico; la ñu. hijastra _hija 3hija HIJO; ¿ña? 12 de mayo, 1/2/1950\n"
        "x12 a\u0301 señora\xFF hija \xC3ñ €5 ’hijo’ y de hijos\nDon Ñato: el 7-8-1949.";
    const std::string expressions[] = {
        R"( (?i) \b (?: hij[oa]s? | ñ\pL+ ) \b )",
        R"( (?i) hij[oa] )",
        R"( (?<! [\pL\d] ) \d{1,2} [/-] \d [/-] \d{4} \b )",
        R"( (?<= su\ ) \pL+ )",
        R"( (?m) ^ \pL+ )",
        R"( ^ Ana | [’€] \w+ )",
        R"( \B a )",
        R"( [^,.;\s]+ ; | \p{Lu} \p{Ll}+ )",
        R"( ,? \h* y \b )",
        R"( \pL+ (?= ; ) | \s+ $ )",
        R"( \b [;’] )",
    };
    for (const std::string& expression : expressions) {
        const Pattern pattern(expression);
        const auto first = pattern.find_all(text);
        EXPECT_FALSE(first.empty()) << expression;
        for (std::size_t searched = 0; searched < 200'000; searched += text.size())
            pattern.occurs_in(text);
        pattern.occurs_in(std::string(200'000, '.'));
        EXPECT_EQ(pattern.find_all(text), first) << expression;
    }
}

}
