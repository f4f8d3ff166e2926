#pragma once

#include <string>
#include <string_view>
#include <unordered_set>

namespace vellamor::privacy
{

// Case and accents of Latin letters set aside. Stored fingerprints depend on it letter by letter, so it must
// never change.
std::string plain_latin(std::string_view text);

// A list of words as plain_latin gives them, written with blanks between them.
class WordList
{
public:
    explicit WordList(std::string_view words);

    // Whatever its case and accents.
    bool contains(std::string_view word) const { return words.contains(plain_latin(word)); }

private:
    std::unordered_set<std::string> words;
};

}
