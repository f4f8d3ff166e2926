#pragma once

#include "capture/devices.h"

namespace vellamor::capture
{

class WindowsDevices final : public DeviceAdapter
{
public:
    CaptureBackend backend() const override { return CaptureBackend::WINDOWS_DSHOW; }

    bool owns(std::string_view device_id) const override
    {
        return device_id.starts_with("dshow:") || device_id.starts_with("gdigrab:");
    }

    std::vector<Capability> capabilities() const override;
    std::vector<CaptureDevice> devices(DeviceKind kind) const override;
    DeviceInput input(const TrackRequest& track) const override;
};

// The cameras or microphones among what ffmpeg prints about DirectShow.
std::vector<CaptureDevice> parse_directshow_devices(std::string_view listing, DeviceKind kind);

}
