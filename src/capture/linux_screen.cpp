/*
 * Records an X11 desktop, or a region of it, with ffmpeg's x11grab. input() measures the screen
 * with ffprobe, cuts the region to it and builds the arguments. It also leaves a WatchedScreen,
 * whose thread measures again after each pause of a second and prepares new arguments once the
 * size has changed; reopening() hands them over under a mutex. On Wayland no screen is offered
 * here, and the portal adapter, which takes over there, shares is_wayland(), visible_region() and
 * outside_the_screen().
 */
#include "capture/linux_screen.h"

#include "core/process/ffmpeg.h"
#include "core/process/tools.h"
#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <thread>

namespace vellamor::capture
{

namespace
{

// An unset variable reads as an empty one, since a string must not be built from null.
std::string variable(const char* name)
{
    const char* value = std::getenv(name);
    return value ? value : "";
}

// ffprobe opens the display as an input and prints its size in one line, such as 1920,1080.
ScreenSize size_of(const std::string& display)
{
    const auto answer = ask_tool(ffprobe_path(), {"-v", "error", "-f", "x11grab", "-show_entries",
                                                  "stream=width,height", "-of", "csv=p=0", "-i", display});
    const std::string line = answer ? answer->first_line() : "";
    const auto sides = text::split(line, ',');
    const auto width = text::to_number<std::uint32_t>(text::trim(sides.front()));
    const auto height = text::to_number<std::uint32_t>(text::trim(sides.back()));
    // With a single piece, front and back are the same, so the count is tested too: 1920 alone
    // must not pass as 1920 by 1920.
    if (sides.size() != 2 || !width || !height)
        throw AppError(ErrorCode::DEVICE_UNAVAILABLE, "No se puede ver la pantalla de este equipo.")
            .with_detail(answer ? answer->errors : display)
            .with_recovery(
                "Cierra la sesión de tu escritorio, vuelve a entrar y elige de nuevo la pantalla.");
    return {*width, *height};
}

// ffmpeg applies these options to the input that follows them, so -i and the display come last.
// The region must already lie on the screen, as visible_region() gives it.
std::vector<std::string> arguments_for(const std::string& display, const TrackRequest& track,
                                       const ScreenRegion& region)
{
    return {"-f",
            "x11grab",
            "-thread_queue_size",
            std::string(WAITING_PICTURES),
            "-framerate",
            frame_rate_text(track.video_mode.value_or(VideoMode()).fps),
            "-draw_mouse",
            track.capture_cursor ? "1" : "0",
            "-grab_x",
            std::to_string(region.x),
            "-grab_y",
            std::to_string(region.y),
            "-video_size",
            fmt::format("{}x{}", region.width, region.height),
            "-i",
            display};
}

// A laptop that leaves its dock has a smaller screen than before.
class WatchedScreen final : public DeviceSource
{
public:
    // The thread outlives this call, so the lambda holds display, track and size itself.
    WatchedScreen(std::string display, TrackRequest track, const ScreenSize& size)
        : watching([this, display = std::move(display), track = std::move(track),
                    size](const std::stop_token& stop) {
              while (!stop.stop_requested())
                  watch(display, track, size, stop);
          })
    {
    }

    // Empty until the screen is first seen with another size; from then on, the arguments for the
    // latest size that could be used.
    std::optional<std::vector<std::string>> reopening() override
    {
        const std::lock_guard lock(mutex);
        return arguments;
    }

private:
    void watch(const std::string& display, const TrackRequest& track, const ScreenSize& first,
               const std::stop_token& stop)
    {
        constexpr std::chrono::seconds BETWEEN_LOOKS(1);
        try {
            // The wait comes first, as input() has just measured the screen.
            sleep_until(std::chrono::steady_clock::now() + BETWEEN_LOOKS, stop);
            const ScreenSize now = size_of(display);
            const bool is_first = now.width == first.width && now.height == first.height;
            // What was chosen may lie where no screen is any more.
            auto region = visible_region(now, track.region);
            // The whole screen is taken instead. A region at x 2000 has nothing left on a screen
            // 1920 wide.
            if (!region)
                region = visible_region(now, {});
            // Taken only now, so that reopening() is not held up while ffprobe runs.
            const std::lock_guard lock(mutex);
            // Once set, the arguments follow each change, even back to the first size. After
            // 2560x1440, 1920x1080 and 2560x1440 again, those for 1920x1080 would be out of date.
            if (region && (arguments || !is_first))
                arguments = arguments_for(display, track, *region);
        } catch (const AppError&) {
            // It is asked again, unless nobody records it any more.
        }
    }

    std::mutex mutex;
    std::optional<std::vector<std::string>> arguments;
    // Declared last, so that the thread starts when the mutex and the arguments exist, and is
    // stopped and joined before they go.
    std::jthread watching;
};

}

// DISPLAY alone can't settle this, as Wayland desktops often set it too, for X11 programs.
bool is_wayland()
{
    return !variable("WAYLAND_DISPLAY").empty() || variable("XDG_SESSION_TYPE") == "wayland";
}

// Cuts the region to the screen and rounds its sides down to even numbers. On a screen 1920 wide,
// x -10 with width 101 gives left 0, right 91 and width 90. Nothing comes back if a side ends up
// 0, as when the region lies outside or a single column of pixels is left.
std::optional<ScreenRegion> visible_region(const ScreenSize& screen,
                                           const std::optional<ScreenRegion>& region)
{
    const ScreenRegion wanted = region.value_or(ScreenRegion{0, 0, screen.width, screen.height});
    const auto left = std::clamp<std::int64_t>(wanted.x, 0, screen.width);
    const auto top = std::clamp<std::int64_t>(wanted.y, 0, screen.height);
    // The sum is made in 64 bits, where it can't overflow. The lower bound is left, so right -
    // left is never negative: on that screen x 3000 puts both at 1920.
    const auto right = std::clamp<std::int64_t>(std::int64_t(wanted.x) + wanted.width, left, screen.width);
    const auto bottom = std::clamp<std::int64_t>(std::int64_t(wanted.y) + wanted.height, top, screen.height);
    const ScreenRegion visible = {static_cast<std::int32_t>(left), static_cast<std::int32_t>(top),
                                  static_cast<std::uint32_t>(right - left) / 2 * 2,
                                  static_cast<std::uint32_t>(bottom - top) / 2 * 2};
    return visible.width > 0 && visible.height > 0 ? std::optional(visible) : std::nullopt;
}

AppError outside_the_screen()
{
    return AppError::invalid_input("La región elegida queda fuera de la pantalla.")
        .with_recovery("Vuelve a elegir la región que quieres grabar.");
}

std::vector<Capability> LinuxScreen::capabilities() const
{
    Capability screen = {
        .id = "capture.screen",
        .label = "Pantalla",
        .availability = Availability::AVAILABLE,
        .note = "Todo el escritorio o una región. Esta versión solo se ha probado con una pantalla virtual.",
        .implementation = "ffmpeg x11grab"};
    if (variable("DISPLAY").empty()) {
        screen.availability = Availability::MISSING_REQUIREMENT;
        screen.note = "Para grabar la pantalla hace falta una sesión de escritorio.";
    }
    const Capability window = {
        .id = "capture.window",
        .label = "Ventana concreta",
        .availability = Availability::UNSUPPORTED,
        .note = "Tu escritorio no permite grabar una sola ventana. Graba la región en la que está.",
        .implementation = "ffmpeg x11grab"};
    const Capability clicks = {.id = "capture.clicks",
                               .label = "Clics del ratón",
                               .availability = Availability::UNSUPPORTED,
                               .note = "En este equipo no se puede registrar dónde haces clic.",
                               .implementation = "ffmpeg x11grab"};
    // On Wayland, LinuxPortal describes the screen and the window under the same ids, so only the
    // clicks are told here.
    return is_wayland() ? std::vector{clicks} : std::vector{screen, window, clicks};
}

std::vector<CaptureDevice> LinuxScreen::devices(DeviceKind kind) const
{
    const std::string display = variable("DISPLAY");
    if (kind != DeviceKind::SCREEN || display.empty() || is_wayland())
        return {};
    // With DISPLAY at :0 the id is x11::0. input() accepts no other.
    return {{.id = "x11:" + display,
             .kind = kind,
             .backend = CaptureBackend::LINUX_X11,
             .label = "Escritorio completo",
             .is_default = true}};
}

DeviceInput LinuxScreen::input(const TrackRequest& track) const
{
    // Another name could be that of another computer.
    const auto screens = devices(DeviceKind::SCREEN);
    if (track.kind != TrackKind::SCREEN || screens.empty() || screens.front().id != track.device_id)
        throw wrong_device(track.device_id);
    // Not empty, since devices() has just offered a screen.
    const std::string display = variable("DISPLAY");
    const ScreenSize size = size_of(display);
    const auto region = visible_region(size, track.region);
    if (!region)
        throw outside_the_screen();
    // The fitting brings a picture of another size into the first one, keeping its shape and
    // centring it between bars. For 1920x1080, one of 1280x1024 becomes 1350x1080 with 285 pixels
    // added at either side, and one of the same size stays as it is.
    return {.arguments = arguments_for(display, track, *region),
            .clock_source = "device-wallclock",
            .source = std::make_shared<WatchedScreen>(display, track, size),
            .fitting = fmt::format("scale={0}:{1}:force_original_aspect_ratio=decrease:force_divisible_by=2,"
                                   "pad={0}:{1}:-1:-1,setsar=1",
                                   region->width, region->height)};
}

}
