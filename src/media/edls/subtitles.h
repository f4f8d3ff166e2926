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
    // In the recording.
    TimeRange session;
};

// The words that the piece keeps, at their times in it. A sentence that was corrected by hand has no words:
// its text is spread over its time.
std::vector<TimedText> spoken_words(const EditDecisionList& edl, const TimecodedTranscript& transcript);

// The same for all that was said in the recording; a mark that was recognised as a word of its own stands
// with the word before it.
std::vector<Word> recorded_words(const TimecodedTranscript& transcript);

struct Cue {
    subtitle_script::Lines lines;
    TimeRange time;
    std::vector<Word> heard;
};

// Short enough to be read, and parted where a speaker would pause.
std::vector<Cue> make_cues(const std::vector<TimedText>& words, const SubtitleStyle& style);

// For subtitles that were made before it was kept what was heard: finds it by their words.
void recall_heard(EditDecisionList& edl, const TimecodedTranscript& transcript);

// In place of those that the first subtitle track has. What it emphasises stays.
void fill_subtitles(EditDecisionList& edl, const TimecodedTranscript& transcript, const SubtitleStyle& style);

}
