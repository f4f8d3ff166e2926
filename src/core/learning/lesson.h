#pragma once

#include "core/learning/clues.h"

#include <unordered_map>

namespace vellamor::learning
{

struct Manner {
    // Clues that count less than that are left out: they tell nothing, and many make a large file.
    float least = 0.01f;
    // So are those that fewer examples have: what they told of these is chance.
    int fewest = 3;
    int rounds = 10;
    // What a weight loses after each round, so that clues that say little go.
    float shrink = 0.02f;
    // How many clues, of ten, an example hides in each round. So no clue comes to rely on others that new
    // texts rarely have as well.
    int hidden_of_ten = 4;
    // Where there are few examples, and each has many clues: how far one example may move what they count.
    // Then the best weights are found exactly. 0 if many steps are taken towards them instead.
    float trust = 0;
};

// Questions with their right answers, from which is learned how much each clue counts.
class Lesson
{
public:
    explicit Lesson(const Manner& manner = {}) : manner(manner) {}

    // The clues that are added after this call are those of the example. An example that `repeats` another
    // one in other words doesn't count among those that have a clue.
    void begin_example(char question, bool answer, bool repeats = false);

    // What follows is another part of the example, of whose parts one or more are so if its answer is true,
    // and none if it isn't. Not for a manner with `trust`.
    void begin_part();

    // Of the clues behind it is learned by another question, which examples of several kinds may have in
    // common.
    void ask_too(char question) { asked = question; }

    void add(const Clue& clue);
    // One that the example may have several times, of which each counts that much.
    void add(const Clue& clue, float share);

    // The lines of a file for Weights. Its first one names what it was learned from.
    std::string learn() const;
    // The same first line. One that differs from that of a file says that the texts, or what counts in them,
    // have changed since.
    std::string name() const;

private:
    struct KnownClue {
        std::uint32_t number = 0;
        float strength = 1;
    };

    struct Example {
        std::vector<KnownClue> clues;
        bool answer = false;
        // Of the example before it.
        bool is_part = false;
    };

    std::vector<float> weigh(std::uint32_t seed) const;
    std::vector<float> weigh_exactly(float for_rare) const;

    std::uint32_t number_of(const Clue& clue);

    Manner manner;
    std::vector<Example> examples;
    char asked = 0;
    bool repeats_others = false;
    // By their hashes, numbered in the order in which they came. Millions come, and most are known.
    std::unordered_map<std::uint64_t, std::uint32_t> numbers;
    std::vector<std::string> names;
    // How many examples have each.
    std::vector<int> seen;
    // Of each clue the last example that had it, from 1, and where it stands there.
    std::vector<std::pair<std::size_t, std::size_t>> latest;
    std::uint64_t sum = HASH_OF_NOTHING;
};

}
