#pragma once

#include "evidence/sources/rules.h"

namespace vellamor::evidence
{

// Two texts with the same key are the same sentence: accents, capitals and white space tell none apart.
// Confirmations are stored with it: if it were made otherwise, they would fall.
std::string sentence_key(std::string_view text);

// A sentence as it is compared with others, to see whether the evidence for one speaks for the other too.
class ComparedSentence
{
public:
    explicit ComparedSentence(std::string_view text);

    // The share of their words that both have. 0 when that is too small, or when a number, a "no" or a
    // contrary parts them.
    float likeness(const ComparedSentence& other) const;
    // They say the same but for a word or two in one place.
    bool is_reworded(const ComparedSentence& other) const;

private:
    bool contradicts(const ComparedSentence& other) const;

    std::vector<std::string> in_order;
    TitleWords words;
    std::vector<std::string> numbers;
    std::vector<std::string> negations;
};

}
