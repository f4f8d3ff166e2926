#include "core/process/ffmpeg.h"

#include "core/json.h"
#include "core/text.h"

namespace vellamor
{

namespace
{

constexpr double MOST_BEFORE_THE_END = 0.999;

std::filesystem::path path_of(std::string_view tool, std::string_view shown_name)
{
    if (auto path = find_tool(tool))
        return *std::move(path);
    throw AppError(ErrorCode::EXTERNAL_TOOL,
                   fmt::format("No se ha encontrado {} en este equipo.", shown_name))
        .with_recovery(
            "Los instaladores de Vellamor incluyen FFmpeg: reinstala la aplicación. En una compilación "
            "propia, instala FFmpeg (con libx264) o indica su ruta en la variable VELLAMOR_FFMPEG. Sin "
            "FFmpeg no hay captura ni exportación.");
}

// Both keys carry microseconds, whatever the second is called.
std::optional<double> milliseconds_in(std::string_view line)
{
    if (!line.starts_with("out_time_us=") && !line.starts_with("out_time_ms="))
        return std::nullopt;
    const auto microseconds = text::to_number<double>(text::trim(line.substr(line.find('=') + 1)));
    return microseconds && std::isfinite(*microseconds) ? std::optional(*microseconds / 1000) : std::nullopt;
}

}

std::filesystem::path ffmpeg_path()
{
    return path_of("ffmpeg", "FFmpeg");
}

std::filesystem::path ffprobe_path()
{
    return path_of("ffprobe", "ffprobe");
}

ToolOutput run_ffmpeg(const FfmpegRun& run)
{
    std::vector<std::string> arguments = {"-hide_banner", "-nostdin",  "-nostats", "-loglevel",
                                          "error",        "-progress", "pipe:1"};
    arguments.insert(arguments.end(), run.arguments.begin(), run.arguments.end());
    double furthest = 0;
    const auto tell = [&](std::string_view line) {
        const auto reached = milliseconds_in(line);
        if (!reached)
            return;
        furthest = std::max(furthest, *reached);
        std::optional<double> fraction;
        if (run.total_ms && *run.total_ms > 0)
            fraction = std::min(furthest / *run.total_ms, MOST_BEFORE_THE_END);
        run.job.progress(fraction);
    };
    ToolOutput output = run_tool({.program = ffmpeg_path(),
                                  .arguments = std::move(arguments),
                                  .folder = run.folder,
                                  .environment = run.environment},
                                 {.stop = run.job.token, .on_line = tell});
    check_ffmpeg_run(output);
    return output;
}

void check_ffmpeg_run(const ToolOutput& run)
{
    const auto tells_of = [&](std::string_view loss) { return run.errors.find(loss) != std::string::npos; };
    if (!run.succeeded() || tells_of("No space left on device") || tells_of("Impossible to open"))
        throw tool_error("FFmpeg", run);
}

Json ffprobe_json(const std::filesystem::path& file, const std::stop_token& stop)
{
    const ToolOutput run = run_tool(
        {.program = ffprobe_path(),
         .arguments = {"-v", "error", "-print_format", "json", "-show_format", "-show_streams", file}},
        {.stop = stop});
    if (!run.succeeded() && run.errors.find("moov atom not found") != std::string::npos)
        throw AppError::invalid_input("Al vídeo le falta el final: se cortó al grabarlo o al copiarlo.")
            .with_recovery("Cópialo otra vez del aparato con el que lo grabaste. Si allí tampoco se ve, su "
                           "programa quizá "
                           "pueda repararlo.");
    if (!run.succeeded())
        throw tool_error("ffprobe", run);
    return parse_json(run.output);
}

std::optional<std::string> ffmpeg_version()
{
    const auto path = find_tool("ffmpeg");
    const auto run = path ? ask_tool(*path, {"-version"}) : std::nullopt;
    return run && !run->output.empty() ? std::optional(run->first_line()) : std::nullopt;
}

std::optional<std::vector<std::string>> ffmpeg_encoders()
{
    const auto path = find_tool("ffmpeg");
    const auto run = path ? ask_tool(*path, {"-hide_banner", "-encoders"}) : std::nullopt;
    if (!run)
        return std::nullopt;
    // " V....D libx264   libx264 H.264 / AVC …"
    std::vector<std::string> encoders;
    for (const std::string_view line : text::split(run->output, '\n'))
        if (const auto words = text::split_white_space(line); words.size() > 1)
            encoders.emplace_back(words[1]);
    return encoders;
}

std::vector<std::string> file_input_args(const std::filesystem::path& file)
{
    return {"-protocol_whitelist", "file,pipe", "-i", file};
}

std::vector<std::string> concat_input_args(const std::filesystem::path& list)
{
    return {"-protocol_whitelist", "file,pipe", "-f", "concat", "-safe", "0", "-i", list};
}

std::string concat_line(const std::filesystem::path& file)
{
    std::string quoted;
    for (const char character : file.native())
        quoted += character == '\'' ? std::string("'\\''") : std::string(1, character);
    if (quoted.find_first_of("\r\n") != std::string::npos)
        throw AppError::io(fmt::format("salto de línea en una ruta: {}", quoted));
    return fmt::format("file '{}'\n", quoted);
}

}
