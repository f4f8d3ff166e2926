#include "core/process/child_process.h"

#include "core/error.h"
#include "core/process/spawn.h"
#include "core/text.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

namespace vellamor
{

namespace
{

constexpr std::size_t MOST_ERROR_OUTPUT = 8192;
constexpr std::size_t LONGEST_ERROR_LINE = 1 << 16;
constexpr std::chrono::seconds LONGEST_WAIT_AFTER_KILL{3};

// Waits until one of them is ready. False when the time is up.
bool wait_for(std::vector<pollfd>& watched, const std::stop_token& stop, Deadline until)
{
    std::optional<FileHandle> wake;
    if (stop.stop_possible()) {
        wake = FileHandle::take(eventfd(0, EFD_CLOEXEC), "eventfd");
        watched.push_back({.fd = wake->get(), .events = POLLIN, .revents = 0});
    }
    const std::stop_callback on_stop(stop, [&] { eventfd_write(wake->get(), 1); });
    int ready = 0;
    do {
        // As much as poll can take.
        const auto left = std::clamp<std::chrono::nanoseconds>(until - std::chrono::steady_clock::now(),
                                                               std::chrono::hours(0), std::chrono::hours(24));
        const auto milliseconds = std::chrono::ceil<std::chrono::milliseconds>(left).count();
        ready = poll(watched.data(), watched.size(), static_cast<int>(milliseconds));
        if (ready < 0 && errno != EINTR)
            throw last_system_error("poll");
    } while (ready <= 0 && std::chrono::steady_clock::now() < until);
    if (stop.stop_requested())
        throw AppError::cancelled();
    return ready > 0;
}

bool is_readable_now(const FileHandle& file)
{
    pollfd watched{.fd = file.get(), .events = POLLIN, .revents = 0};
    return poll(&watched, 1, 0) > 0;
}

}

// One of the program's two outputs.
class ChildProcess::Outlet
{
public:
    enum LongLines { FAIL, CUT };

    Outlet(FileHandle pipe, const FileHandle& process_end, std::size_t longest_line, LongLines long_lines)
        : pipe(std::move(pipe)), process_end(process_end), longest_line(longest_line), long_lines(long_lines),
          buffer(1 << 16)
    {
    }

    std::string_view read(const std::stop_token& stop, Deadline until)
    {
        if (has_ended)
            return {};
        std::vector<pollfd> watched = {{.fd = pipe.get(), .events = POLLIN, .revents = 0},
                                       {.fd = process_end.get(), .events = POLLIN, .revents = 0}};
        if (!wait_for(watched, stop, until))
            return {};
        // What the program left running in the background may hold the pipe open for ever.
        has_ended = watched[0].revents == 0 && !is_readable_now(pipe);
        const std::size_t count = has_ended ? 0 : pipe.read(buffer.data(), buffer.size());
        has_ended = count == 0;
        return {buffer.data(), count};
    }

    std::optional<std::string> read_line(const std::stop_token& stop, Deadline until)
    {
        // The program may keep writing and never end a line.
        for (bool is_late = false; !is_late; is_late = std::chrono::steady_clock::now() >= until) {
            const std::size_t end = unread.find('\n');
            const std::size_t room = longest_line - line.size();
            if (std::min(end, unread.size()) > room && long_lines == FAIL)
                throw AppError(ErrorCode::EXTERNAL_TOOL,
                               "La herramienta externa ha enviado demasiado de una vez.")
                    .with_detail(fmt::format("línea de más de {} bytes", longest_line));
            line.append(unread.substr(0, std::min(end, room)));
            if (end != std::string_view::npos) {
                unread.remove_prefix(end + 1);
                return take_line();
            }
            unread = read(stop, until);
            if (unread.empty())
                return has_ended && !line.empty() ? std::optional(take_line()) : std::nullopt;
        }
        return std::nullopt;
    }

    std::atomic<bool> has_ended = false;

private:
    std::string take_line()
    {
        if (line.ends_with('\r'))
            line.pop_back();
        return text::valid_utf8(std::exchange(line, {}));
    }

    const FileHandle pipe;
    const FileHandle& process_end;
    const std::size_t longest_line;
    const LongLines long_lines;
    std::vector<char> buffer;
    std::string_view unread;
    std::string line;
};

// Delegates, so that the destructor ends the program should the rest of the start fail.
ChildProcess::ChildProcess(const Options& options) : ChildProcess()
{
    on_error_line = options.on_error_line;
    Spawned spawned = [&] {
        try {
            return spawn(options);
        } catch (const std::system_error& failure) {
            throw AppError(ErrorCode::EXTERNAL_TOOL, "No se ha podido iniciar la herramienta externa.")
                .with_detail(fmt::format("{}: {} (os error {})", options.program.string(),
                                         failure.code().message(), failure.code().value()));
        }
    }();
    process = spawned.process;
    process_end = FileHandle::take(static_cast<int>(syscall(SYS_pidfd_open, process, 0)), "pidfd_open");
    if (spawned.output)
        output = std::make_unique<Outlet>(std::move(*spawned.output), *process_end, options.longest_line,
                                          Outlet::FAIL);
    errors =
        std::make_unique<Outlet>(std::move(spawned.errors), *process_end, LONGEST_ERROR_LINE, Outlet::CUT);
    error_reader = std::jthread([this](const std::stop_token& stop) { read_errors(stop); });
    input = std::move(spawned.input);
    if (input && fcntl(input->get(), F_SETFL, O_NONBLOCK) != 0)
        throw last_system_error("fcntl");
}

ChildProcess::~ChildProcess()
{
    if (process == 0)
        return;
    end_by_force();
    error_reader = {};
    forget_group(process);
    waitpid(process, nullptr, WNOHANG);
}

void ChildProcess::kill()
{
    // The number stays taken until waitpid, so that nobody else's group can be hit.
    ::kill(-process, SIGKILL);
}

void ChildProcess::end_by_force()
{
    kill();
    if (process_end)
        wait({}, std::chrono::steady_clock::now() + LONGEST_WAIT_AFTER_KILL);
}

std::optional<std::string> ChildProcess::read_line(const std::stop_token& stop, Deadline until)
{
    return output ? output->read_line(stop, until) : std::nullopt;
}

std::string_view ChildProcess::read(const std::stop_token& stop, Deadline until)
{
    return output ? output->read(stop, until) : std::string_view();
}

bool ChildProcess::output_has_ended() const
{
    return !output || output->has_ended;
}

bool ChildProcess::write(std::string_view bytes, const std::stop_token& stop, Deadline until)
{
    for (bool is_late = false; !bytes.empty(); is_late = std::chrono::steady_clock::now() >= until) {
        if (!input || is_late)
            return false;
        const ssize_t count = ::write(input->get(), bytes.data(), bytes.size());
        if (count > 0) {
            bytes.remove_prefix(static_cast<std::size_t>(count));
        } else if (errno == EAGAIN) {
            std::vector<pollfd> watched = {{.fd = input->get(), .events = POLLOUT, .revents = 0}};
            if (!wait_for(watched, stop, until))
                return false;
        } else if (errno != EINTR) {
            throw last_system_error("write");
        }
    }
    return true;
}

std::optional<int> ChildProcess::wait(const std::stop_token& stop, Deadline until)
{
    std::vector<pollfd> watched = {{.fd = process_end->get(), .events = POLLIN, .revents = 0}};
    if (!wait_for(watched, stop, until))
        return std::nullopt;
    siginfo_t end{};
    if (waitid(P_PID, static_cast<id_t>(process), &end, WEXITED | WNOWAIT) != 0)
        throw last_system_error("waitid");
    // What it left running would keep its outputs open.
    kill();
    if (error_reader.joinable())
        error_reader.join();
    return end.si_code == CLD_EXITED ? end.si_status : -end.si_status;
}

bool ChildProcess::finish(std::chrono::milliseconds patience, std::string_view last_words,
                          const std::stop_token& stop)
{
    const Deadline until = std::chrono::steady_clock::now() + patience;
    try {
        write(last_words, stop, until);
    } catch (const std::exception&) {
        // It has gone already, or nobody wants to wait.
    }
    close_input();
    try {
        if (wait(stop, until))
            return true;
    } catch (const AppError&) {
        // Ended like one that doesn't answer.
    }
    end_by_force();
    return false;
}

std::string ChildProcess::error_output() const
{
    const std::lock_guard lock(error_mutex);
    std::size_t start = error_tail.size() - std::min(error_tail.size(), MOST_ERROR_OUTPUT);
    while (start < error_tail.size() && (error_tail[start] & 0xC0) == 0x80)
        ++start;
    return error_tail.substr(start);
}

void ChildProcess::read_errors(const std::stop_token& stop)
{
    try {
        while (const auto line = errors->read_line(stop, NEVER)) {
            if (on_error_line)
                on_error_line(*line);
            const std::lock_guard lock(error_mutex);
            error_tail += *line + '\n';
            // Cut now and then only, since every cut moves the rest.
            if (error_tail.size() > 8 * MOST_ERROR_OUTPUT)
                error_tail.erase(0, error_tail.size() - 2 * MOST_ERROR_OUTPUT);
        }
    } catch (const AppError&) {
        // Stopped: the program could not be ended, and nobody waits for it any more.
    }
}

}
