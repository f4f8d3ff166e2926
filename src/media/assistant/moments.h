#pragma once

#include "domain/timeline/reading.h"

// Where something begins or ends, in the piece and in the recording. Unlike a moment of which a picture is
// shown, an edge may also be the one at which a stretch of the recording ends.
namespace vellamor::media
{

using Stretches = std::vector<timeline::Stretch>;

std::optional<std::int64_t> edge_in_piece(const Stretches& stretches, std::int64_t session_time);
std::optional<std::int64_t> edge_in_recording(const Stretches& stretches, std::int64_t piece_time);
// Where a cut was made, this is the end of what lies before it.
std::optional<std::int64_t> end_in_recording(const Stretches& stretches, std::int64_t piece_time);

}
