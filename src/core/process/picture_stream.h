#pragma once

#include "core/grey_picture.h"
#include "core/process/tools.h"

namespace vellamor
{

// For the end of a filter: only how light the pictures of a film are, which costs ffmpeg half of what it
// takes to make them grey.
inline constexpr std::string_view LIGHT_ONLY =
    "format=yuv420p|yuvj420p|yuv422p|yuvj422p|yuv444p|yuvj444p|gray,extractplanes=y";

// The pictures of a video, one after the other, as a single run of ffmpeg decodes them. None lies on a disk,
// and ffmpeg decodes only as fast as they are taken.
class PictureStream
{
public:
    struct Options {
        // What ffmpeg reads: see file_input_args.
        std::vector<std::string> input;
        // Which pictures of it are wanted, and in what form; all as they are when empty.
        std::string filter = {};
        // Where ffmpeg runs: that of the lists which the input names.
        std::filesystem::path folder = {};
        // For recordings that were cut off, which are whole as far as they go. Whoever takes their pictures
        // sees to it that they go far enough.
        bool may_break_off = false;
        // See ChildProcess::Options.
        bool gives_way = false;
    };

    explicit PictureStream(const Options& options);

    // Nothing at the end of the video. Throws when ffmpeg couldn't decode all of it.
    std::optional<GreyPicture> next(const std::stop_token& stop);

private:
    bool has_more(const std::stop_token& stop);
    std::string read_line(const std::stop_token& stop);
    std::string read(std::size_t count, const std::stop_token& stop);
    ToolOutput end(const std::stop_token& stop);

    const bool may_break_off;
    ChildProcess ffmpeg;
    std::string_view unread;
};

}
