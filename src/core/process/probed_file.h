#pragma once

#include "core/process/ffmpeg.h"

namespace vellamor
{

struct ProbedStream {
    struct Disposition {
        std::int64_t attached_pic = 0;
    };

    struct SideData {
        // In degrees: how a telephone was held.
        double rotation = 0;
    };

    struct Tags {
        std::string title;
    };

    std::string codec_type;
    std::string codec_name = "desconocido";
    std::string pix_fmt;
    std::optional<std::uint32_t> width;
    std::optional<std::uint32_t> height;
    std::string avg_frame_rate;
    std::string r_frame_rate;
    std::string sample_rate;
    std::optional<std::int64_t> channels;
    std::string duration;
    Disposition disposition;
    // "4:3" where pixels are wider than high.
    std::string sample_aspect_ratio;
    std::string color_transfer;
    std::vector<SideData> side_data_list;
    Tags tags;

    std::optional<double> fps() const;
    // How wide and high the picture is when it stands upright and its pixels are square.
    std::pair<std::uint32_t, std::uint32_t> shown_size() const;
};
RECORD(ProbedStream::Disposition, DEFAULTED(attached_pic))
RECORD(ProbedStream::SideData, DEFAULTED(rotation))
RECORD(ProbedStream::Tags, DEFAULTED(title))
RECORD(ProbedStream, DEFAULTED(codec_type), DEFAULTED(codec_name), DEFAULTED(pix_fmt), width, height,
       DEFAULTED(avg_frame_rate), DEFAULTED(r_frame_rate), DEFAULTED(sample_rate), channels,
       DEFAULTED(duration), DEFAULTED(disposition), DEFAULTED(sample_aspect_ratio), DEFAULTED(color_transfer),
       DEFAULTED(side_data_list), DEFAULTED(tags))

struct ProbedFormat {
    std::string format_name;
    std::string duration;
};
RECORD(ProbedFormat, DEFAULTED(format_name), DEFAULTED(duration))

// What a media file holds.
struct ProbedFile {
    ProbedFormat format;
    std::vector<ProbedStream> streams;

    // The first "video" or "audio". Covers of records are no film.
    const ProbedStream* stream(std::string_view type) const;
};
RECORD(ProbedFile, DEFAULTED(format), DEFAULTED(streams))

// From "30000/1001".
std::optional<double> frame_rate(std::string_view text);

ProbedFile probe_file(const std::filesystem::path& file, const std::stop_token& stop = {});

}
