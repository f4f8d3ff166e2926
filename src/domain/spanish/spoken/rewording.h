#pragma once

#include "domain/records/frame.h"
#include "domain/records/transcripts.h"

// What was heard, and what somebody has written for it. The page does the same for the subtitles that it cuts
// (ui/src/views/montaje/list/rewording.ts); rewording_cases.json holds both to it.
namespace vellamor::spoken
{

// Words that follow each other, from the first up to but not including the end.
struct WordSpan {
    std::size_t first = 0;
    std::size_t end = 0;

    std::size_t size() const { return end - first; }
};

// Either may be empty, but not both.
struct Phrase {
    WordSpan heard;
    WordSpan written;
};

// All words of both in their order: one by one where both say the same, or as many words; else what was
// written anew as a whole. Capital letters, accents and marks make no difference.
std::vector<Phrase> align(const std::vector<std::string_view>& heard,
                          const std::vector<std::string_view>& written);

// The words of a corrected text with the times at which they are heard. Those that were heard, or stood there
// before, keep theirs; new ones share the time of those that they replace. Where they replace none, they lie
// in the time of the word beside them. Known is what the text said so far, and heard what was recognised,
// which is something.
std::vector<Word> reword(const std::vector<Word>& known, const std::vector<Word>& heard,
                         std::string_view text);

// The vocabulary may have put two words in the place of one; here each is one of its own.
std::vector<Word> single_words(const std::vector<Word>& words);

std::vector<std::string_view> texts_of(const std::vector<Word>& words);

}
