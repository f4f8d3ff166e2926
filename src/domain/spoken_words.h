#pragma once

#include "domain/records/transcripts.h"
#include "domain/timeline/reading.h"

namespace vellamor
{

struct SpokenWord {
    std::string text;
    TimeRange session;
    TimeRange piece;
};

// For a text of which only the whole's time is known. Each word takes its share by its length, together with
// the pause behind it.
std::vector<Word> spread_words(std::string_view text, const TimeRange& range);

// A sentence that was corrected by hand has none: its text is spread over its time.
std::vector<Word> timed_words(const TranscriptSegment& segment);

// Those of which the piece keeps the middle, and how much of them is heard.
std::vector<SpokenWord> words_in_piece(const std::vector<timeline::Stretch>& stretches,
                                       const TranscriptSegment& segment);

}
