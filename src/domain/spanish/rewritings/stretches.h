#pragma once

#include "domain/spanish/rewritings/compared_text.h"

namespace vellamor::compared
{

using Sentences = std::vector<const Sentence*>;

// What of both texts belongs together, about as long as the passages that were learned from.
struct Stretch {
    Sentences original;
    Sentences variant;
};

// Short texts are one stretch. Sentences of the variant that are like none of the original belong to none.
std::vector<Stretch> divide(const Text& original, const Text& variant);

Sentences all_of(const Text& text);
std::string joined(const Sentences& sentences);
// Word by word.
bool stands_in(const Text& text, const Sentence& sentence);
// Nothing if none is. Those near the last one that was found go first.
const Sentence* most_like(const Sentence& sentence, const Sentences& others, const Sentence* last = nullptr);

}
