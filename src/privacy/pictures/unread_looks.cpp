#include "privacy/pictures/unread_looks.h"

#include <algorithm>
#include <cstdlib>

namespace vellamor::privacy
{

namespace
{

// In pixels: as large as a letter.
constexpr int PART = 16;
// The mean difference of a part's pixels. Compression changes them less, another letter more.
constexpr int LEAST_DIFFERENCE = 6;
// Between the darkest and the lightest pixel: plain ground holds no letters.
constexpr int LEAST_CONTRAST = 42;
// What is seen for a shorter time, nobody can read either.
constexpr std::int64_t SHORTEST_NS = 240'000'000;
// Side by side: shorter than any name or number.
constexpr int FEWEST_PARTS = 4;

const unsigned char* line_of(const GreyPicture& picture, int y)
{
    return reinterpret_cast<const unsigned char*>(picture.pixels.data()) + std::ptrdiff_t{y} * picture.width;
}

}

bool UnreadLooks::vanish(std::int64_t at_ns, const GreyPicture& picture)
{
    if (picture.width != looks.width || picture.height != looks.height) {
        columns = picture.width / PART;
        rows = picture.height / PART;
        parts.assign(static_cast<std::size_t>(columns) * rows, {});
        looks = picture;
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
                begin(at_ns, picture, column, row);
        return false;
    }
    std::vector<bool> lost(parts.size());
    std::vector<int> differences(columns);
    for (int row = 0; row < rows; ++row) {
        std::ranges::fill(differences, 0);
        for (int y = row * PART; y < (row + 1) * PART; ++y) {
            const unsigned char* const now = line_of(picture, y);
            const unsigned char* const before = line_of(looks, y);
            for (int column = 0; column < columns; ++column) {
                int difference = 0;
                for (int x = column * PART; x < (column + 1) * PART; ++x)
                    difference += std::abs(now[x] - before[x]);
                differences[column] += difference;
            }
        }
        for (int column = 0; column < columns; ++column) {
            if (differences[column] <= LEAST_DIFFERENCE * PART * PART)
                continue;
            const std::size_t number = static_cast<std::size_t>(row) * columns + column;
            const Part& part = parts[number];
            lost[number] = !part.is_read && part.has_letters && at_ns - part.since_ns >= SHORTEST_NS;
            begin(at_ns, picture, column, row);
        }
    }
    if (!stand_in_a_row(lost))
        return false;
    // With the picture before this one, all that it still shows is read.
    for (Part& part : parts)
        part.is_read |= part.since_ns < at_ns;
    return true;
}

void UnreadLooks::note_reading()
{
    for (Part& part : parts)
        part.is_read = true;
}

bool UnreadLooks::are_left() const
{
    std::vector<bool> left(parts.size());
    for (std::size_t number = 0; number < parts.size(); ++number)
        left[number] = !parts[number].is_read && parts[number].has_letters;
    return stand_in_a_row(left);
}

bool UnreadLooks::stand_in_a_row(const std::vector<bool>& wanted) const
{
    int length = 0;
    for (std::size_t number = 0; number < wanted.size(); ++number) {
        if (number % static_cast<std::size_t>(columns) == 0)
            length = 0;
        length = wanted[number] ? length + 1 : 0;
        if (length >= FEWEST_PARTS)
            return true;
    }
    return false;
}

void UnreadLooks::begin(std::int64_t at_ns, const GreyPicture& picture, int column, int row)
{
    unsigned char darkest = 255;
    unsigned char lightest = 0;
    for (int y = row * PART; y < (row + 1) * PART; ++y) {
        const unsigned char* const line = line_of(picture, y) + std::ptrdiff_t{column} * PART;
        const auto [least, most] = std::minmax_element(line, line + PART);
        darkest = std::min(darkest, *least);
        lightest = std::max(lightest, *most);
        std::copy_n(line, PART, looks.pixels.data() + std::ptrdiff_t{y} * looks.width + column * PART);
    }
    parts[static_cast<std::size_t>(row) * columns + column] = {at_ns, false,
                                                               lightest - darkest >= LEAST_CONTRAST};
}

}
