#include "domain/timeline/layout.h"

#include <algorithm>
#include <cmath>

namespace vellamor::timeline
{

namespace
{

bool is_same(const NormRect& a, const NormRect& b)
{
    return std::abs(a.x - b.x) + std::abs(a.y - b.y) + std::abs(a.w - b.w) + std::abs(a.h - b.h) < 1e-6;
}

bool stands_as(const MediaItem& media, const Look& look)
{
    if (media.shape.value_or(MediaShape::RECTANGLE) != look.shape ||
        media.placement.has_value() != look.placement.has_value())
        return false;
    return !look.placement || is_same(*media.placement, *look.placement);
}

}

Layout layout(const Frame& frame, const std::optional<Frame>& screen)
{
    if (!screen)
        return {.frame = frame};
    if (frame.is_landscape())
        return {
            .screen = {}, .camera = {NormRect{0.79, 0.62, 0.18, 0.32}, MediaShape::CIRCLE}, .frame = frame};
    const double width = std::max(frame.width, 1U);
    const double height = std::max(frame.height, 1U);
    const double top = height > 1.5 * width ? 0.12 : 0.06;
    const double screen_height = std::min(screen->height * width / std::max(screen->width, 1U) / height, 0.6);
    const double camera_height =
        std::max(std::min(0.46 * width / height, 1 - top - screen_height - 0.2), 0.12);
    const double camera_width = camera_height * height / width;
    return {
        .screen = {NormRect{0, top, 1, screen_height}, MediaShape::RECTANGLE},
        .camera = {NormRect{(1 - camera_width) / 2, top + screen_height + 0.03, camera_width, camera_height},
                   MediaShape::ROUNDED},
        .frame = frame};
}

NormRect whole_in(const Frame& frame, const Frame& source)
{
    const double excess = double(std::max(source.width, 1U)) * std::max(frame.height, 1U) /
                          (double(std::max(source.height, 1U)) * std::max(frame.width, 1U));
    return excess > 1 ? NormRect{0, (1 - 1 / excess) / 2, 1, 1 / excess}
                      : NormRect{(1 - excess) / 2, 0, excess, 1};
}

MediaItem laid_out_anew(MediaItem media, EdlTrackKind track, const Frame& source, const Layout& before,
                        const Layout& after)
{
    if (!media.crop && media.placement && is_same(*media.placement, whole_in(before.frame, source))) {
        media.placement = whole_in(after.frame, source);
        return media;
    }
    const bool is_screen = track == EdlTrackKind::SCREEN;
    if (!is_screen && track != EdlTrackKind::WEBCAM)
        return media;
    if (stands_as(media, is_screen ? before.screen : before.camera)) {
        const Look& look = is_screen ? after.screen : after.camera;
        media.placement = look.placement;
        media.shape = look.shape;
    }
    return media;
}

}
