#pragma once

#include "domain/records/clips.h"
#include "domain/records/transcripts.h"
#include "domain/spanish/spoken/omissions.h"

namespace vellamor::spoken
{

// Of which a word lies in a range: the one in whose time its middle lies.
bool lies_in(const Word& word, const TimeRange& range);

// A sentence of which a clip shows something.
struct TouchedSegment {
    const TranscriptSegment* segment = nullptr;
    std::size_t index = 0;
    bool is_whole = false;
};

std::vector<TouchedSegment> touched_segments(const std::vector<TranscriptSegment>& segments,
                                             const TimeRange& range);

// What such a clip leaves out around itself, unless it is all that was said, and what each of the removed
// ones takes out of it.
std::vector<Omission> find_omissions(const std::vector<TranscriptSegment>& segments, const TimeRange& range,
                                     const std::vector<TimeRange>& removed = {});

// Whether a stretch can be shown alone, and without the removed ones, and still say what the speaker said.
EditorialSafety check_safety(const std::vector<TranscriptSegment>& segments, const TimeRange& range,
                             const std::vector<TimeRange>& removed = {});

}
