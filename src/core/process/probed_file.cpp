#include "core/process/probed_file.h"

#include "core/json.h"
#include "core/text.h"

#include <algorithm>

namespace vellamor
{

std::optional<double> frame_rate(std::string_view text)
{
    const std::size_t slash = text.find('/');
    if (slash == text.npos)
        return std::nullopt;
    const double frames = text::to_number<double>(text.substr(0, slash)).value_or(0);
    const double seconds = text::to_number<double>(text.substr(slash + 1)).value_or(0);
    return frames > 0 && seconds > 0 ? std::optional(frames / seconds) : std::nullopt;
}

std::optional<double> ProbedStream::fps() const
{
    const auto average = frame_rate(avg_frame_rate);
    return average ? average : frame_rate(r_frame_rate);
}

const ProbedStream* ProbedFile::stream(std::string_view type) const
{
    const auto found = std::ranges::find_if(streams, [&](const ProbedStream& stream) {
        return stream.codec_type == type && stream.disposition.attached_pic == 0;
    });
    return found == streams.end() ? nullptr : &*found;
}

ProbedFile probe_file(const std::filesystem::path& file, const std::stop_token& stop)
{
    return from_value<ProbedFile>(ffprobe_json(file, stop));
}

}
