/*
 * Records a screen or window on a Wayland desktop through a helper program, to which it speaks in
 * lines of JSON. capabilities(), devices() and screen_way() only run it with --check. input()
 * starts it to share: it sends a request, waits for the answer, stores the token that came with it
 * and then names the part to record. ffmpeg reads the pictures from a socket in a temporary
 * folder, and the SharedScreen passed along as the source keeps program and folder alive. When the
 * pictures stop, its end() tells why.
 */
#include "capture/linux_portal.h"

#include "capture/linux_screen.h"
#include "core/json.h"
#include "core/process/tools.h"
#include "core/settings.h"
#include "core/temporary_folder.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace vellamor::capture
{

namespace
{

// It serves as the tool to look up, as the package to name when that tool is missing, and as the
// detail of GONE.
constexpr std::string_view PROGRAM = "vellamor-screen";
constexpr std::string_view WAY = "portal del escritorio y PipeWire";

struct SharedDevice {
    SharedKind shared{};
    DeviceKind kind{};
    std::string_view id;
    std::string_view label;
    std::string_view capability;
    std::string_view capability_label;
    // As in "compartir la pantalla".
    std::string_view name;
};

// devices() looks a row up by kind and input() by id. SharedScreen keeps a reference to its row,
// so the table has to outlive the recording, as a constant at namespace scope does.
constexpr SharedDevice DEVICES[] = {
    {SharedKind::SCREEN, DeviceKind::SCREEN, "portal:screen", "Pantalla que elijas en el escritorio",
     "capture.screen", "Pantalla", "la pantalla"},
    {SharedKind::WINDOW, DeviceKind::WINDOW, "portal:window", "la que elijas en el escritorio",
     "capture.window", "Ventana concreta", "la ventana"},
};

// The setting that holds what the user has allowed.
std::string permission_for(std::string_view device_id)
{
    return fmt::format("capture.permission.{}", device_id);
}

// Empty when the program is not found, gives no answer or fails. missing_packages() takes that as
// the program being absent, not as a desktop that shares nothing.
std::optional<SharingCheck> check_sharing()
{
    const auto program = find_tool(PROGRAM);
    const auto answer = program ? ask_tool(*program, {"--check"}) : std::nullopt;
    if (!answer || !answer->succeeded())
        return std::nullopt;
    return from_json<SharingCheck>(answer->first_line());
}

// What lets this desktop share its screen. It brings all that desktops have in common.
std::string portal_package()
{
    // The variable may hold a list, such as "ubuntu:GNOME", so a part of it is looked for. Unset,
    // it becomes an empty text that matches neither name, and the last package is given.
    const char* name = std::getenv("XDG_CURRENT_DESKTOP");
    const std::string_view desktop = name ? name : "";
    for (const auto& [part, package] :
         {std::pair("GNOME", "xdg-desktop-portal-gnome"), {"KDE", "xdg-desktop-portal-kde"}})
        if (desktop.find(part) != std::string_view::npos)
            return package;
    return "xdg-desktop-portal-wlr";
}

// Without an answer only the program itself can be named, since the other two gaps are known from
// what it says.
std::vector<std::string> missing_packages(const std::optional<SharingCheck>& check)
{
    std::vector<std::string> missing;
    if (!check)
        missing.emplace_back(PROGRAM);
    if (check && !check->has_reader)
        missing.emplace_back("gstreamer1.0-pipewire");
    if (check && check->kinds.empty())
        missing.push_back(portal_package());
    return missing;
}

// Both are needed: a desktop that can share the kind is of no use while has_reader is false.
bool is_shared(const std::optional<SharingCheck>& check, SharedKind kind)
{
    return check && check->has_reader && std::ranges::find(check->kinds, kind) != check->kinds.end();
}

// begin() throws this inside DeviceRefused. STOPPED counts as a refusal here, as nothing has been
// recorded yet; end() words the same reason differently for a screen that was being shared.
AppError refusal(const SharingEnded& end, std::string_view name)
{
    switch (end.reason) {
    case SharingEnd::REFUSED:
    case SharingEnd::STOPPED:
        return AppError(ErrorCode::PERMISSION_DENIED, fmt::format("No has compartido {}.", name))
            .with_recovery("Si la quieres en la grabación, vuelve a comprobar y elígela en el diálogo de tu "
                           "escritorio.");
    case SharingEnd::UNANSWERED:
        return AppError(ErrorCode::TIMEOUT,
                        fmt::format("El escritorio no ha respondido a la petición de compartir {}.", name))
            .with_detail(end.detail)
            .with_recovery("Vuelve a comprobar. Si sigue igual, cierra la sesión del escritorio y ábrela de "
                           "nuevo.");
    case SharingEnd::LOST:
        break;
    }
    return AppError(ErrorCode::DEVICE_UNAVAILABLE,
                    fmt::format("El escritorio no ha podido compartir {}.", name))
        .with_detail(end.detail)
        .with_recovery("Vuelve a comprobar, o elige otra pantalla o ventana.");
}

// The program that asks the desktop and gives the pictures. What is shared stays so until this object goes.
class SharedScreen final : public DeviceSource
{
public:
    SharedScreen(const std::filesystem::path& program, const SharedDevice& device)
        : device(device), process({.program = program, .takes_input = true, .gives_output = true})
    {
    }

    std::string socket() const { return folder.path() / "pantalla"; }

    // Sends the request and waits for one line back. There is no deadline on this side, as the
    // request carries patience_s; stop can still cut the wait, and an empty result counts as GONE.
    // Once an end has been thrown, the news can only be SharingBegun.
    SharingBegun begin(SharingRequest request, const std::stop_token& stop)
    {
        request.socket = socket();
        process.write(to_json(request) + "\n", stop);
        const SharingNews news = read(stop, NEVER).value_or(GONE);
        if (const auto* end = std::get_if<SharingEnded>(&news))
            throw DeviceRefused(refusal(*end, device.name));
        return std::get<SharingBegun>(news);
    }

    // To be called after begin(), whose answer gives the size that the region is cut to.
    // visible_region() has made x and y zero or more, so the casts keep their values.
    void choose(const ScreenRegion& region)
    {
        process.write(to_json(SharedPart{static_cast<std::uint32_t>(region.x),
                                         static_cast<std::uint32_t>(region.y), region.width, region.height}) +
                      "\n");
    }

    std::optional<CaptureFailure> end() override
    {
        // The end is read once and kept, so later calls give the same answer without waiting.
        if (!told_end)
            // Whoever reads the pictures may notice it first.
            if (const auto news = read({}, std::chrono::steady_clock::now() + std::chrono::milliseconds(200)))
                told_end = std::get<SharingEnded>(*news);
        if (!told_end)
            return std::nullopt;
        const std::string again = "Para volver a grabarla, prepara otra grabación.";
        // Only STOPPED counts as permission taken back. A program that dies without a word is made
        // GONE by read(), with the reason LOST, and so it is reported as a disconnected device.
        if (told_end->reason == SharingEnd::STOPPED)
            return CaptureFailure{IncidentKind::PERMISSION_REVOKED,
                                  fmt::format("Se ha dejado de compartir {}{}.", device.name,
                                              device.shared == SharedKind::WINDOW ? ", o se ha cerrado"
                                                                                  : " desde el escritorio"),
                                  again};
        return CaptureFailure{
            IncidentKind::DEVICE_DISCONNECTED,
            fmt::format("El escritorio ha dejado de entregar la imagen de {}.", device.name), again};
    }

private:
    inline static const SharingEnded GONE = {SharingEnd::LOST, std::string(PROGRAM)};

    // Gives the news in a line, GONE when the program's output has ended, or nothing when no line
    // came in time. The last two must stay apart, or end() would report a lost screen after 200 ms
    // of silence.
    std::optional<SharingNews> read(const std::stop_token& stop, Deadline until)
    {
        if (const auto line = process.read_line(stop, until))
            return from_json<SharingNews>(*line);
        return process.output_has_ended() ? std::optional<SharingNews>(GONE) : std::nullopt;
    }

    const SharedDevice& device;
    // Declared before the process, and so removed after it, as the socket lies in here.
    const TemporaryFolder folder;
    std::optional<SharingEnded> told_end;
    ChildProcess process;
};

}

// The key is the one input() reads, so once it is removed the next request carries no token.
void forget_permission(AppContext& context, const DeviceArg& device)
{
    context.database.write(
        [&](Transaction& transaction) { settings::remove(transaction, permission_for(device.device_id)); });
}

ScreenWay screen_way()
{
    // Outside Wayland no package is named: the way is "Xorg" if LinuxScreen offers a screen, and
    // otherwise both fields stay empty.
    if (!is_wayland())
        return {.way =
                    LinuxScreen().devices(DeviceKind::SCREEN).empty() ? std::nullopt : std::optional("Xorg")};
    const auto missing = missing_packages(check_sharing());
    return {.missing = missing, .way = missing.empty() ? std::optional(std::string(WAY)) : std::nullopt};
}

std::vector<Capability> LinuxPortal::capabilities() const
{
    if (!is_wayland())
        return {};
    // Asked once for all rows, since each check runs a program.
    const auto check = check_sharing();
    std::vector<Capability> all;
    for (const SharedDevice& device : DEVICES) {
        Capability capability = {
            .id = std::string(device.capability),
            .label = std::string(device.capability_label),
            .availability = Availability::AVAILABLE,
            .note =
                fmt::format("Al comprobar, tu escritorio te pregunta si quieres compartir {}.", device.name),
            .implementation = std::string(WAY)};
        if (!is_shared(check, device.shared)) {
            // Nothing missing means that the desktop shares something, only not this. If kinds
            // holds just SCREEN, the window is UNSUPPORTED; if kinds is empty, it is
            // MISSING_REQUIREMENT.
            const auto missing = missing_packages(check);
            capability.availability =
                missing.empty() ? Availability::UNSUPPORTED : Availability::MISSING_REQUIREMENT;
            capability.note = missing.empty()
                                  ? fmt::format("Tu escritorio no permite compartir {}.", device.name)
                                  : fmt::format("Para grabar {} hace falta instalar {}.", device.name,
                                                fmt::join(missing, " y "));
        }
        all.push_back(std::move(capability));
    }
    return all;
}

std::vector<CaptureDevice> LinuxPortal::devices(DeviceKind kind) const
{
    const auto device = std::ranges::find(DEVICES, kind, &SharedDevice::kind);
    // The order matters: device must not be followed at the end of the table, and outside Wayland
    // the program need not be run.
    if (device == std::end(DEVICES) || !is_wayland() || !is_shared(check_sharing(), device->shared))
        return {};
    return {{.id = std::string(device->id),
             .kind = kind,
             .backend = CaptureBackend::LINUX_PORTAL,
             .label = std::string(device->label),
             .is_default = true}};
}

DeviceInput LinuxPortal::input(const TrackRequest& track) const
{
    const auto device = std::ranges::find(DEVICES, track.device_id, &SharedDevice::id);
    const auto program = find_tool(PROGRAM);
    if (track.kind != TrackKind::SCREEN || device == std::end(DEVICES) || !program)
        throw wrong_device(track.device_id);
    const std::string permission = permission_for(device->id);
    const auto screen = std::make_shared<SharedScreen>(*program, *device);
    const SharingBegun shared =
        screen->begin({.kind = device->shared,
                       .with_cursor = track.capture_cursor,
                       .fps = track.video_mode.value_or(VideoMode()).fps,
                       .patience_s = patience.count(),
                       .restore_token = settings::get_or_default<std::optional<std::string>>(context.database,
                                                                                             permission, {})},
                      context.closing);
    // Saved before the region is checked, so that a region outside the screen does not cost the
    // user's answer. A refusal throws earlier, in begin(), and leaves the stored token as it was.
    context.database.write(
        [&](Transaction& transaction) { settings::set(transaction, permission, shared.restore_token); });
    // The size is that of what the user picked, so the region can't be checked before he has been
    // asked.
    const auto region = visible_region({shared.width, shared.height}, track.region);
    if (!region)
        throw outside_the_screen();
    screen->choose(*region);
    return {.arguments = {"-f", "matroska", "-thread_queue_size", std::string(WAITING_PICTURES), "-i",
                          "unix:" + screen->socket()},
            .clock_source = "device-wallclock",
            .source = screen};
}

}
