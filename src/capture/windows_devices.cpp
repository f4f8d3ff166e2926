/*
 * Connects Windows devices with ffmpeg in both directions. devices() has ffmpeg list what
 * DirectShow knows and turns the text into devices, whose ids carry a prefix and the name. input()
 * takes such an id apart again and builds the arguments that open it. The prefixes written by the
 * parser and those expected by input() must therefore stay the same; the desktop has one fixed id
 * and is never looked up.
 */
#include "capture/windows_devices.h"

#include "core/process/tools.h"
#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::capture
{

namespace
{

// Given out by devices() and compared as a whole by input(), so there is one desktop and no choice
// of monitor.
constexpr std::string_view DESKTOP = "gdigrab:desktop";

// ffmpeg takes a colon for the start of another device, and a dash for an option.
bool can_be_opened(std::string_view name)
{
    // "USB Mic" passes, "Cam: front" and "-cam" don't. The parser leaves such devices out of the
    // list, and input() asks again because its id comes with the request.
    return !name.empty() && !name.starts_with('-') && name.find_first_of("\":") == std::string_view::npos;
}

DeviceInput opened(std::vector<std::string> arguments)
{
    return {.arguments = std::move(arguments), .clock_source = "device-wallclock"};
}

DeviceInput desktop(const TrackRequest& track, const VideoMode& mode)
{
    std::vector<std::string> arguments = {"-f",
                                          "gdigrab",
                                          "-thread_queue_size",
                                          std::string(WAITING_PICTURES),
                                          "-framerate",
                                          frame_rate_text(mode.fps),
                                          "-draw_mouse",
                                          track.capture_cursor ? "1" : "0"};
    // These options stand before "-i", as ffmpeg applies options to the input that follows them.
    // Halving and doubling whole numbers rounds the size down to even, which video with halved
    // colour resolution needs: 1281x721 becomes 1280x720.
    if (const auto& region = track.region)
        for (std::string argument :
             {std::string("-offset_x"), std::to_string(std::max(region->x, 0)), std::string("-offset_y"),
              std::to_string(std::max(region->y, 0)), std::string("-video_size"),
              fmt::format("{}x{}", region->width / 2 * 2, region->height / 2 * 2)})
            arguments.push_back(std::move(argument));
    arguments.insert(arguments.end(), {"-i", "desktop"});
    return opened(std::move(arguments));
}

}

// Newer versions write "(video)" or "(audio)" behind each name, older ones a heading above the names.
std::vector<CaptureDevice> parse_directshow_devices(std::string_view listing, DeviceKind kind)
{
    std::vector<CaptureDevice> devices;
    // The kind under the last heading, for listings that don't mark the single names. It stays
    // empty if there is no heading.
    std::optional<DeviceKind> section;
    for (const std::string_view line : text::split(listing, '\n')) {
        if (line.find("DirectShow video devices") != std::string_view::npos) {
            section = DeviceKind::CAMERA;
            continue;
        }
        if (line.find("DirectShow audio devices") != std::string_view::npos) {
            section = DeviceKind::MICROPHONE;
            continue;
        }
        const std::size_t start = line.find('"');
        // A line without a quote passes its "not found" on to the end, so one check covers both
        // quotes. The lines with an alternative name are quoted too and would otherwise show each
        // device twice.
        const std::size_t end = start == std::string_view::npos ? start : line.find('"', start + 1);
        if (end == std::string_view::npos || line.find("Alternative name") != std::string_view::npos)
            continue;
        const std::string name(line.substr(start + 1, end - start - 1));
        // Begins at the closing quote, so an "(audio)" inside the name itself doesn't decide the
        // kind.
        const std::string_view rest = line.substr(end);
        // A mark behind the name outranks the heading.
        auto found = section;
        if (rest.find("(audio)") != std::string_view::npos)
            found = DeviceKind::MICROPHONE;
        else if (rest.find("(video)") != std::string_view::npos)
            found = DeviceKind::CAMERA;
        // A name with neither mark nor heading has no kind, which differs from any that is asked
        // for, so it is skipped.
        if (found != kind || !can_be_opened(name))
            continue;
        // The first device that is accepted becomes the default; those skipped above don't count.
        CaptureDevice device = {.kind = kind,
                                .backend = CaptureBackend::WINDOWS_DSHOW,
                                .label = name,
                                .is_default = devices.empty()};
        if (kind == DeviceKind::CAMERA) {
            device.id = "dshow:video:" + name;
            // Offered for every camera without asking it, so a listed mode is no promise that the
            // camera can deliver it.
            device.video_modes = {{1920, 1080, 30, {}}, {1280, 720, 30, {}}};
        } else {
            device.id = "dshow:audio:" + name;
            // Judged by the name alone, in any spelling of capitals.
            device.latency_uncalibrated = text::lower(name).find("bluetooth") != std::string::npos;
        }
        devices.push_back(std::move(device));
    }
    return devices;
}

// Fixed answers: neither ffmpeg nor a device is asked, so they are the same on every computer.
std::vector<Capability> WindowsDevices::capabilities() const
{
    const auto capability = [](std::string id, std::string label, Availability availability,
                               std::string note) {
        return Capability{std::move(id), std::move(label), availability, std::move(note),
                          "ffmpeg dshow / gdigrab"};
    };
    const std::string untested = "Escrito para Windows, pero aún sin probar en un equipo con Windows.";
    return {
        capability("capture.camera", "Cámara", Availability::UNTESTED, untested),
        capability("capture.microphone", "Micrófono", Availability::UNTESTED, untested),
        capability("capture.screen", "Pantalla", Availability::UNTESTED, untested),
        capability("capture.window", "Ventana concreta", Availability::UNSUPPORTED,
                   "En Windows todavía no se puede grabar una sola ventana. Graba la región en la que está."),
        capability("capture.system_audio", "Audio del sistema", Availability::UNSUPPORTED,
                   "En Windows todavía no se graba lo que suena en el equipo."),
        capability("capture.clicks", "Clics del ratón", Availability::UNSUPPORTED,
                   "En Windows no se puede registrar dónde haces clic."),
    };
}

std::vector<CaptureDevice> WindowsDevices::devices(DeviceKind kind) const
{
    if (kind == DeviceKind::SCREEN)
        return {{.id = std::string(DESKTOP),
                 .kind = kind,
                 .backend = CaptureBackend::WINDOWS_DSHOW,
                 .label = "Escritorio completo",
                 .is_default = true}};
    if (kind != DeviceKind::CAMERA && kind != DeviceKind::MICROPHONE)
        return {};
    const auto ffmpeg = find_tool("ffmpeg");
    // "dummy" is no device. ffmpeg prints the list among its messages and then fails to open the
    // input, which is why the error output is read. Without ffmpeg or an answer the list is empty,
    // and nothing is thrown.
    const auto answer =
        ffmpeg ? ask_tool(*ffmpeg, {"-hide_banner", "-list_devices", "true", "-f", "dshow", "-i", "dummy"})
               : std::optional<ToolOutput>();
    return answer ? parse_directshow_devices(answer->errors, kind) : std::vector<CaptureDevice>();
}

DeviceInput WindowsDevices::input(const TrackRequest& track) const
{
    constexpr std::string_view CAMERA = "dshow:video:";
    constexpr std::string_view MICROPHONE = "dshow:audio:";
    // A request without a mode gets the default values of VideoMode. The microphone doesn't use
    // them.
    const VideoMode mode = track.video_mode.value_or(VideoMode());
    const std::string_view id = track.device_id;
    if (track.kind == TrackKind::SCREEN && id == DESKTOP)
        return desktop(track, mode);
    // Kind and prefix must agree. "dshow:video:USB Cam" is opened as "video=USB Cam".
    if (track.kind == TrackKind::CAMERA && id.starts_with(CAMERA) && can_be_opened(id.substr(CAMERA.size())))
        return opened({"-f", "dshow", "-thread_queue_size", std::string(WAITING_PICTURES), "-video_size",
                       fmt::format("{}x{}", mode.width, mode.height), "-framerate", frame_rate_text(mode.fps),
                       "-i", fmt::format("video={}", id.substr(CAMERA.size()))});
    if (track.kind == TrackKind::MICROPHONE && id.starts_with(MICROPHONE) &&
        can_be_opened(id.substr(MICROPHONE.size())))
        return opened({"-f", "dshow", "-thread_queue_size", std::string(WAITING_SOUNDS), "-i",
                       fmt::format("audio={}", id.substr(MICROPHONE.size()))});
    // Reached when the id belongs to another kind, as with a camera track and a "dshow:audio:" id,
    // when the name can't be opened, and for kinds of track that aren't handled above.
    throw wrong_device(track.device_id);
}

}
