#pragma once

#include "domain/records/clock_sync.h"

// Each device has a clock of its own. Where its drift was measured, sound is stretched to stay with the
// picture.
namespace vellamor::media
{

// How far the track's clock has moved away at the end of what was measured. Nothing when that isn't known.
std::optional<double> track_drift_ms(const std::optional<SessionSync>& sync, const std::string& track_id);

// The filter that brings a track's sound to this rate and onto the session's clock. It begins at second 0 and
// fills gaps with silence.
std::string resample_filter(const std::optional<SessionSync>& sync, const Track& track,
                            std::uint32_t sample_rate);

}
