#include "core/process/probed_file.h"

#include "core/json.h"
#include "core/text.h"

#include <algorithm>
#include <cmath>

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

std::pair<std::uint32_t, std::uint32_t> ProbedStream::shown_size() const
{
    double across = width.value_or(0);
    double down = height.value_or(0);
    const std::size_t colon = sample_aspect_ratio.find(':');
    if (colon != sample_aspect_ratio.npos) {
        const std::string_view text = sample_aspect_ratio;
        const double pixel = text::to_number<double>(text.substr(0, colon)).value_or(0) /
                             text::to_number<double>(text.substr(colon + 1)).value_or(0);
        // Nothing of what was filmed is made smaller.
        if (std::isfinite(pixel) && pixel > 1)
            across = 2 * std::round(across * pixel / 2);
        else if (pixel > 0 && pixel < 1)
            down = 2 * std::round(down / pixel / 2);
    }
    const bool lies_down = std::ranges::any_of(side_data_list, [](const SideData& data) {
        return std::abs(std::abs(std::remainder(data.rotation, 180)) - 90) < 1;
    });
    if (lies_down)
        std::swap(across, down);
    return {static_cast<std::uint32_t>(across), static_cast<std::uint32_t>(down)};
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
