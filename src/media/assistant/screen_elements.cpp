#include "media/assistant/screen_elements.h"

#include "core/text.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"

#include <cmath>
#include <tuple>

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

double area(const NormRect& rect)
{
    return rect.w * rect.h;
}

double shared_area(const NormRect& a, const NormRect& b)
{
    const double width = std::min(a.x + a.w, b.x + b.w) - std::max(a.x, b.x);
    const double height = std::min(a.y + a.h, b.y + b.h) - std::max(a.y, b.y);
    return std::max(width, 0.0) * std::max(height, 0.0);
}

bool is_same_box(const NormRect& a, const NormRect& b)
{
    const double both = shared_area(a, b);
    const double either = area(a) + area(b) - both;
    return either > 0 && both / either > 0.5;
}

// One may hold more words than the other.
bool is_same_place(const NormRect& a, const NormRect& b)
{
    return shared_area(a, b) > 0.5 * std::min(area(a), area(b));
}

// How many characters have to change until the text contains the other one.
std::size_t edits_to_contain(const std::u32string& text, const std::u32string& part)
{
    std::vector<std::size_t> edits(text.size() + 1);
    for (std::size_t row = 1; row <= part.size(); ++row) {
        std::size_t diagonal = edits[0];
        edits[0] = row;
        for (std::size_t column = 1; column <= text.size(); ++column) {
            const std::size_t replaced = diagonal + (text[column - 1] == part[row - 1] ? 0 : 1);
            diagonal = edits[column];
            edits[column] = std::min({replaced, edits[column] + 1, edits[column - 1] + 1});
        }
    }
    return std::ranges::min(edits);
}

// Whether one may be a wrong reading of the other, or of a part of it.
bool may_be_same(const std::u32string& one, const std::u32string& other)
{
    const auto& [part, whole] =
        std::minmax(one, other, [](const auto& a, const auto& b) { return a.size() < b.size(); });
    return !part.empty() && 3 * edits_to_contain(whole, part) <= part.size();
}

struct Sensitive {
    NormRect rect;
    std::u32string text;
};

bool is_worth_telling(const ScreenPhrase& phrase, const std::string& text)
{
    constexpr double LEAST_SURE = 45;
    constexpr double SMALLEST = 0.008;
    const auto characters = text::to_characters(text);
    return std::ranges::count_if(characters, text::is_word_character) >= 2 &&
           phrase.confidence >= LEAST_SURE && phrase.rect.w >= SMALLEST && phrase.rect.h >= SMALLEST;
}

double distance(const NormRect& rect, const ScreenClick& click)
{
    const double x = std::max({rect.x - click.x, click.x - rect.x - rect.w, 0.0});
    const double y = std::max({rect.y - click.y, click.y - rect.y - rect.h, 0.0});
    return std::hypot(x, y * HEIGHT_BY_WIDTH);
}

}

std::vector<ScreenElement> merge_elements(const std::vector<ReadFrame>& frames,
                                          const std::vector<TimeRange>& shown)
{
    constexpr std::size_t MOST = 120;
    std::vector<ScreenElement> elements;
    std::vector<std::string> keys;
    std::vector<Sensitive> sensitive;
    for (const auto& [time, phrases] : frames) {
        const bool is_shown = std::ranges::any_of(
            shown, [at = time](const TimeRange& range) { return ranges::contains(range, at); });
        for (const ScreenPhrase& phrase : phrases) {
            const std::string text = text::join(text::split_white_space(phrase.text), " ");
            if (phrase.is_sensitive)
                sensitive.push_back({phrase.rect, text::to_characters(spoken::plain_letters(text))});
            if (!is_shown || !is_worth_telling(phrase, text))
                continue;
            const std::string key = spoken::plain_sentence(text);
            std::size_t known = 0;
            while (known < elements.size() &&
                   !(keys[known] == key && is_same_box(elements[known].rect, phrase.rect)))
                ++known;
            if (known == elements.size()) {
                elements.push_back({{}, text, phrase.rect, time, time, false});
                keys.push_back(key);
            }
            elements[known].first_seen_ns = std::min(elements[known].first_seen_ns, time);
            elements[known].last_seen_ns = std::max(elements[known].last_seen_ns, time);
            elements[known].sensitive |= phrase.is_sensitive;
        }
    }
    // A number is now and then read wrongly, and then no longer looks like what it is.
    for (ScreenElement& element : elements) {
        const auto text = text::to_characters(spoken::plain_letters(element.text));
        element.sensitive |= std::ranges::any_of(sensitive, [&](const Sensitive& known) {
            return is_same_place(element.rect, known.rect) && may_be_same(text, known.text);
        });
    }
    std::ranges::stable_sort(elements, {}, [](const ScreenElement& element) {
        return std::tuple(element.first_seen_ns, element.rect.y, element.rect.x);
    });
    elements.resize(std::min(elements.size(), MOST));
    for (std::size_t index = 0; index < elements.size(); ++index)
        elements[index].id = fmt::format("e{}", index + 1);
    return elements;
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
