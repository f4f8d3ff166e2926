#pragma once

#include "capture/devices.h"

namespace vellamor::capture
{

class LinuxScreen final : public DeviceAdapter
{
public:
    CaptureBackend backend() const override { return CaptureBackend::LINUX_X11; }

    bool owns(std::string_view device_id) const override { return device_id.starts_with("x11:"); }

    std::vector<Capability> capabilities() const override;
    std::vector<CaptureDevice> devices(DeviceKind kind) const override;
    DeviceInput input(const TrackRequest& track) const override;
};

// There the X server shows only its own windows, and no desktop.
bool is_wayland();

struct ScreenSize {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};

// The part of the region, or of everything, that lies on the screen, with even sides as the encoder wants
// them. Nothing is left of a region beside the screen.
std::optional<ScreenRegion> visible_region(const ScreenSize& screen,
                                           const std::optional<ScreenRegion>& region);
AppError outside_the_screen();

}
