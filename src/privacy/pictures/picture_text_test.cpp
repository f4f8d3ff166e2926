/*
 * Checks the way from words to text and back on small pages made by hand: how rows and phrases
 * come about, how numbers of a second reading replace those of the first, what is taken from
 * Tesseract's table, and which matches are legible. Most pages go through arrange first, and some
 * texts through the real detector, so a change of its rules can show here too.
 */
#include "privacy/pictures/picture_text.h"

#include <gtest/gtest.h>

namespace vellamor::privacy
{

namespace
{

// The confidence of 90 is above what is_legible asks for; tests that need less set it afterwards.
ReadWord word(std::string text, double left, double top, double width, double height = 10)
{
    return {std::move(text), left, top, width, height, 90};
}

}

TEST(PictureText, StandsInRowsWhateverTheOrderOfItsLines)
{
    // A form in two columns, as Tesseract reads it: labels first, and the frames of fields as letters.
    const ReadPage page{
        .width = 1000,
        .height = 500,
        .lines = {{word("Apellidos", 10, 10, 60), word("NHC", 500, 11, 25)},
                  {word("|", 98, 4, 2, 40), word("García", 100, 9, 40), word("Gil", 145, 10, 15)},
                  {word("|458213", 600, 10, 45)},
                  {word("Unidad", 10, 30, 60)},
                  {word("HISTORIA", 700, 5, 200, 40)}}};
    // The first three lines differ by a unit or so in height and become one row, sorted from left
    // to right. The title is too high to join them and has its middle at 25, so it comes before
    // "Unidad" at 35.
    const PictureText picture = arrange(page);
    EXPECT_EQ(picture.text, "Apellidos\tGarcía Gil\tNHC\t458213\nHISTORIA\nUnidad");

    const auto phrases = phrases_of(picture, detect(picture.text));
    ASSERT_EQ(phrases.size(), 6);
    EXPECT_EQ(phrases[3].text, "458213");
    EXPECT_TRUE(phrases[3].is_sensitive);
    EXPECT_FALSE(phrases[5].is_sensitive);
    // "García" starts at 100 and "Gil" ends at 160 of 1000, so the phrase covers both.
    EXPECT_NEAR(phrases[1].rect.x, 0.1, 1e-9);
    EXPECT_NEAR(phrases[1].rect.w, 0.06, 1e-9);
}

TEST(PictureText, TakesNumbersFromAnotherReading)
{
    const ReadPage large{.width = 1000,
                         .height = 500,
                         .lines = {{word("Ana", 10, 10, 60, 20), word("Gil", 80, 10, 60, 20)},
                                   {word("DNI", 10, 50, 60, 20), word("123456782", 80, 50, 200, 20)}}};
    const ReadPage small{.width = 500,
                         .height = 250,
                         .lines = {{word("Ana", 5, 5, 30), word("Gi1", 40, 5, 30)},
                                   {word("DNI", 5, 25, 30), word("12345678Z", 40, 25, 100)}}};
    // Doubled, the number of the small page lies exactly on the misread one and replaces it. "Gi1"
    // has a single digit, fewer than the three needed, so "Gil" stays.
    EXPECT_EQ(arrange(with_numbers_of(large, small)).text, "Ana Gil\nDNI 12345678Z");
}

TEST(PictureText, NeedsAPage)
{
    EXPECT_FALSE(parse_tesseract_table("level\tpage_num\n"));
    // "poco" with 19.9 is dropped while "uno" with 20 is kept, without its trailing space, and the
    // blank word is left out. "uno" comes first because its block is numbered 1, though it stands
    // later in the table.
    const auto page = parse_tesseract_table("level\tpage_num\n"
                                            "1\t1\t0\t0\t0\t0\t0\t0\t640\t360\t-1\t\n"
                                            "5\t1\t2\t1\t1\t1\t10\t20\t30\t40\t19.9\tpoco\n"
                                            "5\t1\t2\t1\t1\t1\t10\t20\t30\t40\t96.5\tdos\n"
                                            "5\t1\t1\t1\t1\t1\t10\t20\t30\t40\t20\tuno \n"
                                            "5\t1\t1\t1\t1\t1\t10\t20\t30\t40\t96\t \n");
    ASSERT_EQ(page.value().lines.size(), 2);
    EXPECT_EQ(page->lines[0].at(0).text, "uno");
    EXPECT_EQ(page->lines[1].at(0).text, "dos");
}

TEST(PictureText, ANumberBehindItsLabelIsSomebodysHoweverHardToRead)
{
    const auto legible = [](const std::vector<ReadWord>& line) {
        const PictureText picture = arrange({.width = 1000, .height = 500, .lines = {line}});
        const auto matches = detect(picture.text);
        EXPECT_FALSE(matches.empty()) << picture.text;
        return std::ranges::any_of(matches,
                                   [&](const DetectorMatch& match) { return is_legible(picture, match); });
    };
    ReadWord number = word("16655764", 50, 10, 60);
    // Below the 70 asked of words, but eight digits are enough by themselves. The name further
    // down has no digits to help it.
    number.confidence = 62;
    EXPECT_TRUE(legible({word("DNI", 10, 10, 30), number}));
    ReadWord name = word("Rosario", 80, 10, 60);
    name.confidence = 25;
    EXPECT_FALSE(legible({word("Paciente:", 10, 10, 60), name}));
}

}
