#include "domain/subtitle_script/overlays.h"

#include "domain/time_ranges.h"
#include "domain/timeline/keys.h"
#include "domain/timeline/reading.h"
#include "domain/timeline/windows.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::subtitle_script
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;

std::int64_t rounded(double value)
{
    constexpr double FAR = 1e9;
    return std::isnan(value) ? 0 : static_cast<std::int64_t>(std::round(std::clamp(value, -FAR, FAR)));
}

bool is_constant(const timeline::Keys& keys)
{
    return std::ranges::adjacent_find(keys, [](const Keyframe& a, const Keyframe& b) {
               return std::abs(a.value - b.value) >= 1e-6;
           }) == keys.end();
}

struct Slice {
    TimeRange range;
    double strength = 1;
};

// A region that moves is drawn in short steps, which also fade it in and out.
std::vector<Slice> slices(const TimeRange& range)
{
    const std::int64_t ramp = std::clamp<std::int64_t>(ranges::length(range) / 2, 1, 200 * MILLISECOND);
    std::vector<Slice> found;
    for (std::int64_t start = range.start_ns; start < range.end_ns;) {
        const bool is_steady = ramp < range.end_ns - start && start - range.start_ns >= ramp;
        const std::int64_t end = std::min(start + (is_steady ? 100 : 40) * MILLISECOND, range.end_ns);
        const std::int64_t middle = ranges::midpoint({start, end});
        const auto from_edge = static_cast<double>(std::min(range.end_ns - middle, middle - range.start_ns));
        found.push_back({{start, end}, std::clamp(from_edge / static_cast<double>(ramp), 0.0, 1.0)});
        start = end;
    }
    return found;
}

unsigned alpha(double opacity)
{
    return static_cast<unsigned>(std::clamp(std::round(255 - 255 * opacity), 0.0, 255.0));
}

std::string region_events(const RegionHighlightItem& region, const TimeRange& range, const Frame& frame,
                          std::string_view fill)
{
    const double border = std::max(std::round(frame.shorter_side() * 0.006), 4.0);
    const double width = frame.width;
    const double height = frame.height;
    const bool moves =
        !(is_constant(region.x) && is_constant(region.y) && is_constant(region.w) && is_constant(region.h));
    const std::string_view fade = moves ? "" : "\\fad(200,200)";
    std::string events;
    for (const Slice& slice : moves ? slices(range) : std::vector<Slice>{{range}}) {
        const auto [x, y, box_width, box_height] =
            timeline::region_box(region, ranges::midpoint(slice.range), frame.width, frame.height);
        const Box box = {static_cast<double>(x), static_cast<double>(y), static_cast<double>(x + box_width),
                         static_cast<double>(y + box_height)};
        const std::string start = time(slice.range.start_ns);
        const std::string end = time(slice.range.end_ns);
        if (region.focus)
            events += shape(0, start, end, "#000000",
                            alpha(std::clamp(region.dim_opacity, 0.0, 0.9) * slice.strength), fade,
                            rectangle({0, 0, width, height}) + " " + hole(box));
        const Box outer = {std::max(box.left - border, 0.0), std::max(box.top - border, 0.0),
                           std::min(box.right + border, width), std::min(box.bottom + border, height)};
        events += shape(1, start, end, fill, alpha(slice.strength), fade, rectangle(outer) + " " + hole(box));
    }
    return events;
}

}

std::string click_script(const std::vector<ClickPoint>& clicks, const Frame& frame, double radius,
                         std::string_view fill)
{
    constexpr std::int64_t LENGTH = 500 * MILLISECOND;
    const std::int64_t r = rounded(frame.shorter_side() * std::clamp(radius, 0.005, 0.2));
    // Of the Bézier curves that together look like a circle.
    const std::int64_t k = rounded(static_cast<double>(r) * 0.5523);
    const std::string circle =
        fmt::format("m 0 {1} b {2} {1} {0} {3} {0} 0 b {0} {2} {2} {0} 0 {0} b {3} {0} {1} {2} "
                    "{1} 0 b {1} {3} {3} {1} 0 {1}",
                    r, -r, k, -k);
    std::string script =
        header(frame) +
        fmt::format("Style: Click,Arial,20,{},&H000000FF,&H00000000,&H00000000,0,0,0,0,100,100,0,0,"
                    "1,0,0,7,0,0,0,1\n",
                    color(fill, 0x70)) +
        std::string(EVENTS);
    for (const ClickPoint& click : clicks)
        script +=
            fmt::format("Dialogue: 1,{},{},Click,,0,0,0,,{{\\an7\\pos({},{})\\fad(40,220)\\p1}}{}{{\\p0}}\n",
                        time(click.at_ns), time(click.at_ns + LENGTH), rounded(frame.width * click.x),
                        rounded(frame.height * click.y), circle);
    return script;
}

std::optional<std::string> region_script(const EditDecisionList& edl, const Frame& frame,
                                         std::string_view default_color)
{
    std::string events;
    for (const auto& [track, item, region] : timeline::items<RegionHighlightItem>(edl)) {
        const std::string_view own = region.color ? std::string_view(*region.color) : std::string_view();
        events += region_events(region,
                                {item.timeline.start_ns,
                                 std::min(item.timeline.end_ns, std::max<std::int64_t>(edl.duration_ns, 1))},
                                frame, parse_color(own) ? own : default_color);
    }
    if (events.empty())
        return {};
    return header(frame, "ScaledBorderAndShadow: yes\n") + std::string(SHAPE_STYLE) + std::string(EVENTS) +
           events;
}

}
