#pragma once

#include "capture/devices.h"

namespace vellamor::capture
{

class LinuxCameras final : public DeviceAdapter
{
public:
    CaptureBackend backend() const override { return CaptureBackend::LINUX_V4L2; }

    bool owns(std::string_view device_id) const override { return device_id.starts_with("v4l2:"); }

    std::vector<Capability> capabilities() const override;
    std::vector<CaptureDevice> devices(DeviceKind kind) const override;
    DeviceInput input(const TrackRequest& track) const override;
};

// Each size and rate once, in the form that costs least to read, and what most people want first.
std::vector<VideoMode> offered_modes(std::vector<VideoMode> modes);
std::vector<std::string> camera_arguments(const CaptureDevice& camera,
                                          const std::optional<VideoMode>& wanted);

}
