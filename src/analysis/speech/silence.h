#pragma once

#include "core/wav.h"
#include "domain/records/frame.h"
#include "domain/records/speech.h"

#include <span>

namespace vellamor::analysis
{

// Where somebody speaks, by how loud it is. The noise of the room is measured in what was recorded: a pause
// of the recording is no noise at all, and would make every noise count as speech. Without any such range all
// of the sound was recorded.
std::vector<VadRegion> find_loud_parts(const Sound& sound, std::span<const TimeRange> recorded);

std::int64_t duration_ms(const Sound& sound);

// What lies between the regions, where it lasts that long.
std::vector<TimeRange> silences_between(std::span<const VadRegion> speech, std::int64_t duration_ms,
                                        std::int64_t shortest_ms);

}
