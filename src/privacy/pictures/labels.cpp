#include "privacy/pictures/labels.h"

#include <algorithm>

namespace vellamor::privacy
{

namespace
{

// In pixels. The lightest of each part is its ground: letters are thinner.
constexpr int PART = 8;
// Of the picture. What is larger is a page or a screen.
constexpr double LARGEST = 0.3;
constexpr double SMALLEST = 0.002;
// Of the rectangle around it, since a wristband may lie askew.
constexpr double LEAST_FILLED = 0.5;

struct Grounds {
    int columns = 0;
    int rows = 0;
    std::vector<unsigned char> shades;
};

Grounds grounds_of(const GreyPicture& picture)
{
    Grounds grounds = {(picture.width + PART - 1) / PART, (picture.height + PART - 1) / PART, {}};
    grounds.shades.resize(static_cast<std::size_t>(grounds.columns) * grounds.rows);
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) {
            unsigned char& shade =
                grounds.shades[static_cast<std::size_t>(y / PART) * grounds.columns + x / PART];
            shade = std::max(shade, static_cast<unsigned char>(
                                        picture.pixels[static_cast<std::size_t>(y) * picture.width + x]));
        }
    return grounds;
}

// The areas that are at least so light, each with the rectangle around it.
std::vector<NormRect> light_areas(const Grounds& grounds, int least)
{
    std::vector<NormRect> areas;
    std::vector<bool> seen(grounds.shades.size());
    const auto is_light = [&](std::size_t part) { return !seen[part] && grounds.shades[part] >= least; };
    const double all = static_cast<double>(grounds.shades.size());
    for (std::size_t first = 0; first < grounds.shades.size(); ++first) {
        if (!is_light(first))
            continue;
        std::vector<std::size_t> area = {first};
        seen[first] = true;
        int left = grounds.columns;
        int right = 0;
        int top = grounds.rows;
        int bottom = 0;
        for (std::size_t next = 0; next < area.size(); ++next) {
            const int x = static_cast<int>(area[next] % grounds.columns);
            const int y = static_cast<int>(area[next] / grounds.columns);
            left = std::min(left, x);
            right = std::max(right, x + 1);
            top = std::min(top, y);
            bottom = std::max(bottom, y + 1);
            for (const auto& [across, down] : {std::pair(-1, 0), {1, 0}, {0, -1}, {0, 1}}) {
                if (x + across < 0 || x + across >= grounds.columns || y + down < 0 ||
                    y + down >= grounds.rows)
                    continue;
                const std::size_t beside =
                    static_cast<std::size_t>(y + down) * grounds.columns + (x + across);
                if (is_light(beside)) {
                    seen[beside] = true;
                    area.push_back(beside);
                }
            }
        }
        const double around = static_cast<double>(right - left) * (bottom - top);
        if (around >= SMALLEST * all && around <= LARGEST * all &&
            static_cast<double>(area.size()) >= LEAST_FILLED * around)
            areas.push_back({double(left) / grounds.columns, double(top) / grounds.rows,
                             double(right - left) / grounds.columns, double(bottom - top) / grounds.rows});
    }
    return areas;
}

bool has_several_lines(const NormRect& area, const PictureText& text)
{
    double first = -1;
    for (const PictureText::Word& word : text.words) {
        const double x = word.rect.x + word.rect.w / 2;
        const double y = word.rect.y + word.rect.h / 2;
        if (x < area.x || x > area.x + area.w || y < area.y || y > area.y + area.h)
            continue;
        if (first < 0)
            first = y;
        else if (std::abs(y - first) > word.rect.h)
            return true;
    }
    return false;
}

}

std::vector<NormRect> labels_in(const GreyPicture& picture, const PictureText& text)
{
    std::vector<NormRect> labels;
    if (text.words.empty())
        return labels;
    const Grounds grounds = grounds_of(picture);
    // In a dim light a label is grey; where it is bright, so is what lies around it.
    for (const int least : {110, 140, 170, 200, 225})
        for (const NormRect& area : light_areas(grounds, least))
            if (has_several_lines(area, text))
                labels.push_back(area);
    return labels;
}

}
