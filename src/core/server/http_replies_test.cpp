/*
 * Checks the reading of Range headers and the choice of content types against tables of inputs,
 * without a server or any file. Each failure prints the input that caused it.
 */
#include "core/server/http_replies.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(HttpReplies, RangesOfAFile)
{
    // A row without a size of its own is about a file of 1000 bytes, whose last position is 999.
    // An empty range means that the header must be refused.
    const struct {
        const char* header;
        std::optional<ByteRange> range;
        std::uint64_t size = 1000;
    } cases[] = {
        {"bytes=0-499", ByteRange{0, 499}},
        {"bytes=500-", ByteRange{500, 999}},
        {"bytes=-100", ByteRange{900, 999}},
        {"bytes=-2000", ByteRange{0, 999}},
        {"bytes=900-5000", ByteRange{900, 999}},
        {"bytes=+10-+20", ByteRange{10, 20}},
        {"bytes=1000-", {}},
        {"bytes=5-4", {}},
        {"bytes=0-1,5-6", {}},
        {"bytes= 0-1", {}},
        {"items=0-1", {}},
        {"bytes=-0", {}},
        {"bytes=-", {}},
        {"bytes=10", {}},
        {"bytes=0-18446744073709551616", {}},
        {"", {}},
        {"bytes=0-", {}, 0},
        {"bytes=-5", {}, 0},
    };

    for (const auto& [header, expected, size] : cases) {
        const auto range = parse_range(header, size);
        // Ends the whole test on a mismatch, so that the positions below are read only when both
        // sides have them.
        ASSERT_EQ(range.has_value(), expected.has_value()) << header;
        if (range) {
            EXPECT_EQ(range->first, expected->first) << header;
            EXPECT_EQ(range->last, expected->last) << header;
        }
    }
}

TEST(HttpReplies, ContentTypeFollowsTheExtension)
{
    EXPECT_EQ(content_type_for("/a/CLIP.MP4"), "video/mp4");
    EXPECT_EQ(content_type_for("notas.srt"), "text/plain; charset=utf-8");
    // A dot in a folder's name, a name that is only ".mp4" and a bare final dot give no known
    // extension.
    for (const char* path : {"/a.mp4/b", ".mp4", "clip.", "..", ""})
        EXPECT_EQ(content_type_for(path), "application/octet-stream") << path;
}

}
