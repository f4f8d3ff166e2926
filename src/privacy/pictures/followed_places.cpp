#include "privacy/pictures/followed_places.h"

#include "privacy/pictures/picture_text.h"
#include "privacy/pictures/prepared_picture.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vellamor::privacy
{

namespace
{

// Pictures are made about this large: letters that are smaller than that were not read either.
constexpr int LONGER_SIDE = 960;
constexpr std::int64_t LONGEST_BACKWARDS_NS = 3'000'000'000;
// Of two looks, as the correlation of their pixels. What is the same, what may be, and what is no longer
// looked for.
constexpr double CERTAIN = 0.97;
constexpr double LIKELY = 0.93;
constexpr double UNCERTAIN = 0.8;
constexpr double LEAST_ALIKE = 0.7;
// As many pixels tell one look from another; of what is larger, some are left out.
constexpr int MOST_PIXELS = 3000;
// Something that has moved far takes long to find. When everything changes at once, it is gone.
constexpr int MOST_SEARCHES = 12;
// What has changed its looks so often since it was read may be something else by now.
constexpr int MOST_NEW_LOOKS = 100;
// How much larger than it is read something may become before it counts as another thing.
constexpr double MOST_GROWTH = 1.6;

struct Point {
    int x = 0;
    int y = 0;

    bool operator==(const Point&) const = default;
};

struct Box {
    int x = 0;
    int y = 0;
    int w = 0;
    int h = 0;
};

struct Step {
    Point to;
    double score = -1;
};

// What is looked for: pixels less their mean, which is rounded. The rest is what they add up to all the same.
struct Sample {
    Box box;
    int step = 1;
    std::vector<std::int16_t> pixels = {};
    double rest = 0;
    double size = 0;
    // How much differs from one pixel to the next along the line: the edge of a window has none of that.
    double letters = 0;
};

struct Middle {
    std::int64_t at_ns = 0;
    double x = 0;
    double y = 0;
};

}

struct FollowedPlaces::Look {
    std::int64_t at_ns = 0;
    GreyPicture picture;
    int width = 0;
    int height = 0;

    Look(std::int64_t at_ns, const GreyPicture& whole)
        : at_ns(at_ns),
          picture(shrunk(whole,
                         std::max((std::max(whole.width, whole.height) + LONGER_SIDE / 2) / LONGER_SIDE, 1))),
          width(picture.width), height(picture.height)
    {
    }

    bool holds(const Box& box) const
    {
        return box.x >= 0 && box.y >= 0 && box.w > 0 && box.h > 0 && box.x + box.w <= width &&
               box.y + box.h <= height;
    }

    const unsigned char* line(int x, int y) const
    {
        return reinterpret_cast<const unsigned char*>(picture.pixels.data()) + std::ptrdiff_t{y} * width + x;
    }

    Sample sample(const Box& box) const
    {
        Sample sample = {.box = box};
        if (!holds(box))
            return sample;
        while ((box.w / sample.step) * (box.h / sample.step) > MOST_PIXELS)
            ++sample.step;
        std::int64_t sum = 0;
        for (int y = 0; y < box.h; y += sample.step)
            for (int x = 0; x < box.w; x += sample.step) {
                sample.pixels.push_back(line(box.x, box.y + y)[x]);
                sum += sample.pixels.back();
            }
        const auto mean = static_cast<std::int16_t>(sum / static_cast<std::int64_t>(sample.pixels.size()));
        double squares = 0;
        for (std::int16_t& pixel : sample.pixels) {
            pixel = static_cast<std::int16_t>(pixel - mean);
            squares += pixel * pixel;
        }
        const std::size_t across = (box.w + sample.step - 1) / sample.step;
        for (std::size_t at = 1; at < sample.pixels.size(); ++at)
            if (at % across != 0)
                sample.letters += std::abs(sample.pixels[at] - sample.pixels[at - 1]);
        const auto count = static_cast<double>(sample.pixels.size());
        sample.rest = static_cast<double>(sum) - mean * count;
        sample.size = std::sqrt(squares - sample.rest * sample.rest / count);
        return sample;
    }

    // The normalised correlation.
    double likeness(const Sample& sample, Point at) const
    {
        const Box& box = sample.box;
        if (sample.pixels.empty() || !holds({at.x, at.y, box.w, box.h}))
            return -1;
        std::int64_t product = 0;
        std::int64_t sum = 0;
        std::int64_t squares = 0;
        const std::int16_t* known = sample.pixels.data();
        for (int y = 0; y < box.h; y += sample.step) {
            const unsigned char* const now = line(at.x, at.y + y);
            int line_product = 0;
            int line_sum = 0;
            int line_squares = 0;
            if (sample.step == 1)
                for (int x = 0; x < box.w; ++x) {
                    line_product += known[x] * now[x];
                    line_sum += now[x];
                    line_squares += now[x] * now[x];
                }
            else
                for (int x = 0, next = 0; x < box.w; x += sample.step, ++next) {
                    line_product += known[next] * now[x];
                    line_sum += now[x];
                    line_squares += now[x] * now[x];
                }
            known += (box.w + sample.step - 1) / sample.step;
            product += line_product;
            sum += line_sum;
            squares += line_squares;
        }
        const auto count = static_cast<double>(sample.pixels.size());
        const double spread =
            static_cast<double>(squares) - static_cast<double>(sum) * static_cast<double>(sum) / count;
        // Nothing but ground.
        if (spread < count || sample.size == 0)
            return 0;
        return (static_cast<double>(product) - sample.rest * static_cast<double>(sum) / count) /
               (sample.size * std::sqrt(spread));
    }
};

struct FollowedPlaces::Followed {
    std::vector<std::size_t> ids;
    // Where it is now, in pixels of a look, and where it was going.
    Box box;
    Point going;
    // The whole, and its upper, lower, left and right half: the rest may be hidden.
    std::array<Sample, 5> parts;
    double letters = 0;
    int new_looks = 0;
    bool is_gone = false;
    bool was_before = false;
    // How far what was read reaches around the middle of the box.
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
    // In order of time.
    std::deque<Middle> middles;

    void learn(const Look& look)
    {
        const auto& [x, y, w, h] = box;
        parts = {look.sample(box), look.sample({x, y, w, h / 2}), look.sample({x, y + h - h / 2, w, h / 2}),
                 look.sample({x, y, w / 2, h}), look.sample({x + w - w / 2, y, w / 2, h})};
    }

    Middle middle(const Look& look, Point shift = {}) const
    {
        return {look.at_ns, (box.x + shift.x + box.w / 2.0) / look.width,
                (box.y + shift.y + box.h / 2.0) / look.height};
    }

    NormRect rect() const
    {
        const Middle& last = middles.back();
        return {last.x - left, last.y - top, left + right, top + bottom};
    }

    Path path() const
    {
        Path path = {.ids = ids, .points = {}, .was_before = was_before, .goes_on = !is_gone};
        for (const Middle& middle : middles) {
            const double x = std::clamp(middle.x - left, 0.0, 1.0);
            const double y = std::clamp(middle.y - top, 0.0, 1.0);
            path.points.push_back({middle.at_ns,
                                   {x, y, std::clamp(middle.x + right, x, 1.0) - x,
                                    std::clamp(middle.y + bottom, y, 1.0) - y}});
        }
        return path;
    }

    void reach(const NormRect& read)
    {
        const Middle& last = middles.back();
        left = std::max(left, last.x - read.x);
        top = std::max(top, last.y - read.y);
        right = std::max(right, read.x + read.w - last.x);
        bottom = std::max(bottom, read.y + read.h - last.y);
    }
};

namespace
{

Box box_of(const NormRect& rect, int width, int height)
{
    const int x = std::clamp(static_cast<int>(std::floor(rect.x * width)), 0, width - 1);
    const int y = std::clamp(static_cast<int>(std::floor(rect.y * height)), 0, height - 1);
    return {x, y, std::clamp(static_cast<int>(std::ceil(rect.w * width)), 1, width - x),
            std::clamp(static_cast<int>(std::ceil(rect.h * height)), 1, height - y)};
}

double area(const NormRect& rect)
{
    return rect.w * rect.h;
}

}

FollowedPlaces::FollowedPlaces() = default;
FollowedPlaces::~FollowedPlaces() = default;

// Looks where each was, where it would be if it went on, where the others went, and only then everywhere
// around.
void FollowedPlaces::follow(std::vector<Followed*> places, const Look& look, std::int64_t elapsed_ns) const
{
    // As fast as a window is thrown aside: through the whole picture within half a second.
    const int far = std::clamp(static_cast<int>(elapsed_ns / 1'000'000), 10, 80);
    int searches = 0;
    std::vector<Point> ways;
    const auto find = [&](const Sample& sample, Point from, Point going, bool everywhere) {
        Step best = {from, look.likeness(sample, from)};
        const auto around = [&](Point middle, int reach) {
            for (int y = middle.y - reach; y <= middle.y + reach; ++y)
                for (int x = middle.x - reach; x <= middle.x + reach; ++x)
                    if (const double score = look.likeness(sample, {x, y}); score > best.score)
                        best = {{x, y}, score};
        };
        if (best.score > CERTAIN)
            return best;
        around(from, 2);
        if (going != Point{})
            around({from.x + going.x, from.y + going.y}, 2);
        for (const Point& way : ways)
            if (best.score < LIKELY)
                around({from.x + way.x, from.y + way.y}, 2);
        if (best.score < UNCERTAIN && everywhere && searches < MOST_SEARCHES) {
            ++searches;
            around({from.x + going.x, from.y + going.y}, far);
        }
        return best;
    };
    const auto moved = [&](Followed& place) {
        for (std::size_t number = 0; number < place.parts.size(); ++number) {
            const Sample& part = place.parts[number];
            if (part.pixels.empty() || part.letters < 0.25 * place.letters)
                continue;
            const int across = part.box.x - place.parts[0].box.x;
            const int down = part.box.y - place.parts[0].box.y;
            const Step found = find(part, {place.box.x + across, place.box.y + down}, place.going,
                                    /*everywhere*/ number == 0);
            if (found.score < LEAST_ALIKE)
                continue;
            const bool is_certain = found.score > CERTAIN;
            const double letters =
                is_certain ? part.letters
                           : look.sample({found.to.x, found.to.y, part.box.w, part.box.h}).letters;
            if (letters < 0.5 * part.letters)
                continue;
            place.going = {found.to.x - across - place.box.x, found.to.y - down - place.box.y};
            place.box.x = found.to.x - across;
            place.box.y = found.to.y - down;
            // What covers it is never learnt.
            if (number == 0 && !is_certain && letters > 0.8 * place.letters) {
                place.learn(look);
                ++place.new_looks;
            }
            return true;
        }
        return false;
    };
    const auto note_way = [&](Point going) {
        if (going != Point{} && std::ranges::none_of(ways, [&](const Point& way) {
                return std::abs(way.x - going.x) < 2 && std::abs(way.y - going.y) < 2;
            }))
            ways.push_back(going);
    };
    std::vector<Followed*> lost;
    for (Followed* const place : places)
        if (place->new_looks <= MOST_NEW_LOOKS && moved(*place))
            note_way(place->going);
        else
            lost.push_back(place);
    // Now it is known where all the others went.
    searches = MOST_SEARCHES;
    for (Followed* const place : lost)
        place->is_gone = place->new_looks > MOST_NEW_LOOKS || ways.empty() || !moved(*place);
}

void FollowedPlaces::add(std::int64_t at_ns, const GreyPicture& picture, const std::vector<Place>& read)
{
    if (!looks.empty() && at_ns <= looks.back()->at_ns)
        return;
    looks.push_back(std::make_shared<const Look>(at_ns, picture));
    const Look& look = *looks.back();
    if (looks.size() > 1 && (looks.front()->width != look.width || looks.front()->height != look.height))
        looks.erase(looks.begin(), looks.end() - 1);
    while (looks.front()->at_ns < at_ns - LONGEST_BACKWARDS_NS)
        looks.pop_front();

    std::vector<Followed*> places;
    for (Followed& place : followed)
        places.push_back(&place);
    if (looks.size() > 1)
        follow(places, look, at_ns - looks[looks.size() - 2]->at_ns);
    for (Followed& place : followed)
        // It may still be seen in part: one picture more, where it would be.
        place.middles.push_back(place.is_gone ? place.middle(look, place.going) : place.middle(look));
    const auto gone =
        std::ranges::stable_partition(followed, [](const Followed& place) { return !place.is_gone; });
    for (Followed& place : gone)
        ended.push_back(place.path());
    followed.erase(gone.begin(), gone.end());
    begin(read);
}

void FollowedPlaces::begin(const std::vector<Place>& read)
{
    const Look& look = *looks.back();
    const std::size_t known = followed.size();
    std::vector<bool> is_read(known);
    for (const auto& [id, rect] : read) {
        const auto is_there = [&](const Followed& place) {
            return shared(place.rect(), rect) > 0.6 * std::min(area(place.rect()), area(rect)) &&
                   place.rect().w < MOST_GROWTH * rect.w && place.rect().h < MOST_GROWTH * rect.h;
        };
        std::size_t at = 0;
        while (at < known && (is_read[at] || !is_there(followed[at])))
            ++at;
        if (at == known) {
            Followed place = {.ids = {id}, .box = box_of(rect, look.width, look.height)};
            place.learn(look);
            place.letters = place.parts[0].letters;
            place.middles = {place.middle(look)};
            place.reach(rect);
            followed.push_back(std::move(place));
            continue;
        }
        is_read[at] = true;
        followed[at].ids.push_back(id);
        followed[at].reach(rect);
        followed[at].new_looks = 0;
    }

    // What is new here was there before.
    std::vector<Followed> back(followed.begin() + static_cast<std::ptrdiff_t>(known), followed.end());
    for (std::size_t number = looks.size() - 1; number-- > 0;) {
        const Look& before = *looks[number];
        std::vector<Followed*> left;
        for (Followed& place : back)
            if (!place.is_gone)
                left.push_back(&place);
        if (left.empty())
            break;
        follow(left, before, looks[number + 1]->at_ns - before.at_ns);
        for (const Followed* place : left)
            followed[known + static_cast<std::size_t>(place - back.data())].middles.push_front(
                place->is_gone ? place->middle(before, place->going) : place->middle(before));
    }
    for (std::size_t number = 0; number < back.size(); ++number)
        followed[known + number].was_before = !back[number].is_gone;
}

std::vector<FollowedPlaces::Path> FollowedPlaces::paths()
{
    for (const Followed& place : followed)
        ended.push_back(place.path());
    followed.clear();
    return std::move(ended);
}

std::vector<FrameTrackPoint> simplified(const std::vector<FrameTrackPoint>& points)
{
    // Of the height of the letters. Masks have more room than that.
    constexpr double TOLERANCE = 0.12;
    if (points.size() < 3)
        return points;
    std::vector<bool> is_kept(points.size());
    is_kept.front() = is_kept.back() = true;
    std::vector<std::pair<std::size_t, std::size_t>> stretches = {{0, points.size() - 1}};
    while (!stretches.empty()) {
        const auto [first, last] = stretches.back();
        stretches.pop_back();
        const FrameTrackPoint& from = points[first];
        const FrameTrackPoint& to = points[last];
        double farthest = 0;
        std::size_t at = first;
        for (std::size_t number = first + 1; number < last; ++number) {
            const auto& [at_ns, rect] = points[number];
            const double share =
                static_cast<double>(at_ns - from.at_ns) / static_cast<double>(to.at_ns - from.at_ns);
            const auto off = [&](double NormRect::*side) {
                const double start = from.rect.*side;
                return std::abs(start + (to.rect.*side - start) * share - rect.*side);
            };
            const double distance =
                std::max({off(&NormRect::x), off(&NormRect::y), off(&NormRect::w), off(&NormRect::h)});
            if (distance > farthest) {
                farthest = distance;
                at = number;
            }
        }
        if (farthest <= TOLERANCE * from.rect.h)
            continue;
        is_kept[at] = true;
        stretches.emplace_back(first, at);
        stretches.emplace_back(at, last);
    }
    std::vector<FrameTrackPoint> kept;
    for (std::size_t number = 0; number < points.size(); ++number)
        if (is_kept[number])
            kept.push_back(points[number]);
    return kept;
}

}
