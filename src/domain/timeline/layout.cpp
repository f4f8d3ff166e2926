#include "domain/timeline/layout.h"

#include <algorithm>
#include <cmath>

namespace vellamor::timeline
{

namespace
{

bool stands_as(const MediaItem& media, const Look& look)
{
    if (media.shape.value_or(MediaShape::RECTANGLE) != look.shape ||
        media.placement.has_value() != look.placement.has_value())
        return false;
    if (!look.placement)
        return true;
    const NormRect& a = *media.placement;
    const NormRect& b = *look.placement;
    return std::abs(a.x - b.x) + std::abs(a.y - b.y) + std::abs(a.w - b.w) + std::abs(a.h - b.h) < 1e-6;
}

}

Layout layout(const Frame& frame, const std::optional<Frame>& screen)
{
    if (!screen)
        return {};
    if (frame.is_landscape())
        return {.screen = {}, .camera = {NormRect{0.79, 0.62, 0.18, 0.32}, MediaShape::CIRCLE}};
    const double width = std::max(frame.width, 1U);
    const double height = std::max(frame.height, 1U);
    const double top = height > 1.5 * width ? 0.12 : 0.06;
    const double screen_height = std::min(screen->height * width / std::max(screen->width, 1U) / height, 0.6);
    const double camera_height = std::max(std::min(496.8 / height, 1 - top - screen_height - 0.2), 0.12);
    const double camera_width = camera_height * height / width;
    return {
        .screen = {NormRect{0, top, 1, screen_height}, MediaShape::RECTANGLE},
        .camera = {NormRect{(1 - camera_width) / 2, top + screen_height + 0.03, camera_width, camera_height},
                   MediaShape::ROUNDED}};
}

MediaItem laid_out_anew(MediaItem media, EdlTrackKind track, const Layout& before, const Layout& after)
{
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
