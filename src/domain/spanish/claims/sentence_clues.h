#pragma once

#include "core/learning/clues.h"

#include <functional>
#include <string_view>

namespace vellamor::claims
{

// What is asked of a sentence. How much each of its clues counts was learned from texts.txt and stands in
// words/clues.txt.
enum class Question : char {
    // Does it state something that wants a source?
    CLAIM = 'c',
    // If so, does it tell what to do?
    ADVICE = 'a',
};

// What speaks for either answer: its words and how they follow each other, how they end, runs of letters.
void for_each_clue(std::string_view sentence, const std::function<void(const learning::Clue&)>& take);

// The logarithm of the odds that the answer is yes.
double odds(Question question, std::string_view sentence);

// As they stand in words/clues.txt.
std::string_view learned_clues();

// Takes other clues than those of words/clues.txt, to measure what is found in texts that weren't learned
// from.
void replace_clues(std::string_view lines);

}
