/*
 * Checks with tiny pictures that missing data is noticed, and that an animated PNG comes back as
 * the still one it was made from.
 */
#include "core/whole_picture.h"

#include "core/base64.h"
#include "core/error.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(WholePicture, LacksNoRows)
{
    using namespace std::string_literals;
    // All of 3 by 3 pixels; the second is interlaced, and the third ends properly after two rows.
    const std::string whole = decode_content(
        "iVBORw0KGgoAAAANSUhEUgAAAAMAAAADCAAAAABzQ+pjAAAADklEQVR4nGNgZGJmgGIAAHIAE3UtoRMAAAAASUVORK5CYII=");
    const std::string interlaced =
        decode_content("iVBORw0KGgoAAAANSUhEUgAAAAMAAAADCAAAAAEERNr1AAAAEElEQVR4nGNoYABCMAGkGgAfjwSBEPejegAAA"
                       "ABJRU5ErkJggg==");
    const std::string short_of_rows = decode_content(
        "iVBORw0KGgoAAAANSUhEUgAAAAMAAAADCAAAAABzQ+pjAAAADklEQVR4nGNgZGJmAGIAADQADXMjh/AAAAAASUVORK5CYII=");
    // Phones put a small picture before the picture itself.
    const std::string photo = "\xFF\xD8\xFF\xE1\0\x06\xFF\xDA\xFF\xD9\xFF\xFF\xDA\0\x02pixels\xFF\0\xFF\xD9"s;
    for (const std::string& picture : {whole, interlaced, photo, "<svg/>"s})
        EXPECT_NO_THROW(require_whole_picture(picture));
    // The signature and the header chunk take 8 + 25 bytes, and the length and kind of the data
    // chunk 8 more, which leaves 5 bytes of packed rows.
    constexpr std::size_t WITHIN_ROWS = 46;
    // The cut photo still has the end mark within its small picture, which must not count.
    for (const std::string& picture : {whole.substr(0, WITHIN_ROWS), interlaced.substr(0, WITHIN_ROWS),
                                       short_of_rows, photo.substr(0, photo.size() - 2)})
        EXPECT_THROW(require_whole_picture(picture), AppError);

    constexpr std::size_t BEHIND_HEADER = 33;
    std::string moving = whole;
    // The last 12 bytes are the empty closing chunk. The made-up sums do no harm, as
    // still_picture() doesn't compare them.
    moving.insert(moving.size() - 12, "\0\0\0\3fdATabcsums"s);
    moving.insert(BEHIND_HEADER, "\0\0\0\1acTLasums"s);
    EXPECT_EQ(still_picture(moving), whole);
    EXPECT_EQ(still_picture(photo), photo);
}

}
