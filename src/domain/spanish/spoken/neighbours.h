#pragma once

#include "core/learning/lesson.h"

#include <filesystem>
#include <functional>
#include <string_view>
#include <vector>

// Whether a sentence still says what the speaker said when the one beside it is gone: "La miel cura la tos."
// without "Eso dice mi abuela." How much each clue counts was learned from neighbours.txt and stands in
// words/clues.txt.
namespace vellamor::spoken
{

// Which one is gone. WITHIN: an aside, and what stays is the sentence up to there.
enum class Neighbour : char { NEXT = 'n', PREVIOUS = 'p', WITHIN = 'w' };

struct Parting {
    Neighbour gone = Neighbour::NEXT;
    std::string_view kept;
    std::string_view lost;
    // What follows the lost one, if that goes too: "Lo creen todos. Es falso."
    std::string_view lost_too = {};
};

void for_each_clue(const Parting& parting, const std::function<void(const learning::Clue&)>& take);

// A myth that passes for true harms more than a warning for nothing.
inline constexpr double DOUBT = -1.2;

// The logarithm of the odds that it misleads.
double odds_of_misleading(const Parting& parting);
bool misleads(const Parting& parting);

// ">" begins a sentence that stays, and the lines below tell what may have stood behind it; below "<", what
// may have stood before it; below "[", what may be cut out behind these words of a sentence. "!" marks what
// it can't do without, "=" what it can. "|" ends a sentence.
learning::Lesson
lesson_of_neighbours(const std::filesystem::path& texts = "src/domain/spanish/spoken/neighbours.txt");
// As they stand in words/clues.txt.
std::string_view learned_clues();
// Takes others, while all is learned anew.
void replace_clues(std::string_view lines);

}
