/*
 * Plays a microphone for tests by writing steady sound into a named pipe, which ffmpeg reads as
 * raw samples. A thread waits for a listener, keeps silent for the delay, then writes at the pace
 * of real sound. Its adapter is added to the real ones, so a track with ID as its device goes the
 * usual way.
 */
#pragma once

#include "capture/devices.h"
#include "core/files.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <atomic>
#include <thread>

namespace vellamor::capture
{

// A microphone made of a pipe, which gives nothing for a while after it was opened, as wireless ones do, and
// can be pulled out and put back.
class MicrophoneFixture
{
public:
    MicrophoneFixture(std::filesystem::path pipe, std::chrono::milliseconds delay)
        : pipe(std::move(pipe)), delay(delay)
    {
        plug_in();
    }

    // A pipe that is there already is used as it is, since the result of mkfifo() isn't looked at.
    void plug_in()
    {
        ::mkfifo(pipe.c_str(), 0600);
        speaker = std::jthread([this](const std::stop_token& stop) {
            while (!stop.stop_requested())
                speak(stop);
        });
    }

    void pull_out()
    {
        // The name goes first, so nobody can open it anew; then assigning an empty thread stops
        // the old one and waits for it.
        std::filesystem::remove(pipe);
        speaker = {};
    }

    Adapters adapters() const
    {
        Adapters adapters = make_adapters();
        // The adapter has its own copy of the path.
        adapters.push_back(std::make_unique<Adapter>(pipe));
        return adapters;
    }

    static constexpr std::string_view ID = "pipe:microphone";

private:
    class Adapter : public DeviceAdapter
    {
    public:
        explicit Adapter(std::filesystem::path pipe) : pipe(std::move(pipe)) {}

        CaptureBackend backend() const override { return CaptureBackend::LINUX_PULSE; }

        bool owns(std::string_view device_id) const override { return device_id == ID; }

        std::vector<Capability> capabilities() const override { return {}; }

        std::vector<CaptureDevice> devices(DeviceKind) const override { return {}; }

        DeviceInput input(const TrackRequest&) const override
        {
            return {.arguments = {"-f", "s16le", "-ar", "48000", "-ac", "1", "-probesize", "32",
                                  "-thread_queue_size", std::string(WAITING_SOUNDS), "-i", pipe},
                    .clock_source = "pipe"};
        }

    private:
        const std::filesystem::path pipe;
    };

    // To one listener, until he goes.
    void speak(const std::stop_token& stop) const
    {
        using namespace std::chrono_literals;
        constexpr auto PIECE = 20ms;
        // 48 samples per ms, 20 ms and 2 bytes make 1920 bytes. This must fit the format in
        // input(). The bytes aren't zero, so it isn't silence.
        const std::string sound(48 * PIECE.count() * 2, '\x11');
        try {
            // Without a reader such an open fails at once instead of blocking, so the thread still
            // sees a stop. Afterwards writes may block again.
            const FileHandle listener(pipe, O_WRONLY | O_NONBLOCK);
            ::fcntl(listener.get(), F_SETFL, 0);
            Deadline next = std::chrono::steady_clock::now() + delay;
            while (!stop.stop_requested()) {
                std::this_thread::sleep_until(next);
                listener.write(sound);
                // Counted from the last due time, not from now, so delays don't add up.
                next += PIECE;
            }
        } catch (const std::system_error&) {
            // Nobody listens.
            std::this_thread::sleep_for(PIECE);
        }
    }

    const std::filesystem::path pipe;
    const std::chrono::milliseconds delay;
    // Declared last, so it is stopped and joined before the path and the delay it uses are gone.
    std::jthread speaker;
};

}
