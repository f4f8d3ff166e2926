#pragma once

#include "domain/records/clips.h"
#include "domain/records/transcripts.h"

namespace vellamor::spoken
{

// "eh", "mmm". After a figure "mm" is a unit, and a word in capitals is an abbreviation.
bool is_hesitation(std::string_view word, std::string_view previous);

// Whether nothing would be missed: hesitations, phrases that fill a pause, "perdón".
bool only_fills(std::string_view text);

// In the order in which they are said.
std::vector<const Word*> all_words(const TimecodedTranscript& transcript);

// A suggestion to leave out some of what was said.
CutSuggestion suggest_cut(CutReason reason, const TimeRange& range, std::string text, double confidence);

// Hesitations, and phrases such as "o sea" that only fill a pause.
std::vector<CutSuggestion> find_fillers(const TimecodedTranscript& transcript);

}
