#pragma once

#include "core/error.h"
#include "core/records/platform.h"
#include "domain/records/sessions.h"

#include <memory>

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

CHOICE(CheckOutcome, OK, WARNING, ERROR, NOT_APPLICABLE)

// What was found before a recording. Only an ERROR stands in its way.
struct PreflightCheck {
    std::string id;
    std::string label;
    CheckOutcome outcome{};
    std::string message;
    std::optional<std::string> recovery;
};
RECORD(PreflightCheck, id, label, outcome, message, recovery)

// How much may wait for a slow encoder. Pictures are large, and what waits at the end of a recording is lost:
// with few of them a device leaves some out and the time stays whole. Of sound nothing may be left out.
inline constexpr std::string_view WAITING_PICTURES = "4";
inline constexpr std::string_view WAITING_SOUNDS = "1024";

struct CaptureFailure {
    IncidentKind kind{};
    std::string message;
    std::string recovery;
};

// What some devices need for as long as they are recorded.
class DeviceSource
{
public:
    virtual ~DeviceSource() = default;

    // Why nothing comes any more, once it is certain that nothing will. Asked by one thread at a time.
    virtual std::optional<CaptureFailure> end() { return std::nullopt; }

    // The name of the one that the system records instead, until this one is back. Asked likewise.
    virtual std::optional<std::string> substitute() { return std::nullopt; }

    // How it has to be opened from now on, once that is another way than at first. No arguments while there
    // is nothing to open. Asked likewise.
    virtual std::optional<std::vector<std::string>> reopening() { return std::nullopt; }
};

// How ffmpeg opens a device.
struct DeviceInput {
    std::vector<std::string> arguments;
    std::string clock_source;
    bool synthetic = false;
    std::shared_ptr<DeviceSource> source = {};
    // The sound system has to find out its own delay first: until then its time stamps run ahead of the
    // sound.
    bool learns_delay = false;
    // Fits pictures of another size into those of the beginning.
    std::string fitting = {};
};

// The user or his computer doesn't give this device now. The others are recorded without it.
struct DeviceRefused : AppError {
    explicit DeviceRefused(AppError reason) : AppError(std::move(reason)) {}
};

// Knows how the devices of one kind of system are found and opened. Has no state, so that any thread may ask.
class DeviceAdapter
{
public:
    virtual ~DeviceAdapter() = default;

    virtual CaptureBackend backend() const = 0;
    virtual bool owns(std::string_view device_id) const = 0;
    virtual std::vector<Capability> capabilities() const = 0;
    // Empty when it can't be found out.
    virtual std::vector<CaptureDevice> devices(DeviceKind kind) const = 0;

    virtual std::vector<PreflightCheck> checks() const { return {}; }

    // Fails when the device isn't there or gives something else than the track wants, or with DeviceRefused.
    virtual DeviceInput input(const TrackRequest& track) const = 0;
};

using Adapters = std::vector<std::unique_ptr<const DeviceAdapter>>;

// Those of the system on which the program runs, then the synthetic sources.
Adapters make_adapters();

const DeviceAdapter& adapter_for(const Adapters& adapters, const std::string& device_id);
// Real devices first.
std::vector<CaptureDevice> list_devices(const Adapters& adapters, const std::optional<DeviceKind>& kind);
// What all adapters can do, each thing once.
std::vector<Capability> capabilities(const Adapters& adapters);

AppError wrong_device(const std::string& device_id);
// One that was there when the user chose it.
AppError unplugged_device(const TrackRequest& track);
// "30", or "29.970".
std::string frame_rate_text(double fps);

}
