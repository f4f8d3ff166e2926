#include "media/assistant/screen_map.h"

#include <cmath>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t AROUND_NS = 1'500'000'000;
constexpr double MARGIN_X = 0.01;
constexpr double MARGIN_Y = 0.012;
constexpr double FARTHEST = 0.08;
// A screen is wider than high.
constexpr double HEIGHT_BY_WIDTH = 9.0 / 16;

bool is_seen(const ScreenElement& element, std::int64_t time)
{
    return element.first_seen_ns - AROUND_NS <= time && time <= element.last_seen_ns + AROUND_NS;
}

bool contains(const NormRect& rect, const ScreenClick& click)
{
    return rect.x - MARGIN_X <= click.x && click.x <= rect.x + rect.w + MARGIN_X &&
           rect.y - MARGIN_Y <= click.y && click.y <= rect.y + rect.h + MARGIN_Y;
}

double distance(const NormRect& rect, const ScreenClick& click)
{
    const double x = std::max({rect.x - click.x, click.x - rect.x - rect.w, 0.0});
    const double y = std::max({rect.y - click.y, click.y - rect.y - rect.h, 0.0});
    return std::hypot(x, y * HEIGHT_BY_WIDTH);
}

}

const ScreenElement* element_at(const std::vector<ScreenElement>& elements, const ScreenClick& click)
{
    const ScreenElement* nearest = nullptr;
    double least = FARTHEST;
    for (const ScreenElement& element : elements) {
        if (!is_seen(element, click.at_ns))
            continue;
        if (contains(element.rect, click))
            return &element;
        const double far = distance(element.rect, click);
        if (far < least || (!nearest && far == least)) {
            nearest = &element;
            least = far;
        }
    }
    return nearest;
}

}
