#include "domain/timeline/windows.h"

#include "domain/timeline/keys.h"
#include "domain/timeline/reading.h"

#include <algorithm>
#include <cmath>

namespace vellamor::timeline
{

namespace
{

// Even, as the pictures' colours need it.
std::uint32_t box_length(const Keys& keys, std::uint32_t frame)
{
    const double wanted = std::min<double>(std::max(std::round(largest_value(keys) * frame), 8.0), frame);
    return static_cast<std::uint32_t>(wanted) & ~1U;
}

std::uint32_t box_start(const Keys& starts, const Keys& lengths, std::int64_t time, std::uint32_t frame,
                        std::uint32_t length)
{
    const double middle = value_at(starts, time, 0) + value_at(lengths, time, 0) / 2;
    return static_cast<std::uint32_t>(
        std::clamp(std::round(middle * frame - length / 2.0), 0.0, static_cast<double>(frame - length)));
}

}

NormRect zoom_window(const ZoomItem& zoom, std::int64_t time)
{
    const double size = 1 / std::clamp(value_at(zoom.scale, time, 1), 1.0, 8.0);
    const auto start = [&](const Keys& centers) {
        return std::clamp(value_at(centers, time, 0.5) - size / 2, 0.0, 1 - size);
    };
    return {start(zoom.center_x), start(zoom.center_y), size, size};
}

PixelBox mask_box(const MaskItem& mask, std::int64_t time, std::uint32_t width, std::uint32_t height)
{
    const std::uint32_t box_width = box_length(mask.w, width);
    const std::uint32_t box_height = box_length(mask.h, height);
    return {box_start(mask.x, mask.w, time, width, box_width),
            box_start(mask.y, mask.h, time, height, box_height), box_width, box_height};
}

PixelBox region_box(const RegionHighlightItem& region, std::int64_t time, std::uint32_t width,
                    std::uint32_t height)
{
    constexpr double LEAST = 8;
    const auto side = [&](const Keys& starts, const Keys& lengths, double frame) {
        const double start = std::clamp(value_at(starts, time, 0) * frame, 0.0, frame - LEAST);
        const double end = std::min(start + std::max(LEAST, value_at(lengths, time, 0) * frame), frame);
        return std::pair(static_cast<std::uint32_t>(std::round(start)),
                         static_cast<std::uint32_t>(std::round(end)));
    };
    const auto [left, right] = side(region.x, region.w, width);
    const auto [top, bottom] = side(region.y, region.h, height);
    return {left, top, right - left, bottom - top};
}

std::vector<TransitionWindow> transition_windows(const EditDecisionList& edl)
{
    // So close to an end of the piece it belongs to that end.
    constexpr std::int64_t CLOSE = 50'000'000;
    std::vector<TransitionWindow> windows;
    const std::int64_t total = edl.duration_ns;
    for (const auto& [track, item, transition] : items<TransitionItem>(edl)) {
        const std::int64_t length =
            static_cast<std::int64_t>(std::clamp<std::uint32_t>(transition.duration_ms, 100, 1000)) *
            1'000'000;
        TransitionWindow window = {transition.style, 0, std::min(length, total)};
        if (item.timeline.start_ns > CLOSE) {
            if (item.timeline.end_ns < total - CLOSE) {
                const std::int64_t middle = (item.timeline.start_ns + item.timeline.end_ns) / 2;
                window.start_ns = std::max<std::int64_t>(middle - length / 2, 0);
                window.end_ns = std::min(middle + length / 2, total);
            } else {
                window.start_ns = std::max<std::int64_t>(total - length, 0);
                window.end_ns = total;
            }
        }
        if (window.start_ns < window.end_ns)
            windows.push_back(window);
    }
    return windows;
}

}
