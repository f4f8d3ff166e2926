#include "core/text.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(Text, WhiteSpaceIsThatOfUnicode)
{
    EXPECT_EQ(text::trim("\u00A0\u2003 ¿Qué?\t hay\n"), "¿Qué?\t hay");
    EXPECT_EQ(text::trim(" \n"), "");
    EXPECT_EQ(text::join(text::split_white_space("  a\u2003b\n c "), " "), "a b c");
}

TEST(Text, CharactersAreCodePoints)
{
    EXPECT_EQ(text::length("añ👩‍⚕️"), 6);
    EXPECT_EQ(text::first_characters("año", 2), "añ");
    EXPECT_EQ(text::first_characters("año", 9), "año");
    EXPECT_EQ(text::from_characters(text::to_characters("a\xFFñ")), "a\uFFFDñ");
}

TEST(Text, WordsAreRunsOfLettersAndNumbers)
{
    EXPECT_EQ(text::words("¿El 5,2 % de niños/as?"),
              (std::vector<std::string_view>{"El", "5", "2", "de", "niños", "as"}));
    EXPECT_TRUE(text::words("¡…!").empty());
}

TEST(Text, FoldingKeepsLettersAndDropsMarks)
{
    EXPECT_EQ(text::without_marks("Öptico Ñandú ﬁn"), "Optico Nandu ﬁn");
    EXPECT_EQ(text::lower("ÁRBOL ΟΔΟΣ İ"), "árbol οδος i̇");
}

}
