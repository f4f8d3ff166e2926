#include "core/process/spawn.h"

#include "core/error.h"
#include "core/worker.h"

#include <fcntl.h>
#include <sched.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <future>
#include <linux/close_range.h>

namespace vellamor
{

namespace
{

struct Pipe {
    FileHandle reader;
    FileHandle writer;

    static Pipe create()
    {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0)
            throw last_system_error("pipe");
        return {.reader = FileHandle::take(ends[0], "pipe"), .writer = FileHandle::take(ends[1], "pipe")};
    }
};

// The system ends a child with this program, but not what the child has started: a shell stays behind for
// that. It learns the groups from its input, whose end tells it that this program is gone.
class Undertaker
{
public:
    static constexpr const char* SCRIPT = R"(
        groups=' '
        closing=' '
        while read -r group; do
            gone=${group#-}
            case "$group$groups" in
                -*" $gone "*) groups="${groups%% $gone *} ${groups#* $gone }" ;;
                [0-9]*) groups="$groups$group " ;;
            esac
            case "$group$closing" in
                -*" $gone "*) closing="${closing%% $gone *} ${closing#* $gone }" ;;
                +*) closing="$closing${group#+} " ;;
            esac
        done
        for group in $groups; do kill -9 "-$group"; done
        for group in $closing; do kill -2 "-$group"; done
        for second in 1 2 3 4; do
            left=
            for group in $closing; do kill -0 "-$group" && left="$left $group"; done
            closing=$left
            [ "$closing" ] && sleep 1
        done
        for group in $closing; do kill -9 "-$group"; done
    )";

    Undertaker()
    {
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_adddup2(&files, pipe.reader.get(), 0);
        // Whatever this program has open, above all its locks, must go with it.
        posix_spawn_file_actions_addclosefrom_np(&files, 1);
        posix_spawnattr_t attributes;
        posix_spawnattr_init(&attributes);
        // Not for whoever interrupts this program from a terminal.
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
        const char* arguments[] = {"vellamor-end", "-c", SCRIPT, nullptr};
        pid_t process = 0;
        posix_spawn(&process, "/bin/sh", &files, &attributes, const_cast<char* const*>(arguments), environ);
        posix_spawnattr_destroy(&attributes);
        posix_spawn_file_actions_destroy(&files);
    }

    void forget(pid_t group) const
    {
        const std::string line = fmt::format("-{}\n", group);
        [[maybe_unused]] const auto told = write(pipe.writer.get(), line.data(), line.size());
    }

    int descriptor() const { return pipe.writer.get(); }

private:
    const Pipe pipe = Pipe::create();
};

// Between fork and exec nothing may allocate, nor format.
void tell_own_group(int descriptor, bool closes_files)
{
    char line[16];
    char* start = std::end(line);
    *--start = '\n';
    for (pid_t rest = getpid(); rest > 0; rest /= 10)
        *--start = static_cast<char>('0' + rest % 10);
    if (closes_files)
        *--start = '+';
    [[maybe_unused]] const auto told =
        write(descriptor, start, static_cast<std::size_t>(std::end(line) - start));
}

const Undertaker& undertaker()
{
    static const Undertaker& lasting = *new Undertaker;
    return lasting;
}

// Everything the new process needs, made ready beforehand: between fork and exec nothing may allocate, since
// another thread may have held the lock for it.
struct Plan {
    pid_t parent;
    const char* program;
    const char* folder;
    char* const* arguments;
    char* const* environment;
    int streams[3];
    int failure;
    int undertaker;
    bool gives_way;
    bool closes_files;
};

[[noreturn]] void become_program(const Plan& plan)
{
    const auto prepare = [&] {
        // Should the parent be gone already, the signal won't come any more. It comes once for each of the
        // parent's threads: whoever is to close his files is interrupted by the undertaker alone, since a
        // second time would make him drop them.
        if (prctl(PR_SET_PDEATHSIG, plan.closes_files ? 0 : SIGKILL) != 0 || getppid() != plan.parent ||
            setpgid(0, 0) != 0)
            return false;
        tell_own_group(plan.undertaker, plan.closes_files);
        for (int stream = 0; stream < 3; ++stream)
            if (dup2(plan.streams[stream], stream) < 0)
                return false;
        // Libraries open files without marking them; a lock on one must not live on in a child.
        close_range(3, ~0U, CLOSE_RANGE_CLOEXEC);
        std::signal(SIGPIPE, SIG_DFL);
        // Where the system forbids it, the program runs like any other.
        constexpr sched_param NO_PRIORITY{};
        if (plan.gives_way)
            sched_setscheduler(0, SCHED_IDLE, &NO_PRIORITY);
        sigset_t none;
        sigemptyset(&none);
        return sigprocmask(SIG_SETMASK, &none, nullptr) == 0 && (!plan.folder || chdir(plan.folder) == 0);
    };
    if (prepare())
        execve(plan.program, plan.arguments, plan.environment);
    const int error = errno;
    [[maybe_unused]] const auto written = write(plan.failure, &error, sizeof error);
    _exit(127);
}

// The signal at the parent's death follows the thread that started the child, so they all come from one
// thread, which is never ended.
pid_t fork_and_exec(const Plan& plan)
{
    static Worker& starter = []() -> Worker& {
        // A child that goes away while it is written to is a failed write, not the end of this program.
        std::signal(SIGPIPE, SIG_IGN);
        return *new Worker;
    }();
    std::promise<std::pair<pid_t, int>> result;
    starter.post([&] {
        const pid_t process = fork();
        if (process == 0)
            become_program(plan);
        result.set_value({process, errno});
    });
    const auto [process, error] = result.get_future().get();
    if (process < 0)
        throw std::system_error(error, std::generic_category(), "fork");
    return process;
}

std::vector<std::string> merged_environment(const std::vector<std::pair<std::string, std::string>>& added)
{
    std::map<std::string, std::string> variables;
    for (char** entry = environ; *entry; ++entry) {
        const std::string text = *entry;
        const auto equals = std::min(text.find('='), text.size());
        variables.emplace(text.substr(0, equals), text.substr(equals));
    }
    for (const auto& [name, value] : added)
        variables[name] = "=" + value;
    std::vector<std::string> entries;
    for (const auto& [name, value] : variables)
        entries.push_back(name + value);
    return entries;
}

std::vector<char*> pointers_to(std::vector<std::string>& texts)
{
    std::vector<char*> pointers;
    for (std::string& text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

}

Spawned spawn(const ChildProcess::Options& options)
{
    std::vector<std::string> arguments = options.arguments;
    arguments.insert(arguments.begin(), options.program);
    std::vector<std::string> environment = merged_environment(options.environment);
    const auto argument_pointers = pointers_to(arguments);
    const auto environment_pointers = pointers_to(environment);
    // A relative path is meant as seen from here, not from the folder in which the program is to run.
    const std::string program = std::filesystem::absolute(options.program);

    const FileHandle null_device("/dev/null", O_RDWR);
    const auto pipe_if = [](bool wanted) { return wanted ? std::optional(Pipe::create()) : std::nullopt; };
    auto input = pipe_if(options.takes_input);
    auto output = pipe_if(options.gives_output);
    Pipe errors = Pipe::create();
    std::optional failure = Pipe::create();

    if (options.input_file)
        options.input_file->seek(0);
    const FileHandle& input_end = input                ? input->reader
                                  : options.input_file ? *options.input_file
                                                       : null_device;

    const pid_t process = fork_and_exec({
        .parent = getpid(),
        .program = program.c_str(),
        .folder = options.folder.empty() ? nullptr : options.folder.c_str(),
        .arguments = argument_pointers.data(),
        .environment = environment_pointers.data(),
        .streams = {input_end.get(), (output ? output->writer : null_device).get(), errors.writer.get()},
        .failure = failure->writer.get(),
        .undertaker = undertaker().descriptor(),
        .gives_way = options.gives_way && !std::getenv("VELLAMOR_EQUAL_PRIORITY"),
        .closes_files = options.closes_files,
    });
    const FileHandle outcome = std::move(failure->reader);
    failure.reset();
    // Stays empty when the program starts, since that closes the pipe.
    int error = 0;
    if (outcome.read(reinterpret_cast<char*>(&error), sizeof error) != 0) {
        forget_group(process);
        waitpid(process, nullptr, 0);
        throw std::system_error(error, std::generic_category());
    }

    Spawned spawned{.process = process, .input = {}, .output = {}, .errors = std::move(errors.reader)};
    if (input)
        spawned.input = std::move(input->writer);
    if (output)
        spawned.output = std::move(output->reader);
    return spawned;
}

void forget_group(pid_t process)
{
    undertaker().forget(process);
}

}
