#pragma once

#include "core/describe.h"
#include "core/jobs/job_handle.h"
#include "core/process/tools.h"

namespace vellamor
{

// Both throw what tells the user to install it.
std::filesystem::path ffmpeg_path();
std::filesystem::path ffprobe_path();

struct FfmpegRun {
    std::vector<std::string> arguments;
    std::filesystem::path folder = {};
    std::vector<std::pair<std::string, std::string>> environment = {};
    // How long the result will last; without it there is no fraction to tell.
    std::optional<double> total_ms = {};
    // Is told how far the run has come, and ends it when it is cancelled.
    JobHandle job = {};
};

ToolOutput run_ffmpeg(const FfmpegRun& run);

// Throws too where ffmpeg itself reports success, although the disk was full or a file of a list couldn't be
// opened.
void check_ffmpeg_run(const ToolOutput& run);

// What ffprobe says of a file: its "format" and its "streams".
Json ffprobe_json(const std::filesystem::path& file, const std::stop_token& stop = {});

// The first line that ffmpeg prints about itself. Nothing when it can't be had within a few seconds.
std::optional<std::string> ffmpeg_version();

// Those that it has, such as "libx264". Nothing when it can't be had within a few seconds, which says nothing
// of what is installed.
std::optional<std::vector<std::string>> ffmpeg_encoders();

// For "scale", where pictures become JPEG files: those have the colours of BT.601, and ffmpeg hands on what
// films have.
constexpr std::string_view JPEG_COLORS = "out_color_matrix=bt601";

// Inputs are local files only, whatever a file may name inside.
std::vector<std::string> file_input_args(const std::filesystem::path& file);
std::vector<std::string> concat_input_args(const std::filesystem::path& list);
// The line that names a file in such a list.
std::string concat_line(const std::filesystem::path& file);

}
