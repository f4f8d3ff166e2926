#pragma once

#include "media/assistant/screen_map.h"

namespace vellamor::media
{

// Stretches of a screen in the time of the recording, where what lies between two of them is too short to be
// worth a look of its own: most pieces have their silences cut.
std::vector<TimeRange> joined(const std::vector<TimeRange>& shown);

// The moments at which the screen is read, in order: around clicks, after it has changed, and every now and
// then. Only what is shown is read, at most two dozen times.
std::vector<std::int64_t> sample_times(const std::vector<TimeRange>& shown,
                                       const std::vector<ScreenClick>& clicks,
                                       const std::vector<std::int64_t>& changes);

// Those of them around clicks, which are certain before anybody knows what has changed.
std::vector<std::int64_t> click_times(const std::vector<TimeRange>& shown,
                                      const std::vector<ScreenClick>& clicks);

}
