#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// What no single rule can tell is judged by all that speaks for it and against it together: the words
// themselves, their neighbours, how they end. How much each of these clues counts was learned from marked
// texts (lesson.h) and stands in a text file, a clue a line.
namespace vellamor::learning
{

// FNV-1a
inline constexpr std::uint64_t HASH_OF_NOTHING = 0xcbf29ce484222325;

constexpr std::uint64_t hash_with(std::uint64_t hash, std::uint64_t next)
{
    return (hash ^ next) * 0x100000001b3;
}

// Calls take(hash, is_whole) for the hash of each beginning of a text.
template <class Take>
constexpr void for_each_beginning(std::string_view text, const Take& take)
{
    std::uint64_t hash = HASH_OF_NOTHING;
    for (std::size_t at = 0; at < text.size(); ++at) {
        hash = hash_with(hash, static_cast<unsigned char>(text[at]));
        take(hash, at + 1 == text.size());
    }
}

constexpr std::uint64_t hash_of(std::string_view text)
{
    std::uint64_t hash = HASH_OF_NOTHING;
    for_each_beginning(text, [&](std::uint64_t beginning, bool) { hash = beginning; });
    return hash;
}

// A word that a clue is made of, folded and without blanks.
struct ClueWord {
    ClueWord(std::string word = "") : text(std::move(word)), hash(hash_of(text)) {}

    std::string text;
    std::uint64_t hash = 0;
};

// Hashed by the compiler: a long text has millions of clues. Where one thing gives many clues of a kind, each
// is weaker, or together they would outvote all others.
struct ClueKind {
    consteval ClueKind(const char* name, float strength = 1)
        : name(name), hash(hash_of(name)), strength(strength)
    {
    }

    std::string_view name;
    std::uint64_t hash;
    float strength;
};

struct Clue {
    ClueKind kind;
    const ClueWord& first;
    const ClueWord& second;
};

// For clues that count something: from there on, more says no more.
std::string at_most(std::ptrdiff_t count, std::ptrdiff_t most);

constexpr std::uint64_t hash_of(char question, std::uint64_t kind, std::uint64_t first, std::uint64_t second)
{
    std::uint64_t hash = kind + static_cast<std::uint64_t>(question);
    for (const std::uint64_t part : {first, second})
        hash = (hash ^ part) * 0x9e3779b97f4a7c15 + (hash >> 29);
    return hash;
}

// Of what is asked, which is a letter, and a clue for it.
inline std::uint64_t hash_of(char question, const Clue& clue)
{
    return hash_of(question, clue.kind.hash, clue.first.hash, clue.second.hash);
}

// How much each clue counts for each question.
class Weights
{
public:
    // Lines of "question kind first second weight"; others say nothing. One that begins as the line before
    // says instead how many of these parts it shares: "3 second weight".
    explicit Weights(std::string_view lines);

    float operator()(char question, const Clue& clue) const
    {
        return clue.kind.strength * table[place_of(hash_of(question, clue))].weight;
    }

private:
    // Small ones stay near the processor: half of the hash tells the place, half whose it is.
    struct Entry {
        std::uint32_t hash = 0;
        float weight = 0;
    };

    static std::uint32_t hash_of_entry(std::uint64_t hash)
    {
        return static_cast<std::uint32_t>(hash >> 32) | 1;
    }

    // Where it is, or would be.
    std::size_t place_of(std::uint64_t hash) const
    {
        const std::uint32_t own = hash_of_entry(hash);
        std::size_t place = hash & (table.size() - 1);
        while (table[place].hash != 0 && table[place].hash != own)
            place = (place + 1) & (table.size() - 1);
        return place;
    }

    // A plain table with free places, since a long text asks it millions of times.
    std::vector<Entry> table;
};

}
