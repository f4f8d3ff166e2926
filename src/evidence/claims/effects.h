#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vellamor::evidence
{

// Whether there is more or less of something where there is more of what the sentence is about. It is a guess
// by the words.
enum class Effect { MORE, LESS, NONE };

struct SaidEffect {
    Effect effect{};
    // Of what there is more or less, as folded words: "caidas", "breast cancer".
    std::string outcome;
    // "may reduce", "podría aliviar"
    bool is_hedged = false;
};

// What a sentence in Spanish or English says of effects. What gets better or is cured counts as less of a
// complaint, or as more of what people want to have.
std::vector<SaidEffect> effects_in(std::string_view sentence);

// Whether a sentence says that something is only possible.
bool is_hedged(std::string_view folded_sentence);

}
