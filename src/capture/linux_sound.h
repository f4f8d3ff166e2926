#pragma once

#include "capture/devices.h"

namespace vellamor::capture
{

// Microphones, and what the computer plays. PipeWire answers as PulseAudio does.
class LinuxSound final : public DeviceAdapter
{
public:
    CaptureBackend backend() const override { return CaptureBackend::LINUX_PULSE; }

    bool owns(std::string_view device_id) const override { return device_id.starts_with("pulse:"); }

    std::vector<Capability> capabilities() const override;
    std::vector<CaptureDevice> devices(DeviceKind kind) const override;
    DeviceInput input(const TrackRequest& track) const override;
};

// Reads what ffmpeg prints about the sources of sound.
std::vector<CaptureDevice> parse_sound_sources(std::string_view listing);

}
