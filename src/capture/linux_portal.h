#pragma once

#include "capture/devices.h"
#include "core/context.h"
#include "domain/records/shared_screen.h"

namespace vellamor::capture
{

// The screen of a Wayland desktop, which asks its user what he wants to share. What he has allowed is kept,
// so that he is asked once.
class LinuxPortal final : public DeviceAdapter
{
public:
    // The user has to find his screen among others.
    explicit LinuxPortal(AppContext& context, std::chrono::seconds patience = std::chrono::seconds(90))
        : context(context), patience(patience)
    {
    }

    CaptureBackend backend() const override { return CaptureBackend::LINUX_PORTAL; }

    bool owns(std::string_view device_id) const override { return device_id.starts_with("portal:"); }

    std::vector<Capability> capabilities() const override;
    std::vector<CaptureDevice> devices(DeviceKind kind) const override;
    // Waits for the user's answer.
    DeviceInput input(const TrackRequest& track) const override;

private:
    AppContext& context;
    const std::chrono::seconds patience;
};

struct DeviceArg {
    std::string device_id;
};
RECORD(DeviceArg, device_id)

// The desktop asks again the next time.
void forget_permission(AppContext& context, const DeviceArg& device);

// By which way this computer's screen is recorded, and the packages without which there is none.
struct ScreenWay {
    std::vector<std::string> missing;
    std::optional<std::string> way;
};
RECORD(ScreenWay, missing, way)

ScreenWay screen_way();

}
