#include "capture/devices.h"

#include "capture/linux_cameras.h"
#include "capture/linux_screen.h"
#include "capture/linux_sound.h"
#include "capture/synthetic_devices.h"
#include "capture/windows_devices.h"

#include <fmt/format.h>
#include <spdlog/spdlog.h>

#include <algorithm>
#include <cmath>

namespace vellamor::capture
{

namespace
{

constexpr DeviceKind ALL_KINDS[] = {DeviceKind::CAMERA, DeviceKind::MICROPHONE, DeviceKind::AUDIO_OUTPUT,
                                    DeviceKind::SCREEN, DeviceKind::WINDOW};

constexpr Availability BEST_FIRST[] = {Availability::AVAILABLE,
                                       Availability::DEGRADED,
                                       Availability::UNTESTED,
                                       Availability::EXPERIMENTAL,
                                       Availability::MISSING_REQUIREMENT,
                                       Availability::UNSUPPORTED};

std::ptrdiff_t rank(Availability availability)
{
    return std::ranges::find(BEST_FIRST, availability) - std::begin(BEST_FIRST);
}

}

Adapters make_adapters()
{
    Adapters adapters;
#ifdef _WIN32
    adapters.push_back(std::make_unique<WindowsDevices>());
#else
    adapters.push_back(std::make_unique<LinuxCameras>());
    adapters.push_back(std::make_unique<LinuxSound>());
    adapters.push_back(std::make_unique<LinuxScreen>());
#endif
    adapters.push_back(std::make_unique<SyntheticDevices>());
    return adapters;
}

const DeviceAdapter& adapter_for(const Adapters& adapters, const std::string& device_id)
{
    for (const auto& adapter : adapters)
        if (adapter->owns(device_id))
            return *adapter;
    throw AppError(ErrorCode::DEVICE_UNAVAILABLE,
                   "El dispositivo elegido ya no está disponible en este equipo.")
        .with_detail(device_id)
        .with_recovery("Vuelve a elegir el dispositivo en la preparación de la grabación.");
}

std::vector<CaptureDevice> list_devices(const Adapters& adapters, const std::optional<DeviceKind>& kind)
{
    std::vector<CaptureDevice> found;
    for (const DeviceKind wanted : ALL_KINDS) {
        if (kind && *kind != wanted)
            continue;
        for (const auto& adapter : adapters)
            try {
                std::ranges::move(adapter->devices(wanted), std::back_inserter(found));
            } catch (const std::exception& failure) {
                spdlog::warn("no se pudieron enumerar dispositivos ({}): {}", to_text(adapter->backend()),
                             failure.what());
            }
    }
    std::ranges::stable_partition(found, [](const CaptureDevice& device) { return !device.synthetic; });
    return found;
}

std::vector<Capability> capabilities(const Adapters& adapters)
{
    std::vector<Capability> merged;
    for (const auto& adapter : adapters)
        for (Capability& capability : adapter->capabilities()) {
            const auto known = std::ranges::find(merged, capability.id, &Capability::id);
            if (known == merged.end())
                merged.push_back(std::move(capability));
            else if (rank(capability.availability) < rank(known->availability))
                *known = std::move(capability);
        }
    return merged;
}

AppError wrong_device(const std::string& device_id)
{
    return AppError::invalid_input("El dispositivo no sirve para este tipo de pista.").with_detail(device_id);
}

AppError unplugged_device(const TrackRequest& track)
{
    const std::string_view name = track.kind == TrackKind::CAMERA ? "La cámara elegida no está conectada"
                                  : track.kind == TrackKind::MICROPHONE
                                      ? "El micrófono elegido no está conectado"
                                      : "La salida de sonido elegida no está conectada";
    return AppError(ErrorCode::DEVICE_UNAVAILABLE, fmt::format("{}.", name))
        .with_detail(track.device_id)
        .with_recovery("Conecta el dispositivo y vuelve a comprobar, o elige otro de la lista.");
}

std::string frame_rate_text(double fps)
{
    const double whole = std::round(fps);
    return std::abs(fps - whole) < 0.01 ? fmt::format("{:.0f}", whole) : fmt::format("{:.3f}", fps);
}

}
