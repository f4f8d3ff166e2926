#pragma once

#include "domain/records/sources.h"

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// How texts and works of the library are found to tell of the same.
namespace vellamor::library
{

// A text in which phrases are looked up, as matching.h compares them. Whole words only.
class MatchedText
{
public:
    explicit MatchedText(std::string_view text);

    bool has(std::string_view phrase) const;
    // Of a phrase that is in the form of lower_words already.
    bool has_words(std::string_view phrase) const;

private:
    std::string words;
};

// How many of their words two texts share, from 0 to 1. Small words don't count.
float similarity(std::string_view a, std::string_view b);

// The hashes of some words, sorted and each once: thousands of titles are compared with each other.
using WordSet = std::vector<std::size_t>;

// A title, ready to be compared.
class Title
{
public:
    explicit Title(std::string_view title);

    // "Diabetes tipo 1" is never "diabetes tipo 2".
    bool is_like(const Title& other) const;

    const WordSet& telling_words() const { return words; }

    // So many of them may be missing in a title that is like this one.
    std::size_t most_missing() const;

private:
    WordSet words;
    // Numbers and single letters: they tell apart what else sounds the same.
    WordSet marks;
};

// What a work is recognised by.
struct WorkIdentity {
    explicit WorkIdentity(const SourceRecord& source);
    WorkIdentity(std::string id, std::string_view title, const std::optional<std::string>& doi,
                 const std::optional<std::string>& pmid, const std::vector<SourceNotice>& notices);
    // Of one of which only the title is known.
    explicit WorkIdentity(std::string_view title);

    // Whether both are one work. Those that are registered under different numbers are one only as a preprint
    // and what was published of it.
    bool is_same(const WorkIdentity& other) const;

    std::string id;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    Title title;
    bool is_preprint = false;
};

// Finds a work among thousands without comparing it with each.
class WorkIndex
{
public:
    // The owner is whatever the work belongs to.
    void add(WorkIdentity work, std::size_t owner);
    // The lowest owner of the same work.
    std::optional<std::size_t> find(const WorkIdentity& work) const;

private:
    using Places = std::vector<std::uint32_t>;

    std::vector<std::pair<WorkIdentity, std::size_t>> works;
    // Where those are that have the number or the word.
    std::unordered_map<std::size_t, Places> by_number;
    std::unordered_map<std::size_t, Places> by_word;
};

}
