#pragma once

#include "domain/records/edls.h"
#include "domain/records/transcripts.h"
#include "domain/records/visual_identity.h"
#include "domain/subtitle_script/line_layout.h"

namespace vellamor::media
{

struct TimedText {
    std::string text;
    TimeRange time;
};

// The words that the piece keeps, at their times in it. A sentence that was corrected by hand has no words:
// its text is spread over its time.
std::vector<TimedText> spoken_words(const EditDecisionList& edl, const TimecodedTranscript& transcript);

struct Cue {
    subtitle_script::Lines lines;
    TimeRange time;
};

// Short enough to be read, and parted where a speaker would pause.
std::vector<Cue> make_cues(const std::vector<TimedText>& words, const SubtitleStyle& style);

// In place of those that the first subtitle track has. What it emphasises stays.
void fill_subtitles(EditDecisionList& edl, const TimecodedTranscript& transcript, const SubtitleStyle& style);

}
