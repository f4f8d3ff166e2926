#pragma once

#include "core/learning/clues.h"

#include <map>

namespace vellamor::learning
{

// Questions with their right answers, from which is learned how much each clue counts.
class Lesson
{
public:
    // Clues that count less than that are left out: they tell nothing, and many make a large file.
    explicit Lesson(float least = 0.01f, int rounds = 10) : least(least), rounds(rounds) {}

    // Behind it come the clues of the example.
    void begin_example(char question, bool answer);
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
    };

    std::vector<float> weigh(std::uint32_t seed) const;

    std::uint32_t number_of(const Clue& clue);

    float least;
    int rounds;
    std::vector<Example> examples;
    char asked = 0;
    // By what they are called, in the order in which they came, and how many examples have each.
    std::map<std::string, std::uint32_t, std::less<>> numbers;
    std::vector<std::string_view> names;
    std::vector<int> seen;
    // Of each clue the last example that had it, from 1, and where it stands there.
    std::vector<std::pair<std::size_t, std::size_t>> latest;
    std::uint64_t sum = hash_of("");
};

}
