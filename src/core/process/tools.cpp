#include "core/process/tools.h"

#include "core/text.h"

#include <cstdlib>

namespace vellamor
{

namespace
{

constexpr std::string_view OWN_PREFIX = "vellamor-";
constexpr std::chrono::seconds LONGEST_ANSWER{5};

std::string override_variable(std::string_view tool)
{
    std::string name = "VELLAMOR_";
    for (const char letter : tool)
        name += letter == '-' ? '_' : static_cast<char>(std::toupper(letter));
    return name;
}

bool is_file(const std::filesystem::path& path)
{
    std::error_code ignored;
    const auto status = std::filesystem::status(path, ignored);
    return std::filesystem::exists(status) && !std::filesystem::is_directory(status);
}

std::vector<std::filesystem::path> candidates(std::string_view tool)
{
    std::vector<std::filesystem::path> paths;
    if (const auto own = program_folder(); !own.empty()) {
        if (!tool.starts_with(OWN_PREFIX))
            paths.push_back(own / (std::string(OWN_PREFIX) + std::string(tool)));
        paths.push_back(own / tool);
    }
    const char* search_path = std::getenv("PATH");
    for (const std::string_view folder : text::split(search_path ? search_path : "", ':'))
        // An empty entry would mean the current folder, where anybody may have put a program.
        if (!folder.empty())
            paths.push_back(std::filesystem::path(folder) / tool);
    return paths;
}

std::string_view last_line_with_text(std::string_view output)
{
    const auto lines = text::split(output, '\n');
    const auto found = std::find_if(lines.rbegin(), lines.rend(),
                                    [](std::string_view line) { return !text::trim(line).empty(); });
    return found == lines.rend() ? std::string_view() : *found;
}

}

std::filesystem::path program_folder()
{
    std::error_code failed;
    return std::filesystem::read_symlink("/proc/self/exe", failed).parent_path();
}

std::optional<std::filesystem::path> find_tool(std::string_view name)
{
    const char* chosen = std::getenv(override_variable(name).c_str());
    if (chosen && is_file(chosen))
        return chosen;
    for (const auto& path : candidates(name))
        if (is_file(path))
            return path;
    return std::nullopt;
}

ToolOutput run_tool(ChildProcess::Options program, const ToolWatch& watch)
{
    program.gives_output = true;
    const Deadline until = watch.time_limit ? std::chrono::steady_clock::now() + *watch.time_limit : NEVER;
    ChildProcess child(program);
    ToolOutput run;
    // A program that never falls silent has no more time than others.
    const auto is_in_time = [&] { return std::chrono::steady_clock::now() < until; };
    if (watch.on_line)
        for (auto line = child.read_line(watch.stop, until); line && is_in_time();
             line = child.read_line(watch.stop, until))
            watch.on_line(*line);
    else
        for (auto bytes = child.read(watch.stop, until); !bytes.empty() && is_in_time();
             bytes = child.read(watch.stop, until))
            run.output += bytes;
    const auto exit_code = child.output_has_ended() ? child.wait(watch.stop, until) : std::nullopt;
    if (!exit_code)
        throw AppError(ErrorCode::TIMEOUT, "La herramienta externa no ha respondido a tiempo.")
            .with_detail(program.program);
    run.exit_code = *exit_code;
    run.errors = child.error_output();
    return run;
}

std::string ToolOutput::first_line() const
{
    return text::valid_utf8(text::trim(text::split(output, '\n').front()));
}

std::optional<ToolOutput> ask_tool(const std::filesystem::path& program, std::vector<std::string> arguments)
{
    try {
        return run_tool({.program = program, .arguments = std::move(arguments)},
                        {.time_limit = LONGEST_ANSWER});
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

AppError tool_error(std::string_view tool, const ToolOutput& run)
{
    const bool disk_is_full = run.errors.find("No space left on device") != std::string::npos;
    AppError error =
        disk_is_full ? AppError::disk_full()
                     : AppError(ErrorCode::EXTERNAL_TOOL, fmt::format("{} ha terminado con error.", tool));
    error.detail = fmt::format("código {}: {}", run.exit_code, last_line_with_text(run.errors));
    return error;
}

}
