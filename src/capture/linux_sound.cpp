/*
 * Finds the sources of sound by having ffmpeg list them and turning its text into devices, whose
 * ids are the server's names behind a prefix. Listing devices, opening a track and watching an
 * opened source go through that one listing, so a source that the parser skips exists for none of
 * them. An opened track gets the arguments for ffmpeg and a watcher, whose own thread looks at the
 * listing about once a second and notes what now takes the device's place. Whoever records reads
 * these notes through two locked getters.
 */
#include "capture/linux_sound.h"

#include "core/process/tools.h"
#include "core/text.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <thread>

namespace vellamor::capture
{

namespace
{

constexpr std::string_view PREFIX = "pulse:";

// Without ffmpeg, or without an answer from it, the list is empty, just as if the computer had no
// source. Callers can't tell these cases apart.
std::vector<CaptureDevice> all_sources()
{
    const auto ffmpeg = find_tool("ffmpeg");
    const auto answer =
        ffmpeg ? ask_tool(*ffmpeg, {"-hide_banner", "-sources", "pulse"}) : std::optional<ToolOutput>();
    return answer ? parse_sound_sources(answer->output) : std::vector<CaptureDevice>();
}

// The id must begin with the prefix, which is cut off by length and not checked:
// "pulse:bluez_input.1" becomes "bluez_input.1".
std::vector<std::string> arguments_for(const std::string& id)
{
    return {"-f", "pulse", "-thread_queue_size", std::string(WAITING_SOUNDS), "-i", id.substr(PREFIX.size())};
}

// When a microphone is unplugged, the sound system goes on with the usual one of those that are left, as if
// nothing had happened. After the last one, it records what the loudspeakers play.
class WatchedSource final : public DeviceSource
{
public:
    WatchedSource(std::string id, bool is_microphone)
        : id(std::move(id)), is_microphone(is_microphone), watching([this](const std::stop_token& stop) {
              try {
                  watch(stop);
              } catch (const AppError&) {
                  // Nobody records it any more.
              }
          })
    {
    }

    std::optional<std::string> substitute() override
    {
        const std::lock_guard lock(mutex);
        return found;
    }

    // Nothing, as long as no look has come out without a source to record. After such a look, an
    // empty list while there is still none, and the arguments to open once there is one again.
    std::optional<std::vector<std::string>> reopening() override
    {
        const std::lock_guard lock(mutex);
        return arguments;
    }

private:
    // The loop has no way out but an exception; the thread's function catches the AppError that
    // ends it.
    void watch(const std::stop_token& stop)
    {
        constexpr std::chrono::seconds BETWEEN_LOOKS(1);
        while (true) {
            sleep_until(std::chrono::steady_clock::now() + BETWEEN_LOOKS, stop);
            const auto sources = all_sources();
            // A sound system that doesn't answer says nothing about the device.
            if (!sources.empty())
                look(sources);
        }
    }

    void look(const std::vector<CaptureDevice>& sources)
    {
        const bool is_there = std::ranges::find(sources, id, &CaptureDevice::id) != sources.end();
        // A microphone may be replaced by another microphone, but not by a monitor, which would
        // record the loudspeakers. For the sound of the computer, whatever the list holds will do.
        const auto is_possible = [&](const CaptureDevice& source) {
            return !is_microphone || source.kind == DeviceKind::MICROPHONE;
        };
        auto other = std::ranges::find_if(
            sources, [&](const CaptureDevice& source) { return source.is_default && is_possible(source); });
        if (other == sources.end())
            other = std::ranges::find_if(sources, is_possible);
        const std::lock_guard lock(mutex);
        if (!is_there && other == sources.end()) {
            // Set but empty, which differs from not set: it makes later looks fill in arguments.
            arguments.emplace();
            return;
        }
        // The other source may be the end of the list while the device itself is there, so it is
        // read just in the branch for a missing device.
        found = is_there ? std::nullopt : std::optional(other->label);
        // Whom nobody recorded for a while, the sound system doesn't go back to by itself.
        if (arguments)
            arguments = arguments_for(is_there ? id : other->id);
    }

    const std::string id;
    const bool is_microphone;
    std::mutex mutex;
    std::optional<std::string> found;
    std::optional<std::vector<std::string>> arguments;
    // Has to stay the last member: its thread uses the others, so they must exist before it
    // starts, and they are destroyed after the jthread has asked it to stop and joined it.
    std::jthread watching;
};

// Nothing is asked of the server itself. A PULSE_SERVER that is set is enough, whatever it holds;
// otherwise the socket must exist, and an error while looking counts as no socket.
bool has_sound_server()
{
    const char* runtime_folder = std::getenv("XDG_RUNTIME_DIR");
    std::error_code ignored;
    return std::getenv("PULSE_SERVER") ||
           (runtime_folder &&
            std::filesystem::exists(std::filesystem::path(runtime_folder) / "pulse/native", ignored));
}

}

// Lines such as "* alsa_input.usb-Rode [Rode NT-USB Mono] (none)"; the star marks the default.
std::vector<CaptureDevice> parse_sound_sources(std::string_view listing)
{
    std::vector<CaptureDevice> sources;
    for (std::string_view line : text::split(listing, '\n')) {
        const bool is_default = line.starts_with("* ");
        if (!is_default && !line.starts_with("  "))
            continue;
        // In the line above, once the two marking characters are off, " [" is at 19 and the last
        // "]" at 37. The label then starts at 21 and has 37 - 19 - 2 = 16 characters, "Rode NT-USB
        // Mono".
        line.remove_prefix(2);
        const std::size_t name_end = line.find(" [");
        // Searched from the end, so that a label with brackets of its own, such as "Mic [USB]",
        // stays whole.
        const std::size_t label_end = line.rfind(']');
        if (name_end == std::string_view::npos || name_end == 0 || label_end == std::string_view::npos)
            continue;
        const std::string_view name = line.substr(0, name_end);
        const std::string_view label = line.substr(name_end + 2, label_end - name_end - 2);
        // A monitor is the recording side of an output, so it stands for what the computer plays.
        // Whatever else has a name counts as a microphone.
        sources.push_back(
            {.id = std::string(PREFIX).append(name),
             .kind = name.ends_with(".monitor") ? DeviceKind::AUDIO_OUTPUT : DeviceKind::MICROPHONE,
             .backend = CaptureBackend::LINUX_PULSE,
             .label = std::string(label.empty() ? name : label),
             .is_default = is_default,
             .latency_uncalibrated = name.starts_with("bluez_")});
    }
    return sources;
}

std::vector<Capability> LinuxSound::capabilities() const
{
    // Looked up once for both capabilities, so that they can't disagree. Without a server, the
    // reason takes the place of the note.
    const bool is_there = has_sound_server();
    const auto capability = [&](std::string id, std::string label, std::string note) {
        return Capability{.id = std::move(id),
                          .label = std::move(label),
                          .availability =
                              is_there ? Availability::UNTESTED : Availability::MISSING_REQUIREMENT,
                          .note = is_there ? std::move(note)
                                           : "El servicio de sonido del sistema (PulseAudio o PipeWire) no "
                                             "está en marcha, y sin él no se graba sonido.",
                          .implementation = "ffmpeg pulse"};
    };
    return {capability("capture.microphone", "Micrófono",
                       "Graba con los micrófonos que reconoce tu sistema. Esta versión no se ha probado con "
                       "un micrófono real."),
            capability("capture.system_audio", "Audio del sistema",
                       "Graba lo que suena en el equipo. Esta versión no se ha probado con una tarjeta de "
                       "sonido real.")};
}

std::vector<CaptureDevice> LinuxSound::devices(DeviceKind kind) const
{
    // Answered before ffmpeg is started, as no other kind comes out of the listing.
    if (kind != DeviceKind::MICROPHONE && kind != DeviceKind::AUDIO_OUTPUT)
        return {};
    auto sources = all_sources();
    std::erase_if(sources, [&](const CaptureDevice& source) { return source.kind != kind; });
    return sources;
}

DeviceInput LinuxSound::input(const TrackRequest& track) const
{
    const bool is_sound = track.kind == TrackKind::MICROPHONE || track.kind == TrackKind::SYSTEM_AUDIO;
    if (!is_sound)
        throw wrong_device(track.device_id);
    // A fresh listing, since the device may have gone since it was chosen. If ffmpeg doesn't
    // answer, that too ends as an unplugged device. Finding the id here also proves that it has
    // the prefix that arguments_for() cuts off.
    const auto sources = all_sources();
    if (std::ranges::find(sources, track.device_id, &CaptureDevice::id) == sources.end())
        throw unplugged_device(track);
    return {.arguments = arguments_for(track.device_id),
            .clock_source = "device-wallclock",
            .source = std::make_shared<WatchedSource>(track.device_id, track.kind == TrackKind::MICROPHONE),
            .learns_delay = true};
}

}
