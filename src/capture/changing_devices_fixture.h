#pragma once

#include "capture/devices.h"

#include <mutex>

namespace vellamor::capture
{

// A screen and a microphone that are opened in another way when a test says so, as after a change of the
// size, or with what is left once one was unplugged.
struct ChangingDevices {
    class Source : public DeviceSource
    {
    public:
        void open(std::vector<std::string> wanted)
        {
            const std::lock_guard lock(mutex);
            arguments = std::move(wanted);
        }

        std::optional<std::vector<std::string>> reopening() override
        {
            const std::lock_guard lock(mutex);
            return arguments;
        }

    private:
        std::mutex mutex;
        std::optional<std::vector<std::string>> arguments;
    };

    class Adapter : public DeviceAdapter
    {
    public:
        explicit Adapter(const ChangingDevices& devices)
            : screen(devices.screen), microphone(devices.microphone)
        {
        }

        CaptureBackend backend() const override { return CaptureBackend::LINUX_X11; }

        bool owns(std::string_view device_id) const override { return device_id == ID; }

        std::vector<Capability> capabilities() const override { return {}; }

        std::vector<CaptureDevice> devices(DeviceKind) const override { return {}; }

        DeviceInput input(const TrackRequest& track) const override
        {
            if (track.kind == TrackKind::MICROPHONE)
                return {.arguments = sound(), .clock_source = "lavfi", .source = microphone};
            return {.arguments = picture("320x180"),
                    .clock_source = "lavfi",
                    .source = screen,
                    .fitting = "scale=320:180"};
        }

    private:
        const std::shared_ptr<Source> screen;
        const std::shared_ptr<Source> microphone;
    };

    static std::vector<std::string> picture(std::string_view size)
    {
        return {"-re", "-f", "lavfi", "-i", "testsrc=rate=30:size=" + std::string(size)};
    }

    static std::vector<std::string> sound() { return {"-re", "-f", "lavfi", "-i", "sine=r=48000"}; }

    static constexpr std::string_view ID = "changing:device";

    const std::shared_ptr<Source> screen = std::make_shared<Source>();
    const std::shared_ptr<Source> microphone = std::make_shared<Source>();
};

}
