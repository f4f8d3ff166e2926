#pragma once

#include "core/time.h"

namespace vellamor::capture
{

// A screen that is made up for tests changes every second, from dark to bright and back.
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
