#pragma once

#include "domain/records/frame.h"
#include "domain/records/speech.h"
#include "domain/records/transcripts.h"
#include "domain/vocabulary.h"

#include <span>

// From recognised words to a transcript. Lists of words are in the order in which they were said.
namespace vellamor::analysis
{

std::vector<Word> to_words(const std::vector<AsrSegment>& segments);

// Marks around a word stay.
void replace_words(std::vector<Word>& words, const std::vector<Replacement>& replacements);

// Recognition places words roughly: takes out of each the silence that it reaches into. Afterwards none
// begins before the one before it has ended.
void fit_to_silences(std::vector<Word>& words, std::span<const TimeRange> silences);

// Ends one after a sentence, a long pause or too many words.
std::vector<TranscriptSegment> to_segments(std::vector<Word> words);

}
