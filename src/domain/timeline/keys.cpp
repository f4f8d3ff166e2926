#include "domain/timeline/keys.h"

#include <algorithm>
#include <cmath>

namespace vellamor::timeline
{

namespace
{

constexpr double TOLERANCE = 1e-4;

// On the way from one key to the next.
double between(const Keyframe& from, const Keyframe& to, std::int64_t time)
{
    if (from.easing == Easing::HOLD)
        return from.value;
    const double part = static_cast<double>(time - from.at_ns) / static_cast<double>(to.at_ns - from.at_ns);
    const double weight = from.easing == Easing::EASE_IN_OUT ? part * part * (3 - 2 * part) : part;
    return from.value + (to.value - from.value) * weight;
}

// Keys for a part of the way from one key to the next. Part of a soft curve is none that an easing draws, so
// short straight lines follow it.
void append_part(Keys& keys, const Keyframe& from, const Keyframe& to, std::int64_t start, std::int64_t end)
{
    if (from.easing != Easing::EASE_IN_OUT || (start == from.at_ns && end == to.at_ns)) {
        keys.push_back({start, between(from, to, start), from.easing});
        return;
    }
    const double share = static_cast<double>(end - start) / static_cast<double>(to.at_ns - from.at_ns);
    const double lines = std::ceil(share * std::sqrt(0.75 * std::abs(to.value - from.value) / TOLERANCE));
    const auto count =
        std::clamp<std::int64_t>(static_cast<std::int64_t>(std::min(lines, 1000.0)), 1, end - start);
    for (std::int64_t line = 0; line < count; ++line) {
        const std::int64_t at = start + (end - start) * line / count;
        keys.push_back({at, between(from, to, at), Easing::LINEAR});
    }
}

// The same values up to a time, with a last key there.
Keys until(const Keys& keys, std::int64_t end)
{
    Keys part;
    double last = keys.front().value;
    for (std::size_t index = 0; index < keys.size() && keys[index].at_ns < end; ++index) {
        const Keyframe& key = keys[index];
        if (index + 1 == keys.size()) {
            part.push_back(key);
            last = key.value;
        } else {
            const std::int64_t until = std::min(end, keys[index + 1].at_ns);
            if (until > key.at_ns)
                append_part(part, key, keys[index + 1], key.at_ns, until);
            else
                part.push_back(key);
            last = until > key.at_ns ? between(key, keys[index + 1], until) : key.value;
        }
    }
    part.push_back({end, last, Easing::HOLD});
    return part;
}

// The same values from a time on, with a first key there.
Keys from(const Keys& keys, std::int64_t start)
{
    const auto next = std::ranges::upper_bound(keys, start, {}, &Keyframe::at_ns);
    Keys part;
    if (next == keys.begin())
        part.push_back({start, next->value, Easing::HOLD});
    else if (next == keys.end())
        part.push_back({start, keys.back().value, Easing::HOLD});
    else
        append_part(part, *std::prev(next), *next, start, next->at_ns);
    part.insert(part.end(), next, keys.end());
    return part;
}

bool is_constant(const Keys& keys)
{
    return std::ranges::all_of(keys, [&](const Keyframe& key) { return key.value == keys.front().value; });
}

}

void sort(Keys& keys)
{
    if (!std::ranges::is_sorted(keys, {}, &Keyframe::at_ns))
        std::ranges::stable_sort(keys, {}, &Keyframe::at_ns);
}

double value_at(const Keys& keys, std::int64_t time, double without_keys)
{
    if (std::ranges::is_sorted(keys, {}, &Keyframe::at_ns))
        return value_in_order(keys, time, without_keys);
    Keys sorted = keys;
    sort(sorted);
    return value_in_order(sorted, time, without_keys);
}

double value_in_order(const Keys& keys, std::int64_t time, double without_keys)
{
    if (keys.empty())
        return without_keys;
    const auto next = std::ranges::upper_bound(keys, time, {}, &Keyframe::at_ns);
    if (next == keys.begin())
        return next->value;
    return next == keys.end() ? keys.back().value : between(*std::prev(next), *next, time);
}

double largest_value(const Keys& keys)
{
    double largest = 0;
    for (const Keyframe& key : keys)
        largest = std::max(largest, key.value);
    return largest;
}

void move(Keys& keys, std::int64_t by)
{
    for (Keyframe& key : keys)
        key.at_ns += by;
}

Keys without(Keys keys, const TimeRange& removed)
{
    sort(keys);
    const std::int64_t length = removed.end_ns - removed.start_ns;
    if (is_constant(keys)) {
        for (Keyframe& key : keys)
            key.at_ns =
                key.at_ns >= removed.end_ns ? key.at_ns - length : std::min(key.at_ns, removed.start_ns);
        return keys;
    }
    Keys rest = until(keys, removed.start_ns);
    Keys after = from(keys, removed.end_ns);
    move(after, -length);
    // No moment shows a key between two others at one time. It stays for masks, which are as large as their
    // largest key.
    const double largest = largest_value(keys);
    if (largest > largest_value(rest) && largest > largest_value(after))
        rest.push_back({removed.start_ns, largest, Easing::HOLD});
    else if (rest.back().value == after.front().value)
        rest.pop_back();
    rest.insert(rest.end(), after.begin(), after.end());
    return rest;
}

Keys with_gap(Keys keys, std::int64_t at, std::int64_t length)
{
    sort(keys);
    if (is_constant(keys)) {
        for (Keyframe& key : keys)
            if (key.at_ns >= at)
                key.at_ns += length;
        return keys;
    }
    Keys rest = until(keys, at);
    Keys after = from(keys, at);
    move(after, length);
    rest.insert(rest.end(), after.begin(), after.end());
    return rest;
}

}
