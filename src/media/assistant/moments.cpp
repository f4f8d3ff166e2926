#include "media/assistant/moments.h"

#include <algorithm>

namespace vellamor::media
{

std::optional<std::int64_t> edge_in_piece(const Stretches& stretches, std::int64_t session_time)
{
    if (const auto time = timeline::piece_time(stretches, session_time))
        return time;
    for (const timeline::Stretch& stretch : stretches)
        if (stretch.source.end_ns == session_time)
            return stretch.timeline.end_ns;
    return {};
}

std::optional<std::int64_t> edge_in_recording(const Stretches& stretches, std::int64_t piece_time)
{
    const auto time = timeline::session_time(stretches, piece_time);
    return time ? time : end_in_recording(stretches, piece_time);
}

std::optional<std::int64_t> end_in_recording(const Stretches& stretches, std::int64_t piece_time)
{
    const auto last = timeline::session_time(stretches, piece_time - 1);
    return last ? std::optional(*last + 1) : std::nullopt;
}

}
