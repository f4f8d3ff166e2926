#pragma once

#include "domain/records/clips.h"
#include "domain/records/transcripts.h"

namespace vellamor::spoken
{

// A word lies in the range that has its middle.
bool lies_in(const Word& word, const TimeRange& range);

// A sentence of which a clip shows something.
struct TouchedSegment {
    const TranscriptSegment* segment = nullptr;
    std::size_t index = 0;
    bool is_whole = false;
};

std::vector<TouchedSegment> touched_segments(const std::vector<TranscriptSegment>& segments,
                                             const TimeRange& range);

// A stretch of a talk that is shown alone, without what cuts take out of it. It refers to what it is made of.
struct ShownClip {
    ShownClip(const std::vector<TranscriptSegment>& talk, const TimeRange& range,
              const std::vector<TimeRange>& removed);
    // What is touched points into the sentences, so that no copy can be made.
    ShownClip(const ShownClip&) = delete;

    // With those around it. They end where the clip or a cut does, if the speaker pauses there.
    const std::vector<TranscriptSegment> sentences;
    const TimeRange& range;
    const std::vector<TimeRange>& removed;
    const std::vector<TouchedSegment> touched;
};

}
