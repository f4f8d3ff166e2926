#pragma once

#include "capture/devices.h"

namespace vellamor::capture
{

// Test pictures and sounds that ffmpeg makes, for a computer without camera and microphone. Every five
// seconds the picture flashes and the sound beeps, at the same moment.
class SyntheticDevices final : public DeviceAdapter
{
public:
    CaptureBackend backend() const override { return CaptureBackend::SYNTHETIC; }

    bool owns(std::string_view device_id) const override { return device_id.starts_with("synthetic:"); }

    std::vector<Capability> capabilities() const override;
    std::vector<CaptureDevice> devices(DeviceKind kind) const override;
    std::vector<PreflightCheck> checks() const override;
    DeviceInput input(const TrackRequest& track) const override;
};

}
