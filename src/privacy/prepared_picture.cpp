#include "privacy/prepared_picture.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

namespace vellamor::privacy
{

namespace
{

// Of the new pixels, each lies a quarter of an old one beside the middle of the old one it belongs to. These
// are the shares that the old pixels around it have in it, as a cubic curve through them gives them.
constexpr std::array<int, 4> SHARES = {-3, 29, 111, -9};
constexpr int WHOLE = 128;

bool is_dark(const GreyPicture& picture)
{
    std::uint64_t sum = 0;
    for (const char pixel : picture.pixels)
        sum += static_cast<unsigned char>(pixel);
    return sum < picture.pixels.size() * 128;
}

}

GreyPicture prepared(const GreyPicture& picture)
{
    const int width = picture.width;
    const int height = picture.height;
    const int flip = is_dark(picture) ? 255 : 0;
    GreyPicture large{.width = 2 * width, .height = 2 * height, .pixels = {}};
    large.pixels.resize(4 * picture.pixels.size());

    const auto line_at = [&](int y) {
        return reinterpret_cast<const unsigned char*>(picture.pixels.data()) +
               static_cast<std::ptrdiff_t>(std::clamp(y, 0, height - 1)) * width;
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
                SHARES[0] * (old[0][x] ^ flip) + SHARES[1] * (old[1][x] ^ flip) +
                SHARES[2] * (old[2][x] ^ flip) + SHARES[3] * (old[3][x] ^ flip);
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
