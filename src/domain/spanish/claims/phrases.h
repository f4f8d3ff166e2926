#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

// How a sentence is read by those who look for claims in it, and for what a source says of them.
namespace vellamor::claims
{

using Phrases = std::span<const std::string_view>;

// Small letters without accents, and without what nobody sees.
std::string lower_without_marks(std::string_view text);

// The text with blanks for all that is neither letter nor digit, so that a word is found whatever stands
// beside it.
std::string only_words(std::string_view folded);

// For long texts: it skips most of their letters.
bool occurs_in(std::string_view text, std::string_view phrase);

// A sentence in which is looked for phrases, which are written as the sentence is read: in small letters
// without accents. A blank at the end of a phrase stands for the blank behind a whole word.
class FoldedSentence
{
public:
    explicit FoldedSentence(std::string_view text);

    // Wherever the phrase stands, in the middle of a word too. One that begins a word has a blank before it.
    bool contains(Phrases phrases) const;
    // Only where a word begins: "rata" is in no "tratamiento".
    bool has(Phrases phrases) const;

private:
    std::string text;
    // Where its words begin.
    std::vector<std::size_t> starts;
};

}
