#pragma once

#include "core/time.h"

namespace vellamor::capture
{

// Pictures and sounds that are made up for tests change together every second, from dark and quiet to
// bright and loud and back.
inline constexpr std::chrono::seconds BEAT{1};

inline bool is_bright(Deadline moment)
{
    return moment.time_since_epoch() / BEAT % 2 == 1;
}

inline Deadline next_beat(Deadline moment)
{
    return Deadline((moment.time_since_epoch() / BEAT + 1) * BEAT);
}

}
