/*
 * Finds the angle at which text lies in a grey picture, and turns pictures and places by such an
 * angle. Both searches shrink the picture, take its ink as dots and score angles by how sharply
 * the dots gather into lines. One gives an angle for the whole, the other joins neighbouring
 * pieces that lean alike into rectangles, as fractions of the sides, so that they fit the full
 * picture too. Turning a picture and taking a place back share one geometry, so they need the same
 * angle and picture size.
 */
#include "privacy/pictures/slant.h"

#include "privacy/pictures/prepared_picture.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <map>
#include <numbers>

namespace vellamor::privacy
{

namespace
{

// The longer side of the picture in which the angle is looked for.
constexpr int SMALL = 1000;
// Each is looked at by itself: the lines of a paper that is seen from aside aren't parallel.
constexpr int TILE = 250;
constexpr int TILES = SMALL / TILE + 1;

// x and y count from the corner of the tile, not of the picture. tile is row * TILES + column: 7
// is column 2 of row 1.
struct Dot {
    float x = 0;
    float y = 0;
    int tile = 0;
};

double radians(double degrees)
{
    return degrees * std::numbers::pi / 180;
}

const unsigned char* line_of(const GreyPicture& picture, int y)
{
    return reinterpret_cast<const unsigned char*>(picture.pixels.data()) + std::ptrdiff_t{y} * picture.width;
}

GreyPicture small_picture(const GreyPicture& picture)
{
    return shrunk(picture, (std::max(picture.width, picture.height) + SMALL - 1) / SMALL);
}

// Dots that differ from what lies around them, as letters do, be they dark or light.
std::vector<Dot> ink_of(const GreyPicture& picture)
{
    constexpr int AROUND = 15;
    constexpr int LEAST_DIFFERENCE = 25;
    const int width = picture.width;
    const int height = picture.height;
    // Each entry is the total of all dots above and left of it, so the sum of a rectangle takes
    // four look-ups. The extra row and column of zeros spare the borders a special case.
    std::vector<std::int64_t> sums(static_cast<std::size_t>(width + 1) * (height + 1));
    const auto at = [&](int x, int y) -> std::int64_t& {
        return sums[static_cast<std::size_t>(y) * (width + 1) + x];
    };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            at(x + 1, y + 1) = line_of(picture, y)[x] + at(x, y + 1) + at(x + 1, y) - at(x, y);
    std::vector<Dot> dots;
    // A dot lies anywhere within its pixel, or else the pixels themselves would stand in lines.
    std::uint32_t chance = 1;
    // Gives 0 to 63/64, so a dot never leaves its tile. The start is fixed, so the same picture
    // gives the same dots each time.
    const auto somewhere = [&] {
        chance = chance * 1664525 + 1013904223;
        return static_cast<float>(chance >> 26) / 64;
    };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int left = std::max(x - AROUND, 0);
            const int top = std::max(y - AROUND, 0);
            const int right = std::min(x + AROUND + 1, width);
            const int bottom = std::min(y + AROUND + 1, height);
            const std::int64_t mean =
                (at(right, bottom) - at(left, bottom) - at(right, top) + at(left, top)) /
                (std::int64_t{right - left} * (bottom - top));
            if (std::abs(line_of(picture, y)[x] - mean) > LEAST_DIFFERENCE)
                dots.push_back({static_cast<float>(x % TILE) + somewhere(),
                                static_cast<float>(y % TILE) + somewhere(), y / TILE * TILES + x / TILE});
        }
    return dots;
}

// Seen along its lines, text is ink and gaps in turn; at any other angle they run into each other.
double clearness(const std::vector<Dot>& dots, double degrees)
{
    const auto across = static_cast<float>(std::cos(radians(degrees)));
    const auto down = static_cast<float>(std::sin(radians(degrees)));
    // Each tile has 4 * TILE = 1000 counters of its own and counts from their middle. A dot lies
    // less than 250 * sqrt(2), about 354, from there, so it can't reach another tile's counters or
    // leave the vector.
    std::vector<int> lines(std::size_t{TILES} * TILES * 4 * TILE);
    for (const auto& [x, y, tile] : dots)
        ++lines[static_cast<std::size_t>(static_cast<float>(tile * 4 * TILE + 2 * TILE) + y * across -
                                         x * down)];
    // Squares favour sharp edges: 10 dots in one counter between empty ones give (100 + 100) / 10
    // = 20, spread over two only (25 + 0 + 25) / 10 = 5.
    double sum = 0;
    for (std::size_t line = 1; line < lines.size(); ++line)
        sum += std::pow(lines[line] - lines[line - 1], 2);
    return sum / static_cast<double>(std::max<std::size_t>(dots.size(), 1));
}

double clearest(const std::vector<Dot>& dots, double from, double to, double step)
{
    double best = from;
    // Below any score, so that without dots, where each angle scores 0, from is the result. Of
    // equal scores the first stays.
    double most = -1;
    for (double degrees = from; degrees <= to; degrees += step)
        if (const double found = clearness(dots, degrees); found > most) {
            most = found;
            best = degrees;
        }
    return best;
}

// Around the middle.
struct Turn {
    const GreyPicture& picture;
    double across;
    double down;
    // Of the picture afterwards, which holds all of it.
    int width;
    int height;

    // The picture must outlive this. 300 by 200 turned by 90 degrees becomes 200 by 300; the 0.01
    // keeps the cast from dropping a dot when rounding leaves the sum just short.
    Turn(const GreyPicture& picture, double degrees)
        : picture(picture), across(std::cos(radians(degrees))), down(std::sin(radians(degrees))),
          width(static_cast<int>(std::abs(picture.width * across) + std::abs(picture.height * down) + 0.01)),
          height(static_cast<int>(std::abs(picture.width * down) + std::abs(picture.height * across) + 0.01))
    {
    }

    // From a point of the turned picture to where it lies in the given one. A step to the right
    // there is a step along (cos, sin) here, the direction of the lines.
    std::pair<double, double> before(double x, double y) const
    {
        const double right = x - width / 2.0;
        const double below = y - height / 2.0;
        return {right * across - below * down + picture.width / 2.0,
                right * down + below * across + picture.height / 2.0};
    }
};

}

bool Slant::matters() const
{
    return std::abs(degrees) >= 1.5 && clearness >= 2;
}

Slant slant_of(const GreyPicture& picture)
{
    const std::vector<Dot> dots = ink_of(small_picture(picture));
    // A line turned by 180 degrees lies as before, so these 180 angles cover all directions. The
    // second pass looks around the best in quarter degrees.
    double degrees = clearest(dots, -45, 134, 1);
    degrees = clearest(dots, degrees - 1, degrees + 1, 0.25);
    const double found = clearness(dots, degrees);
    const double straight = std::max(clearness(dots, 0), clearness(dots, 90));
    // A table's columns are as clear as its lines.
    if (degrees >= 45)
        degrees -= 90;
    return {degrees, straight > 0 ? found / straight : 1};
}

std::vector<NormRect> parts_askew(const GreyPicture& picture)
{
    constexpr int PART = TILE / 2;
    constexpr std::size_t FEWEST_DOTS = 300;
    constexpr double STRAIGHT = 4;
    // Of each, how much clearer its lines are that way. Beside one that is sure, less is enough.
    constexpr double SURE = 2;
    constexpr double ENOUGH = 1.2;
    constexpr double ALIKE = 5;

    const GreyPicture small = small_picture(picture);
    std::map<std::pair<int, int>, std::vector<Dot>> parts;
    // Quarters the tiles: a dot in tile 7 with x = 130 and y = 40 goes to column 7 % 5 * 2 + 1 = 5
    // and row 7 / 5 * 2 + 0 = 2.
    for (const Dot& dot : ink_of(small))
        parts[{dot.tile % TILES * 2 + (dot.x >= PART), dot.tile / TILES * 2 + (dot.y >= PART)}].push_back(
            dot);

    struct Part {
        std::pair<int, int> place;
        double degrees = 0;
        double clearness = 0;
    };

    std::vector<Part> askew;
    for (const auto& [place, dots] : parts) {
        if (dots.size() < FEWEST_DOTS)
            continue;
        const double degrees = clearest(dots, -45, 134, 2);
        const double more =
            clearness(dots, degrees) / std::max({clearness(dots, 0), clearness(dots, 90), 1e-9});
        // The angle isn't folded below 45 here as in slant_of, so straight lines have to be left
        // out near 90 too.
        if (std::abs(degrees) >= STRAIGHT && std::abs(degrees - 90) >= STRAIGHT && more >= ENOUGH)
            askew.push_back({place, degrees, more});
    }
    std::vector<NormRect> found;
    while (!askew.empty()) {
        const auto surest = std::ranges::max_element(askew, {}, &Part::clearness);
        if (surest->clearness < SURE)
            break;
        std::vector<Part> paper = {*surest};
        askew.erase(surest);
        // paper grows while it is walked, so neighbours of neighbours join, each compared with the
        // part next to it: 10, 14 and 18 degrees can form a chain. part is a copy, since push_back
        // may move the vector's contents.
        for (std::size_t next = 0; next < paper.size(); ++next)
            std::erase_if(askew, [&, part = paper[next]](const Part& other) {
                const bool belongs = std::abs(other.place.first - part.place.first) <= 1 &&
                                     std::abs(other.place.second - part.place.second) <= 1 &&
                                     std::abs(other.degrees - part.degrees) <= ALIKE;
                if (belongs)
                    paper.push_back(other);
                return belongs;
            });
        const auto [left, right] =
            std::ranges::minmax(paper, {}, [](const Part& part) { return part.place.first; });
        const auto [top, bottom] =
            std::ranges::minmax(paper, {}, [](const Part& part) { return part.place.second; });
        // It reaches a little into the parts beside it.
        const auto at = [&](double part, int length) { return std::clamp(part * PART / length, 0.0, 1.0); };
        // Columns 2 to 3 cover 250 to 500. In a width of 1000 they give 1.5 * 125 / 1000 = 0.1875
        // to 4.5 * 125 / 1000 = 0.5625.
        const double x = at(left.place.first - 0.5, small.width);
        const double y = at(top.place.second - 0.5, small.height);
        found.push_back({x, y, at(right.place.first + 1.5, small.width) - x,
                         at(bottom.place.second + 1.5, small.height) - y});
    }
    return found;
}

GreyPicture straightened(const GreyPicture& picture, double degrees)
{
    const Turn turn(picture, degrees);
    GreyPicture straight = {turn.width, turn.height, {}};
    straight.pixels.assign(static_cast<std::size_t>(turn.width) * turn.height, '\xFF');
    for (int y = 0; y < turn.height; ++y)
        for (int x = 0; x < turn.width; ++x) {
            const auto [from_x, from_y] = turn.before(x, y);
            // Blending needs a dot to the right and one below, so points on the last column or row
            // are left white, like those outside.
            if (from_x < 0 || from_y < 0 || from_x >= picture.width - 1 || from_y >= picture.height - 1)
                continue;
            const int column = static_cast<int>(from_x);
            const int row = static_cast<int>(from_y);
            const double right = from_x - column;
            const double below = from_y - row;
            const unsigned char* const upper = line_of(picture, row) + column;
            const unsigned char* const lower = upper + picture.width;
            const double pixel = (upper[0] * (1 - right) + upper[1] * right) * (1 - below) +
                                 (lower[0] * (1 - right) + lower[1] * right) * below;
            straight.pixels[static_cast<std::size_t>(y) * turn.width + x] =
                static_cast<char>(static_cast<unsigned char>(pixel + 0.5));
        }
    return straight;
}

NormRect place_before(const NormRect& place, const GreyPicture& picture, double degrees)
{
    const Turn turn(picture, degrees);
    // The edges start crossed so that the corners pull them apart. Any corner may be outermost
    // after a turn, so all four are taken, and the result is the upright box around them.
    double left = 1;
    double top = 1;
    double right = 0;
    double bottom = 0;
    for (const double x : {place.x, place.x + place.w})
        for (const double y : {place.y, place.y + place.h}) {
            const auto [from_x, from_y] = turn.before(x * turn.width, y * turn.height);
            left = std::min(left, from_x / picture.width);
            right = std::max(right, from_x / picture.width);
            top = std::min(top, from_y / picture.height);
            bottom = std::max(bottom, from_y / picture.height);
        }
    left = std::clamp(left, 0.0, 1.0);
    top = std::clamp(top, 0.0, 1.0);
    return {left, top, std::clamp(right, left, 1.0) - left, std::clamp(bottom, top, 1.0) - top};
}

}
