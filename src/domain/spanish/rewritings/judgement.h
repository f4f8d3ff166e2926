#pragma once

#include "core/learning/lesson.h"
#include "domain/spanish/rewritings/comparison.h"

#include <filesystem>
#include <functional>
#include <limits>
#include <string>
#include <string_view>

// Whether a rewritten passage says something else than the original, by all that became of its words: which
// are new, lost, denied or beside others. How much each of these clues counts was learned from passages.txt
// and stands in words/clues.txt.
namespace vellamor::compared
{

// Of a clue that measures something, the share tells how much there is of it.
using TakeShare = std::function<void(const learning::Clue&, float share)>;
void for_each_clue(std::string_view original, std::string_view variant, const TakeShare& take);

// The logarithm of the odds that it does.
double odds_of_change(std::string_view original, std::string_view variant);

// The doubt from which on the user is asked. Marked passages tell, each writer's judged by what the others
// teach.
inline constexpr double DOUBTFUL = -0.4;
// The odds of a stretch that stands in both texts as it is.
inline constexpr double UNCHANGED = std::numeric_limits<double>::lowest();

// What of a stretch of both texts differs most likely: a sentence of the original, and what stands for it in
// the variant.
struct LikelyChange {
    double odds = 0;
    // The same, judged sentence by sentence too: nothing to block by, but to ask.
    double doubt = 0;
    const Stretch* stretch = nullptr;
    std::string original;
    std::string variant;
    // The odds of that sentence alone.
    double sentence = 0;
};

// The likeliest first. None for a single sentence, from which nothing can be told in this way. Sentences of
// the original that the user is told of anyway aren't shown again.
std::vector<LikelyChange> likely_changes(const Comparison& comparison, const std::vector<std::string>& told);

// An original, and below it what was made of it: "=" if that is faithful, "!" if not. An empty line stands
// between those of different writers.
struct MarkedRewriting {
    std::string original;
    std::string variant;
    bool is_changed = false;
    // The same number for all that the same people wrote.
    std::size_t writers = 0;
};

std::vector<MarkedRewriting>
read_marked_rewritings(const std::filesystem::path& file = "src/domain/spanish/rewritings/passages.txt");
learning::Lesson lesson_of(const std::vector<MarkedRewriting>& rewritings);

// As they stand in words/clues.txt.
std::string_view learned_clues();
// Takes others, to measure how passages are judged that weren't learned from.
void replace_clues(std::string_view lines);

}
