#include "core/capitals.h"
#include "core/text.h"

#include "core/files.h"
#include "core/json.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(Text, CapitalsLeaveAUnitThatWouldBeAnother)
{
    EXPECT_EQ(text::in_capitals("toma 5 µg/día y 2μl más"), "TOMA 5 µg/DÍA Y 2μl MÁS");
}

TEST(Text, WhiteSpaceIsThatOfUnicode)
{
    EXPECT_EQ(text::trim("\u00A0\u2003 ¿Qué?\t hay\n"), "¿Qué?\t hay");
    EXPECT_EQ(text::trim(" \n"), "");
}

// The page counts the words of a script too, and its tests read the same cases.
TEST(Text, WordsAreSplitAsInThePage)
{
    const Json cases = parse_json(read_file("src/core/split_cases.json"));
    for (const Json& wanted : cases.as_array()) {
        std::vector<std::string> words;
        for (const auto word : text::split_white_space(std::string_view(wanted.at("text").as_string())))
            words.emplace_back(word);
        EXPECT_EQ(words, from_value<std::vector<std::string>>(wanted.at("words"))) << to_json(wanted);
    }
}

TEST(Text, PhrasesAreWholeWords)
{
    for (const std::string_view phrase : {"sin", "no hay", "hay", "sin no"})
        EXPECT_TRUE(text::has_phrase("sin no hay", phrase)) << phrase;
    for (const std::string_view phrase : {"si", "in", "o hay", "sin n", "hay hay", ""})
        EXPECT_FALSE(text::has_phrase("sin no hay", phrase)) << phrase;
    EXPECT_TRUE(text::has_phrase("sino no", "no"));
    EXPECT_FALSE(text::has_phrase("", ""));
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
    EXPECT_NE(text::without_marks("≠"), "=");
    EXPECT_EQ(text::lower("ÁRBOL ΟΔΟΣ İ"), "árbol οδος i̇");
}

}
