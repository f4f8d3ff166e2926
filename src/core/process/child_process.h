#pragma once

#include "core/files.h"
#include "core/time.h"

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include <sys/types.h>

namespace vellamor
{

// A program that runs beside this one and never outlives it, nor does what it starts. Every wait ends with
// AppError::cancelled() as soon as a stop is asked for, however silent the program is.
//
// One thread owns it: it reads, writes and waits. Any other may kill it.
class ChildProcess
{
public:
    struct Options {
        std::filesystem::path program;
        std::vector<std::string> arguments;
        // That of this program when empty.
        std::filesystem::path folder = {};
        // On top of what this program has.
        std::vector<std::pair<std::string, std::string>> environment = {};
        // What it reads is either written to it, or stands in a file that is read from its beginning.
        bool takes_input = false;
        const FileHandle* input_file = nullptr;
        // Whoever asks for the output reads it to its end, or the program stands still. Else it goes nowhere.
        bool gives_output = false;
        // Gets only the processor time that nobody else wants. Tests on a busy machine can't wait for that:
        // they set VELLAMOR_EQUAL_PRIORITY.
        bool gives_way = false;
        // Should this program be killed, it is interrupted and gets four seconds to close its files, where
        // others go at once.
        bool closes_files = false;
        // A longer one is a failure, since half a line means something else.
        std::size_t longest_line = 64 << 20;
        // Called with each line of the error output, on a thread of its own. Throws nothing.
        std::function<void(std::string_view line)> on_error_line = {};
    };

    explicit ChildProcess(const Options& options);
    // Ends the program by force, and whatever it started.
    ~ChildProcess();
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;

    pid_t id() const { return process; }

    // The next line of the output, without its end and as valid UTF-8. Nothing comes back at the end of the
    // output or when the time is up.
    std::optional<std::string> read_line(const std::stop_token& stop = {}, Deadline until = NEVER);
    // Some bytes of it, which stay valid until the next call; none at its end or when the time is up.
    std::string_view read(const std::stop_token& stop = {}, Deadline until = NEVER);
    bool output_has_ended() const;

    // False when the time is up before the program has taken everything, or its input is closed.
    bool write(std::string_view bytes, const std::stop_token& stop = {}, Deadline until = NEVER);

    void close_input() { input.reset(); }

    // The exit code, or minus the signal that ended the program; nothing when the time is up.
    std::optional<int> wait(const std::stop_token& stop = {}, Deadline until = NEVER);

    // Says the last words, closes the input and waits for the program to go. If it doesn't in time, or once a
    // stop is asked for, it is ended by force, and the answer is false.
    bool finish(std::chrono::milliseconds patience, std::string_view last_words = {},
                const std::stop_token& stop = {});

    // Ends the program by force, and whatever it started. Waits for nothing.
    void kill();

    // At most the last 8 KB; all of them once the program has been waited for.
    std::string error_output() const;

private:
    class Outlet;

    ChildProcess() = default;
    void end_by_force();
    void read_errors(const std::stop_token& stop);

    pid_t process = 0;
    // Becomes readable when the program ends.
    std::optional<FileHandle> process_end;
    std::optional<FileHandle> input;
    std::unique_ptr<Outlet> output;
    std::unique_ptr<Outlet> errors;
    std::function<void(std::string_view)> on_error_line;
    mutable std::mutex error_mutex;
    std::string error_tail;
    std::jthread error_reader;
};

}
