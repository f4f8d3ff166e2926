#pragma once

#include "core/error.h"
#include "core/records/platform.h"
#include "core/records/sessions.h"

namespace vellamor::capture
{

CHOICE(DeviceKind, CAMERA, MICROPHONE, AUDIO_OUTPUT, SCREEN, WINDOW)

struct DevicesArgs {
    std::optional<DeviceKind> kind;
};
RECORD(DevicesArgs, kind)

struct VideoMode {
    std::uint32_t width = 1920;
    std::uint32_t height = 1080;
    double fps = 30;
    std::optional<std::string> pixel_format;
};
RECORD(VideoMode, width, height, fps, pixel_format)

struct ScreenRegion {
    std::int32_t x = 0;
    std::int32_t y = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};
RECORD(ScreenRegion, x, y, width, height)

struct CaptureDevice {
    std::string id;
    DeviceKind kind{};
    CaptureBackend backend{};
    std::string label;
    bool is_default = false;
    std::vector<VideoMode> video_modes;
    // Sound that reaches this computer late by a time that nobody knows, as over Bluetooth.
    bool latency_uncalibrated = false;
    bool synthetic = false;
};
RECORD(CaptureDevice, id, kind, backend, label, is_default, video_modes, latency_uncalibrated, synthetic)

// What the user wants to be recorded from one device.
struct TrackRequest {
    TrackKind kind{};
    std::string device_id;
    std::optional<VideoMode> video_mode;
    std::optional<ScreenRegion> region;
    bool capture_cursor = false;
};
RECORD(TrackRequest, kind, device_id, video_mode, region, DEFAULTED(capture_cursor))

}
