#pragma once

#include "domain/records/sources.h"

#include <string>
#include <string_view>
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
    // Of a phrase that is normalized already.
    bool has_normalized(std::string_view phrase) const;

private:
    std::string padded;
};

// How many of their words two texts share, from 0 to 1. Small words don't count.
float similarity(std::string_view a, std::string_view b);

// A title that is compared with many others.
class Title
{
public:
    explicit Title(std::string_view title);

    // "Diabetes tipo 1" is never "diabetes tipo 2".
    bool is_like(const Title& other) const;

private:
    std::vector<std::string> words;
    // Numbers and single letters: they tell apart what else sounds the same.
    std::vector<std::string> marks;
};

// What a work is recognised by.
struct WorkIdentity {
    explicit WorkIdentity(const SourceRecord& source);

    // Whether both are one work. Those that are registered under different numbers are one only as a preprint
    // and what was published of it.
    bool is_same(const WorkIdentity& other) const;

    std::string id;
    std::optional<std::string> doi;
    std::optional<std::string> pmid;
    Title title;
    bool is_preprint = false;
};

}
