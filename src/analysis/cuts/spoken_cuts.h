#pragma once

#include "domain/records/clips.h"
#include "domain/records/transcripts.h"

namespace vellamor::analysis
{

// Words said twice, and sentences that were begun again.
std::vector<CutSuggestion> find_repetitions(const TimecodedTranscript& transcript);

// All that can be left out of what was said, fillers too, in the order of time.
std::vector<CutSuggestion> find_spoken_cuts(const TimecodedTranscript& transcript);

}
