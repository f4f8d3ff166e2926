#include "core/process/picture_stream.h"

#include "core/process/ffmpeg.h"
#include "core/text.h"

namespace vellamor
{

namespace
{

// -xerror: of a video that breaks off, ffmpeg would else decode what it can and report success.
std::vector<std::string> arguments_for(const PictureStream::Options& options)
{
    std::vector<std::string> arguments = {"-hide_banner", "-nostdin", "-nostats",
                                          "-loglevel",    "error",    "-xerror"};
    std::ranges::copy(options.input, std::back_inserter(arguments));
    const std::string filter = options.filter.empty() ? "" : options.filter + ",";
    std::ranges::copy(std::initializer_list<std::string>{"-map", "0:v:0", "-an", "-sn", "-vf",
                                                         filter + "format=gray", "-fps_mode", "passthrough",
                                                         "-c:v", "pgm", "-f", "image2pipe", "pipe:1"},
                      std::back_inserter(arguments));
    return arguments;
}

}

PictureStream::PictureStream(const Options& options)
    : ffmpeg({.program = ffmpeg_path(),
              .arguments = arguments_for(options),
              .folder = options.folder,
              .gives_output = true,
              .gives_way = true})
{
}

std::optional<GreyPicture> PictureStream::next(const std::stop_token& stop)
{
    if (has_ended(stop)) {
        const ToolOutput run{.output = {}, .errors = {}, .exit_code = ffmpeg.wait(stop).value()};
        if (const ToolOutput told{{}, ffmpeg.error_output(), run.exit_code}; !told.succeeded())
            throw tool_error("FFmpeg", told);
        return std::nullopt;
    }
    // The head of a PGM file: "P5", the size and the largest value, each on a line of its own.
    read_line(stop);
    const std::string size = read_line(stop);
    read_line(stop);
    const auto numbers = text::split(size, ' ');
    GreyPicture picture;
    if (numbers.size() == 2) {
        picture.width = text::to_number<int>(numbers[0]).value_or(0);
        picture.height = text::to_number<int>(numbers[1]).value_or(0);
    }
    if (picture.width <= 0 || picture.height <= 0)
        throw AppError::internal("ffmpeg: cabecera de imagen no válida");
    read(picture.pixels, static_cast<std::size_t>(picture.width) * static_cast<std::size_t>(picture.height),
         stop);
    return picture;
}

bool PictureStream::has_ended(const std::stop_token& stop)
{
    if (unread.empty())
        unread = ffmpeg.read(stop);
    return unread.empty();
}

std::string PictureStream::read_line(const std::stop_token& stop)
{
    std::string line;
    for (std::string byte; byte != "\n"; line += byte) {
        byte.clear();
        read(byte, 1, stop);
    }
    line.pop_back();
    return line;
}

void PictureStream::read(std::string& bytes, std::size_t count, const std::stop_token& stop)
{
    bytes.reserve(count);
    while (bytes.size() < count) {
        if (has_ended(stop))
            throw AppError::internal("ffmpeg: imagen incompleta");
        const std::string_view taken = unread.substr(0, count - bytes.size());
        bytes += taken;
        unread.remove_prefix(taken.size());
    }
}

}
