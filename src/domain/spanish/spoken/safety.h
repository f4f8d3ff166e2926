#pragma once

#include "domain/records/clips.h"
#include "domain/records/transcripts.h"

namespace vellamor::spoken
{

// Whether a stretch can be shown alone, and without the removed ones, and still say what the speaker said.
EditorialSafety check_safety(const std::vector<TranscriptSegment>& segments, const TimeRange& range,
                             const std::vector<TimeRange>& removed = {});

}
