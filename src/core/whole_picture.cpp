/*
 * Tells from the structure of a PNG or JPEG whether its data stops early, and takes the animation
 * out of a PNG. For a PNG, the header gives the number of bytes that the rows need, and the joined
 * data chunks are unpacked until that number is reached. For a JPEG, the headers are stepped over
 * and the end mark is looked for in what follows. Checksums aren't compared, and other formats
 * pass.
 */
#include "core/whole_picture.h"

#include "core/error.h"

#include <boost/beast/zlib/inflate_stream.hpp>
#include <fmt/format.h>

#include <algorithm>
#include <span>
#include <vector>

namespace vellamor
{

namespace
{

using namespace std::string_view_literals;

constexpr std::string_view PNG = "\x89PNG\r\n\x1A\n"sv;
constexpr std::string_view JPEG = "\xFF\xD8"sv;
constexpr std::size_t PNG_HEADER = 13;

// Each row begins with a byte of its own. Interlaced pictures come in seven passes, from coarse to fine.
std::uint64_t size_of_rows(std::string_view header)
{
    // By the colour type of the PNG header: grey, none, RGB, palette, grey with alpha, none, RGBA.
    constexpr std::uint64_t CHANNELS[] = {1, 0, 3, 1, 2, 0, 4};

    struct Pass {
        std::uint64_t left, top, across, down;
    };

    static constexpr Pass WHOLE[] = {{0, 0, 1, 1}};
    static constexpr Pass INTERLACED[] = {{0, 0, 8, 8}, {4, 0, 8, 8}, {0, 4, 4, 8}, {2, 0, 4, 4},
                                          {0, 2, 2, 4}, {1, 0, 2, 2}, {0, 1, 1, 2}};
    const std::uint64_t width = big_endian(header.substr(0, 4));
    const std::uint64_t height = big_endian(header.substr(4, 4));
    const auto colours = static_cast<unsigned char>(header[9]);
    const std::uint64_t bits =
        static_cast<unsigned char>(header[8]) * (colours < std::size(CHANNELS) ? CHANNELS[colours] : 0);
    std::uint64_t size = 0;
    for (const auto& [left, top, across, down] :
         header[12] == 0 ? std::span<const Pass>(WHOLE) : std::span<const Pass>(INTERLACED)) {
        // Rounded up, as a pass takes a column even from an incomplete block. For a width of 3,
        // the first pass has (3 + 7 - 0) / 8 = 1 column and the second (3 + 7 - 4) / 8 = 0. Since
        // left is less than across, nothing falls below zero.
        const std::uint64_t columns = (width + across - 1 - left) / across;
        const std::uint64_t rows = (height + down - 1 - top) / down;
        // A pass without columns has no rows in the data, not even their first bytes. A plain
        // picture of 3 by 3 grey pixels with 8 bits needs 3 * (1 + 3) = 12 bytes.
        if (columns > 0)
            size += rows * (1 + (columns * bits + 7) / 8);
    }
    return size;
}

bool unpacks_to(std::string_view packed, std::uint64_t wanted)
{
    // The stream takes bare deflate data, without the two bytes that zlib puts before it.
    constexpr std::size_t STREAM_HEADER = 2;
    packed.remove_prefix(std::min(STREAM_HEADER, packed.size()));
    boost::beast::zlib::inflate_stream stream;
    boost::beast::zlib::z_params work;
    work.next_in = packed.data();
    work.avail_in = packed.size();
    std::vector<char> rows(1 << 16);
    std::uint64_t size = 0;
    // The same buffer is filled again and again, since just the count matters. Missing input,
    // damage and the proper end of the data all set the error code and so end the loop.
    for (boost::system::error_code end; size < wanted && !end;) {
        work.next_out = rows.data();
        work.avail_out = rows.size();
        stream.write(work, boost::beast::zlib::Flush::sync, end);
        size += rows.size() - work.avail_out;
    }
    return size >= wanted;
}

// Views into the picture, which has to outlive them.
struct Chunk {
    std::string_view kind;
    std::string_view contents;
    // With its length before and its sum behind it.
    std::string_view whole;
};

std::vector<Chunk> chunks_of(std::string_view png)
{
    // Four bytes each for the length, the kind and the sum.
    constexpr std::size_t AROUND_CHUNK = 12;
    std::vector<Chunk> chunks;
    for (std::string_view rest = png.substr(PNG.size()); rest.size() >= AROUND_CHUNK;) {
        const std::size_t length = big_endian(rest.substr(0, 4));
        // substr() stops at the end of the picture. If a chunk claims 14 bytes of contents but 20
        // bytes are left, whole has 20 instead of 26, and the loop ends.
        chunks.push_back({rest.substr(4, 4), rest.substr(8, length), rest.substr(0, AROUND_CHUNK + length)});
        rest.remove_prefix(chunks.back().whole.size());
    }
    return chunks;
}

bool is_whole_png(std::string_view picture)
{
    std::string_view header;
    std::string packed;
    for (const auto& [kind, contents, whole] : chunks_of(picture)) {
        if (kind == "IHDR")
            header = contents;
        else if (kind == "IDAT")
            packed += contents;
    }
    // Without data or a complete header there is nothing to measure by, and the picture passes.
    return packed.empty() || header.size() < PNG_HEADER || unpacks_to(packed, size_of_rows(header));
}

// Its data begins after the last header. No byte but 00 and the mark of a restart follows FF in there.
bool is_whole_jpeg(std::string_view picture)
{
    constexpr std::string_view DATA = "\xFF\xDA"sv;
    constexpr std::string_view END = "\xFF\xD9"sv;
    std::string_view rest = picture.substr(JPEG.size());
    while (rest.size() >= 4 && rest[0] == '\xFF' && !rest.starts_with(DATA)) {
        // The length counts its own two bytes but not the mark before it, hence the 2 added.
        // Stepping over whole headers keeps the end mark of a small picture inside one from being
        // taken for that of the photo.
        const bool is_padding = rest[1] == '\xFF';
        rest.remove_prefix(
            is_padding ? 1 : std::min<std::size_t>(rest.size(), 2 + big_endian(rest.substr(2, 2))));
    }
    return !rest.starts_with(DATA) || rest.find(END) != rest.npos;
}

}

std::uint32_t big_endian(std::string_view bytes)
{
    std::uint32_t value = 0;
    // The bytes 01 02 give 258. Without the cast, a byte from 80 on could count as negative and
    // spoil the higher bits.
    for (const char byte : bytes)
        value = value << 8 | static_cast<unsigned char>(byte);
    return value;
}

std::string still_picture(std::string_view picture)
{
    constexpr std::string_view MOVING[] = {"acTL", "fcTL", "fdAT"};
    if (!picture.starts_with(PNG))
        return std::string(picture);
    std::string still(PNG);
    // The other chunks are copied along with their sums, so none has to be worked out anew.
    for (const Chunk& chunk : chunks_of(picture))
        if (std::ranges::find(MOVING, chunk.kind) == std::end(MOVING))
            still += chunk.whole;
    return still;
}

void require_whole_picture(std::string_view picture)
{
    const bool is_png = picture.starts_with(PNG);
    if (is_png ? is_whole_png(picture) : !picture.starts_with(JPEG) || is_whole_jpeg(picture))
        return;
    throw AppError::invalid_input(
        fmt::format("El archivo {} está dañado o incompleto.", is_png ? "PNG" : "JPEG"))
        .with_recovery("Vuelve a copiarlo o a exportarlo e impórtalo de nuevo.");
}

}
