#include "privacy/pictures/prepared_picture.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>
#include <vector>

namespace vellamor::privacy
{

namespace
{

constexpr std::size_t SHADES = 8;
constexpr int SHADE = 256 / SHADES;
using Shades = std::array<int, SHADES>;

// How far each pixel differs from the ground on which it lies, as dark on white: so letters in a title bar
// are read like those of the page. The ground is the shade of most pixels around.
std::vector<unsigned char> on_white(const GreyPicture& picture)
{
    // To each side: enough to see beyond large letters, and no more than a title bar is high.
    constexpr int ACROSS = 64;
    constexpr int DOWN = 10;
    const int width = picture.width;
    const auto line_at = [&](int y) {
        return reinterpret_cast<const unsigned char*>(picture.pixels.data()) + std::ptrdiff_t{y} * width;
    };

    // Of each column in the lines around the present one, with empty columns beside the picture.
    std::vector<Shades> columns(static_cast<std::size_t>(width) + 2 * ACROSS + 1);
    const auto count = [&](int y, int change) {
        if (y >= 0 && y < picture.height)
            for (int x = 0; x < width; ++x)
                columns[static_cast<std::size_t>(x) + ACROSS + 1][line_at(y)[x] / SHADE] += change;
    };
    const auto add = [](Shades& sum, const Shades& shades, int factor) {
        for (std::size_t shade = 0; shade < SHADES; ++shade)
            sum[shade] += factor * shades[shade];
    };
    std::vector<unsigned char> pixels;
    pixels.reserve(picture.pixels.size());
    for (int y = 0; y < DOWN; ++y)
        count(y, 1);
    for (int y = 0; y < picture.height; ++y) {
        count(y + DOWN, 1);
        count(y - DOWN - 1, -1);
        Shades around{};
        for (std::size_t column = 0; column <= 2 * ACROSS; ++column)
            add(around, columns[column], 1);
        for (std::size_t x = 0; x < static_cast<std::size_t>(width); ++x) {
            add(around, columns[x + 2 * ACROSS + 1], 1);
            add(around, columns[x], -1);
            const auto most = static_cast<int>(std::ranges::max_element(around) - around.begin());
            const int ground = most * SHADE + SHADE / 2;
            const int difference = std::abs(line_at(y)[x] - ground) * 255 / std::max(ground, 255 - ground);
            pixels.push_back(static_cast<unsigned char>(255 - std::min(difference, 255)));
        }
    }
    return pixels;
}

// Takes away the frames of fields and tables: Tesseract takes a framed word for an image, and lines for
// letters. No stroke of a letter is that long.
void remove_lines(std::vector<unsigned char>& pixels, std::size_t width)
{
    constexpr unsigned char GROUND = 224;
    const auto clean = [&](std::size_t start, std::size_t step, std::size_t count, std::size_t shortest) {
        std::size_t length = 0;
        for (std::size_t at = 0; at <= count; ++at) {
            if (at < count && pixels[start + at * step] < GROUND) {
                ++length;
                continue;
            }
            for (std::size_t back = 1; length >= shortest && back <= length; ++back)
                pixels[start + (at - back) * step] = 255;
            length = 0;
        }
    };
    const std::size_t height = pixels.size() / width;
    for (std::size_t x = 0; x < width; ++x)
        clean(x, width, height, 60);
    for (std::size_t y = 0; y < height; ++y)
        clean(y * width, 1, width, 100);
}

// Of the new pixels, each lies a quarter of an old one beside the middle of the old one it belongs to. These
// are the shares that the old pixels around it have in it, as a cubic curve through them gives them.
constexpr std::array<int, 4> SHARES = {-3, 29, 111, -9};
constexpr int WHOLE = 128;

}

GreyPicture with_dark_letters(const GreyPicture& picture)
{
    // Less is what compression leaves on plain ground.
    constexpr int LEAST_DIFFERENCE = 6;
    constexpr int DARKER = 5;
    GreyPicture dark = {picture.width, picture.height, {}};
    dark.pixels.reserve(picture.pixels.size());
    for (const unsigned char pixel : on_white(picture)) {
        const int difference = DARKER * std::max(255 - pixel - LEAST_DIFFERENCE, 0);
        dark.pixels.push_back(static_cast<char>(255 - std::min(difference, 255)));
    }
    return dark;
}

GreyPicture shrunk(const GreyPicture& picture, int by)
{
    GreyPicture small = {picture.width / by, picture.height / by, {}};
    small.pixels.reserve(static_cast<std::size_t>(small.width) * small.height);
    std::vector<int> sums(static_cast<std::size_t>(small.width) * by);
    for (int y = 0; y < small.height; ++y) {
        std::ranges::fill(sums, 0);
        for (int line = y * by; line < (y + 1) * by; ++line) {
            const auto* const from = reinterpret_cast<const unsigned char*>(picture.pixels.data()) +
                                     std::ptrdiff_t{line} * picture.width;
            for (std::size_t x = 0; x < sums.size(); ++x)
                sums[x] += from[x];
        }
        for (auto square = sums.begin(); square != sums.end(); square += by)
            small.pixels.push_back(static_cast<char>(std::accumulate(square, square + by, 0) / (by * by)));
    }
    return small;
}

GreyPicture prepared(const GreyPicture& picture)
{
    const int width = picture.width;
    const int height = picture.height;
    auto pixels = on_white(picture);
    remove_lines(pixels, static_cast<std::size_t>(width));
    GreyPicture large{.width = 2 * width, .height = 2 * height, .pixels = {}};
    large.pixels.resize(4 * pixels.size());

    const auto line_at = [&](int y) {
        return pixels.data() + static_cast<std::ptrdiff_t>(std::clamp(y, 0, height - 1)) * width;
    };
    // A new line, not yet divided by the whole, with two pixels more at each end.
    std::vector<int> line(static_cast<std::size_t>(width) + 4);
    char* target = large.pixels.data();
    for (int y = 0; y < large.height; ++y) {
        // The upper of two new lines looks up, the lower one down.
        const int step = y % 2 == 0 ? 1 : -1;
        const std::array<const unsigned char*, 4> old = {line_at(y / 2 - 2 * step), line_at(y / 2 - step),
                                                         line_at(y / 2), line_at(y / 2 + step)};
        for (int x = 0; x < width; ++x)
            line[static_cast<std::size_t>(x) + 2] =
                SHARES[0] * old[0][x] + SHARES[1] * old[1][x] + SHARES[2] * old[2][x] + SHARES[3] * old[3][x];
        line[0] = line[1] = line[2];
        line[line.size() - 1] = line[line.size() - 2] = line[line.size() - 3];
        const auto to_pixel = [](int value) {
            return static_cast<char>(std::clamp(value / (WHOLE * WHOLE), 0, 255));
        };
        for (const int* near = line.data(); near != line.data() + width; ++near, target += 2) {
            target[0] = to_pixel(SHARES[0] * near[0] + SHARES[1] * near[1] + SHARES[2] * near[2] +
                                 SHARES[3] * near[3]);
            target[1] = to_pixel(SHARES[0] * near[4] + SHARES[1] * near[3] + SHARES[2] * near[2] +
                                 SHARES[3] * near[1]);
        }
    }
    return large;
}

}
