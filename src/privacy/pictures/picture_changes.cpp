/*
 * Notes for each picture which of its parts differ from the picture before, and answers from these
 * notes when a place changed. add compares with a copy of the last picture and appends one entry
 * each to times and changed, so pictures have to come in the order of their time. The questions
 * find a moment in times and walk from there through the pictures. Picture 0 has none before it,
 * so the searches that look back start from 1.
 */
#include "privacy/pictures/picture_changes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vellamor::privacy
{

namespace
{

// In pixels: as large as a letter.
constexpr int PART = 16;
// The mean difference of a part's pixels. Compression changes them less, another letter more.
constexpr int LEAST_DIFFERENCE = 6;

}

void PictureChanges::add(std::int64_t at_ns, const GreyPicture& picture)
{
    const bool is_new_size = picture.width != last.width || picture.height != last.height;
    // Rounded up, so that the pixels left at the edge get a part too: 1920×1080 gives 120 columns
    // and 68 rows.
    columns = (picture.width + PART - 1) / PART;
    rows = (picture.height + PART - 1) / PART;
    // With a new size there is nothing to compare with, so all parts count as changed. This is
    // also the case for the first picture.
    std::vector<bool> parts(static_cast<std::size_t>(columns) * rows, is_new_size);
    if (!is_new_size) {
        std::vector<int> differences(columns);
        for (int row = 0; row < rows; ++row) {
            std::ranges::fill(differences, 0);
            const int end = std::min((row + 1) * PART, picture.height);
            for (int y = row * PART; y < end; ++y) {
                const std::size_t line = static_cast<std::size_t>(y) * picture.width;
                // Without the unsigned type, brightness above 127 could count as negative and
                // distort the difference.
                const auto* const now = reinterpret_cast<const unsigned char*>(picture.pixels.data()) + line;
                const auto* const before = reinterpret_cast<const unsigned char*>(last.pixels.data()) + line;
                for (int column = 0; column < columns; ++column) {
                    const int right = std::min((column + 1) * PART, picture.width);
                    int difference = 0;
                    for (int x = column * PART; x < right; ++x)
                        difference += std::abs(now[x] - before[x]);
                    differences[column] += difference;
                }
            }
            // The sums are compared without dividing: a part has changed when its sum is above 6 ×
            // 256 = 1536.
            for (int column = 0; column < columns; ++column)
                parts[static_cast<std::size_t>(row) * columns + column] =
                    differences[column] > LEAST_DIFFERENCE * PART * PART;
        }
    }
    times.push_back(at_ns);
    changed.push_back(std::move(parts));
    last = picture;
}

bool PictureChanges::changes(const NormRect& place, std::size_t number) const
{
    // At 1920 pixels, 0.5 falls into part 60. A place that reaches to 1 would give 120 and is
    // brought back to 119, the last one.
    const auto part = [](double at, int pixels, int parts) {
        return std::clamp(static_cast<int>(at * pixels / PART), 0, parts - 1);
    };
    const int left = part(place.x, last.width, columns);
    const int right = part(place.x + place.w, last.width, columns);
    const int top = part(place.y, last.height, rows);
    const int bottom = part(place.y + place.h, last.height, rows);
    for (int row = top; row <= bottom; ++row)
        for (int column = left; column <= right; ++column)
            if (changed[number][static_cast<std::size_t>(row) * columns + column])
                return true;
    return false;
}

// The number of the first picture later than the moment, or the count of pictures when there is
// none.
std::size_t PictureChanges::next(std::int64_t at_ns) const
{
    return std::ranges::upper_bound(times, at_ns) - times.begin();
}

std::optional<TimeRange> PictureChanges::within(const NormRect& place, const TimeRange& time) const
{
    std::optional<TimeRange> found;
    // Looks at pictures after the start, up to and including the end. With pictures at 0, 40, 80
    // and 120, of which the last two changed, the answer is 40 to 120.
    for (std::size_t number = std::max<std::size_t>(next(time.start_ns), 1); number < next(time.end_ns);
         ++number)
        if (changes(place, number))
            found = TimeRange{found ? found->start_ns : times[number - 1], times[number]};
    return found;
}

std::optional<std::int64_t> PictureChanges::before(const NormRect& place, std::int64_t at_ns) const
{
    // The number is tested before it is lowered, so the search begins with the picture at the
    // moment or the last one before it, and ends with picture 1. With no such picture it doesn't
    // run at all.
    for (std::size_t number = next(at_ns); number-- > 1;)
        if (changes(place, number))
            return times[number - 1];
    return {};
}

std::optional<std::int64_t> PictureChanges::after(const NormRect& place, std::int64_t at_ns) const
{
    for (std::size_t number = next(at_ns); number < times.size(); ++number)
        if (changes(place, number))
            return times[number];
    return {};
}

}
