#pragma once

#include "domain/spanish/spoken/omissions.h"
#include "domain/spanish/spoken/shown_clip.h"

namespace vellamor::spoken
{

// What follows after a longer pause is another thought.
inline constexpr std::int64_t NEAR = 4'000'000'000;

// The sentences beside the clip, as far as they belong to it.
Omission left_around(const ShownClip& clip);

// What a cut takes, and what stays before and behind it. Nothing where the cut lies outside of the clip.
Omission taken_by(const TimeRange& cut, const ShownClip& clip);

// What such a clip leaves out around itself, unless it is all that was said, and what each of the removed
// ones takes out of it.
std::vector<Omission> find_omissions(const std::vector<TranscriptSegment>& segments, const TimeRange& range,
                                     const std::vector<TimeRange>& removed = {});

}
