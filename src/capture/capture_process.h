#pragma once

#include "capture/clocks.h"
#include "capture/devices.h"
#include "core/context.h"
#include "core/process/child_process.h"
#include "domain/records/sessions.h"

#include <atomic>

namespace vellamor::capture
{

// The name of a track's live picture. One that is only heard has none.
std::optional<std::string> preview_id(const std::string& session_id, TrackKind kind);

// ffmpeg tells when its input began, on the input's own clock, and later the same of its outputs.
class InputStartReader
{
public:
    // In seconds, if this is the line that tells it; 0 of an input without a clock.
    std::optional<double> read(std::string_view line);

private:
    bool is_input = false;
};

// When an input began that tells this of its own clock, which counts since the computer's start or in time of
// day. Now, when neither gives a moment since the process began.
Deadline input_start(double told_s, const Clocks& process_start, const Clocks& now);

// An ffmpeg that runs in a session's folder and gives pictures and perhaps a recording. Owned by one thread.
class CaptureProcess
{
public:
    // The pictures become the preview of that id; without one there are none.
    CaptureProcess(AppContext& context, const std::filesystem::path& folder,
                   std::vector<std::string> arguments, const std::optional<std::string>& preview_id);

    pid_t id() const { return process.id(); }

    const Clocks& started() const { return start; }

    // When the first picture or sound came, if it has.
    std::optional<Deadline> input_start();
    // When it has told so.
    std::optional<Deadline> input_opened();

    std::uint64_t pictures() const { return picture_count; }

    bool has_ended();
    // One whose device has gone ends by itself.
    bool was_killed();
    // What it has said since the last call. Whatever nobody fetches is dropped at some point.
    std::vector<std::string> take_lines();
    // Several that are to end together are all asked before any of them is waited for.
    void ask_to_end();
    // Lets it complete its files. False when it had to be ended by force.
    bool finish(std::chrono::milliseconds patience);

private:
    void read_pictures(PreviewFrames& previews, const std::string& preview_id, const std::stop_token& stop);

    const Clocks start = Clocks::now();
    std::mutex mutex;
    std::vector<std::string> lines;
    InputStartReader start_reader;
    std::optional<Deadline> known_input_start;
    std::optional<Deadline> known_input_opening;
    std::atomic<std::uint64_t> picture_count = 0;
    ChildProcess process;
    // A full pipe would stop the recording, so nothing else may hold up whoever empties it.
    std::jthread picture_reader;
};

// Cuts the JPEG pictures out of a stream as it comes.
class PictureStream
{
public:
    void add(std::string_view bytes) { unread += bytes; }

    std::optional<std::string> next();

private:
    std::string unread;
};

inline constexpr std::string_view SCREEN_RESIZED = "La pantalla ha cambiado de tamaño.";

std::optional<CaptureFailure> classify_failure(const std::vector<std::string>& lines);

}
