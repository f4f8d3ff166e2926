#pragma once

#include "domain/spanish/claims/phrases.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vellamor::evidence
{

// What something does to people, guessed by the words: less of a complaint is better, and so is more of what
// they want to have.
enum class Effect { BETTER, WORSE, NONE };

struct SaidEffect {
    Effect effect{};
    // "mejora", "worse": what is good or bad by itself, and no amount of something.
    bool is_judged = false;
    // Told of less of its cause: "comer con menos sal".
    bool is_inverted = false;
    // Of an effect that isn't there, what it would have been, if the sentence says so.
    std::optional<Effect> denied;
    // Of what there is more or less, as folded words: "caidas", "breast cancer".
    std::string outcome;
    // "There was no difference": the outcome is whatever the sentence speaks of.
    bool is_general = false;
    // What people want to have more of: "sleep", "vida".
    bool is_of_something_wanted = false;
    // "may reduce", "podría aliviar"
    bool is_hedged = false;
};

// "La miel alivia más que el jarabe", "CBT was superior to zopiclone".
struct SaidComparison {
    // What stands before "than" and behind it, as folded words.
    std::string first;
    std::string second;
    // Of what one of them has more, if the sentence says so.
    std::string outcome;
    // For whom it speaks: 1 for the first, -1 for the second, 0 where there was no difference.
    int winner = 0;
    // "Better than", and not more or less of something.
    bool is_judged = false;
};

std::vector<SaidComparison> comparisons_in(std::string_view sentence);

// Whether a result bears out what is claimed. Who denies that something helps is right if it harms.
bool bears_out(const SaidEffect& result, const SaidEffect& claimed);

// What a sentence in Spanish or English says of effects.
std::vector<SaidEffect> effects_in(std::string_view sentence);

// Whether a sentence says that something is only possible.
bool is_hedged(const claims::FoldedSentence& sentence);

}
