#include "core/process/picture_stream.h"

#include "core/process/ffmpeg.h"
#include "core/text.h"

namespace vellamor
{

namespace
{

std::vector<std::string> arguments_for(const PictureStream::Options& options)
{
    std::vector<std::string> arguments = {"-hide_banner", "-nostdin", "-nostats", "-loglevel", "error"};
    // Else ffmpeg decodes what it can, as it does for whoever sees the film, and reports success.
    if (!options.may_break_off)
        arguments.emplace_back("-xerror");
    std::ranges::copy(options.input, std::back_inserter(arguments));
    const std::string filter = options.filter.empty() ? "" : options.filter + ",";
    std::ranges::copy(std::initializer_list<std::string>{"-map", "0:V:0", "-an", "-sn", "-vf",
                                                         filter + "format=gray", "-fps_mode", "passthrough",
                                                         "-c:v", "pgm", "-f", "image2pipe", "pipe:1"},
                      std::back_inserter(arguments));
    return arguments;
}

}

PictureStream::PictureStream(const Options& options)
    : may_break_off(options.may_break_off), ffmpeg({.program = ffmpeg_path(),
                                                    .arguments = arguments_for(options),
                                                    .folder = options.folder,
                                                    .gives_output = true,
                                                    .gives_way = options.gives_way})
{
}

std::optional<GreyPicture> PictureStream::next(const std::stop_token& stop)
{
    if (!has_more(stop)) {
        const ToolOutput run = end(stop);
        check_ffmpeg_run(run);
        if (!may_break_off && run.errors.find("File ended prematurely") != std::string::npos)
            throw tool_error("FFmpeg", run);
        return std::nullopt;
    }
    // The head of a PGM file: "P5", the size and the largest value, each on a line of its own.
    read_line(stop);
    const std::string size = read_line(stop);
    read_line(stop);
    const std::size_t blank = std::min(size.find(' '), size.size() - 1);
    GreyPicture picture{.width = text::to_number<int>(size.substr(0, blank)).value_or(0),
                        .height = text::to_number<int>(size.substr(blank + 1)).value_or(0),
                        .pixels = {}};
    if (picture.width <= 0 || picture.height <= 0)
        throw AppError::internal("ffmpeg: cabecera de imagen no válida");
    picture.pixels =
        read(static_cast<std::size_t>(picture.width) * static_cast<std::size_t>(picture.height), stop);
    return picture;
}

bool PictureStream::has_more(const std::stop_token& stop)
{
    if (unread.empty())
        unread = ffmpeg.read(stop);
    return !unread.empty();
}

std::string PictureStream::read_line(const std::stop_token& stop)
{
    std::string line;
    while (!line.ends_with('\n'))
        line += read(1, stop);
    line.pop_back();
    return line;
}

std::string PictureStream::read(std::size_t count, const std::stop_token& stop)
{
    std::string bytes;
    bytes.reserve(count);
    while (bytes.size() < count) {
        if (!has_more(stop))
            throw tool_error("FFmpeg", end(stop));
        const std::string_view taken = unread.substr(0, count - bytes.size());
        bytes += taken;
        unread.remove_prefix(taken.size());
    }
    return bytes;
}

ToolOutput PictureStream::end(const std::stop_token& stop)
{
    const int exit_code = ffmpeg.wait(stop).value();
    return {.output = {}, .errors = ffmpeg.error_output(), .exit_code = exit_code};
}

}
