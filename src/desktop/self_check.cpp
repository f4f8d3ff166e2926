#include "desktop/self_check.h"

#include "capture/linux_portal.h"
#include "core/json.h"
#include "core/platform.h"
#include "core/process/ffmpeg.h"
#include "core/process/tools.h"
#include "core/text.h"
#include "core/version.h"

#include <fcntl.h>
#include <fmt/format.h>

#include <algorithm>

namespace vellamor::desktop
{

namespace
{

// Members stand in the order of their names, as in the whole report.
struct ToolCheck {
    std::optional<bool> bundled;
    std::optional<bool> libx264;
    std::optional<bool> optional;
    std::optional<std::string> path;
    std::optional<std::string> version;
};
RECORD(ToolCheck, LEFT_OUT(bundled), LEFT_OUT(libx264), LEFT_OUT(optional), path, version)

struct InstallationReport {
    std::string app_version{APP_VERSION};
    std::string arch = platform::architecture();
    ToolCheck ffmpeg;
    ToolCheck ffprobe;
    bool ok = false;
    std::string os = "linux";
    ToolCheck pdftotext;
    capture::ScreenWay screen;
    ToolCheck tesseract;
    ToolCheck vellamor_asr;
};
RECORD(InstallationReport, app_version, arch, ffmpeg, ffprobe, ok, os, pdftotext, screen, tesseract,
       vellamor_asr)

std::optional<std::string> version_of(const std::filesystem::path& tool, std::vector<std::string> arguments)
{
    auto answer = ask_tool(tool, std::move(arguments));
    if (!answer || !answer->succeeded())
        return std::nullopt;
    // pdftotext tells it there.
    if (answer->output.empty())
        answer->output = answer->errors;
    return answer->output.empty() ? std::nullopt : std::optional(answer->first_line());
}

ToolCheck check_optional_tool(std::string_view name, std::vector<std::string> version_arguments)
{
    ToolCheck check{.optional = true};
    if (const auto path = find_tool(name)) {
        check.path = text::valid_utf8(path->string());
        check.version = version_of(*path, std::move(version_arguments));
    }
    return check;
}

ToolCheck check_tool(std::string_view name, std::vector<std::string> version_arguments)
{
    ToolCheck check = check_optional_tool(name, std::move(version_arguments));
    check.optional.reset();
    check.bundled = check.path && std::filesystem::path(*check.path).parent_path() == program_folder();
    return check;
}

InstallationReport check_installation()
{
    InstallationReport report{
        .ffmpeg = check_tool("ffmpeg", {"-hide_banner", "-version"}),
        .ffprobe = check_tool("ffprobe", {"-hide_banner", "-version"}),
        .pdftotext = check_optional_tool("pdftotext", {"-v"}),
        .screen = capture::screen_way(),
        .tesseract = check_optional_tool("tesseract", {"--version"}),
        .vellamor_asr = check_tool("vellamor-asr", {"--version"}),
    };
    const auto encoders = ffmpeg_encoders();
    report.ffmpeg.libx264 = encoders && std::ranges::find(*encoders, "libx264") != encoders->end();
    report.ok = report.ffmpeg.version && report.ffprobe.version && report.vellamor_asr.version &&
                *report.ffmpeg.libx264;
    return report;
}

}

std::optional<int> check_installation_if_asked(const std::vector<std::string>& arguments)
{
    auto argument = std::ranges::find(arguments, "--comprobar-instalacion");
    if (argument == arguments.end())
        return std::nullopt;
    const InstallationReport report = check_installation();
    const std::string text = to_indented_json(report);
    if (++argument == arguments.end()) {
        fmt::print("{}\n", text);
        return report.ok ? 0 : 1;
    }
    try {
        FileHandle(*argument, O_WRONLY | O_CREAT | O_TRUNC).write(text);
    } catch (const std::system_error& failure) {
        fmt::print(stderr, "No se ha podido escribir {}: {}\n", *argument, failure.code().message());
        return 2;
    }
    return report.ok ? 0 : 1;
}

}
