#include "media/render/expressions.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <functional>

namespace vellamor::media
{

namespace
{

std::string choose(std::string_view variable, const Step* first, const Step* end)
{
    if (end - first == 1)
        return first->value;
    const Step* middle = first + (end - first) / 2;
    return fmt::format("if(lt({},{}),{},{})", variable, middle->from, choose(variable, first, middle),
                       choose(variable, middle, end));
}

std::string multiply(const std::string* first, const std::string* end)
{
    if (end - first == 1)
        return *first;
    const std::string* middle = first + (end - first) / 2;
    return fmt::format("({}*{})", multiply(first, middle), multiply(middle, end));
}

std::string within(std::string_view variable, const std::vector<Span>& spans,
                   const std::function<double(std::int64_t)>& limit)
{
    std::vector<Step> steps = {{0, "0"}};
    for (const Span& span : spans) {
        steps.push_back({limit(span.start), "1"});
        steps.push_back({limit(span.end), "0"});
    }
    return stepwise(variable, steps);
}

std::string way(std::string_view time, const Keyframe& from, const Keyframe& to)
{
    const double change = to.value - from.value;
    if (from.easing == Easing::HOLD || std::abs(change) < 1e-9)
        return fmt::format("{:.6f}", from.value);
    const std::string part =
        fmt::format("clip(({}-{:.6f})/{:.6f},0,1)", time, static_cast<double>(from.at_ns) / 1e9,
                    std::max(static_cast<double>(to.at_ns - from.at_ns) / 1e9, 1e-6));
    if (from.easing == Easing::LINEAR)
        return fmt::format("({:.6f}+{:.6f}*{})", from.value, change, part);
    return fmt::format("(st(0,{2});{0:.6f}+{1:.6f}*ld(0)*ld(0)*(3-2*ld(0)))", from.value, change, part);
}

}

std::int64_t Grid::at(std::int64_t ns) const
{
    // Times are kept in whole nanoseconds, which may lie a little behind.
    constexpr double ALMOST = 0.001;
    return static_cast<std::int64_t>(std::ceil(static_cast<double>(ns) / 1e9 * per_second - ALMOST));
}

std::int64_t Grid::ns(std::int64_t number) const
{
    return std::llround(static_cast<double>(number) / per_second * 1e9);
}

double Grid::limit_before(std::int64_t number) const
{
    return (static_cast<double>(number) - 0.5) / per_second;
}

std::string stepwise(std::string_view variable, const std::vector<Step>& steps)
{
    return choose(variable, steps.data(), steps.data() + steps.size());
}

std::string product(const std::vector<std::string>& factors)
{
    return multiply(factors.data(), factors.data() + factors.size());
}

std::string within(std::string_view variable, const std::vector<Span>& spans)
{
    return within(variable, spans, [](std::int64_t number) { return static_cast<double>(number); });
}

std::string enabled(const Grid& frames, const std::vector<Span>& spans)
{
    return fmt::format("enable='{}'",
                       within("t", spans, [&](std::int64_t number) { return frames.limit_before(number); }));
}

std::string keyed(std::string_view time, const Grid& frames, timeline::Keys keys, double without_keys)
{
    if (keys.empty())
        return fmt::format("{:.6f}", without_keys);
    std::ranges::stable_sort(keys, {}, &Keyframe::at_ns);
    std::vector<Step> steps = {{0, fmt::format("{:.6f}", keys.front().value)}};
    for (std::size_t index = 0; index < keys.size(); ++index)
        steps.push_back({frames.limit_before(frames.at(keys[index].at_ns)),
                         way(time, keys[index], keys[std::min(index + 1, keys.size() - 1)])});
    return stepwise(time, steps);
}

}
