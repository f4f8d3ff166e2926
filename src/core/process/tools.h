#pragma once

#include "core/error.h"
#include "core/process/child_process.h"

namespace vellamor
{

// Where this program lies, and the tools that come with it. Empty when the system doesn't tell.
std::filesystem::path program_folder();

// Where the program of this name is: the one that the variable VELLAMOR_NAME names, one beside this program,
// or one on the search path.
std::optional<std::filesystem::path> find_tool(std::string_view name);

struct ToolOutput {
    // Empty when the lines went elsewhere.
    std::string output;
    std::string errors;
    int exit_code = 0;

    bool succeeded() const { return exit_code == 0; }

    std::string first_line() const;
};

struct ToolWatch {
    std::stop_token stop = {};
    std::optional<std::chrono::milliseconds> time_limit = {};
    // Takes each line of the output as soon as it comes.
    std::function<void(std::string_view line)> on_line = {};
};

// Runs a program to its end. What its exit code means is for the caller to say.
ToolOutput run_tool(ChildProcess::Options program, const ToolWatch& watch = {});

// Asks a program for what it answers at once, such as its version. Nothing when no answer can be had within a
// few seconds: whoever asks wants to know what there is, not why there is nothing.
std::optional<ToolOutput> ask_tool(const std::filesystem::path& program, std::vector<std::string> arguments);

// What the user is told of a run that failed.
AppError tool_error(std::string_view tool, const ToolOutput& run);

}
