#pragma once

#include "core/learning/clues.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Whether listeners would believe something that the speaker didn't say once a stretch of a talk is cut out,
// or once it is shown without what stands around it. How much each clue counts was learned from marked talks
// and stands in words/omissions.txt.
namespace vellamor::spoken
{

struct Omission {
    enum class Kind : char { CUT = 'c', CLIP = 's' };

    Kind kind = Kind::CUT;
    // Sentences, or what of them lies there. Of a cut, the stretch goes and the others stay; of a clip, only
    // the stretch stays.
    std::vector<std::string> before;
    std::vector<std::string> stretch;
    std::vector<std::string> after;
    // Whether it begins and ends where a sentence does.
    bool begins_sentence = true;
    bool ends_sentence = true;
};

// Each clue comes with its question: its own kind, or EITHER_KIND.
inline constexpr char EITHER_KIND = 'e';
using TakeClue = std::function<void(char question, const learning::Clue&)>;
void for_each_clue(const Omission& omission, const TakeClue& take);

// The logarithm of the odds that it misleads.
double odds_of_misleading(const Omission& omission);

// As they stand in words/omissions.txt.
std::string_view learned_omissions();
// Takes others, to measure how talks are judged that weren't learned from.
void replace_omissions(std::string_view lines);

}
