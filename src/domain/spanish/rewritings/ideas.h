#pragma once

#include "domain/spanish/rewritings/compared_text.h"

#include <span>

// What a text speaks of, however it says it: "a urgencias", "al hospital" and "llama al 112" are one idea.
// words/ideas.txt has a line for each, with the words that name it, below the kind of things to which it
// belongs. A star stands for any ending.
namespace vellamor::compared
{

struct Idea {
    // Without blanks, as clues need it.
    std::string name;
    std::string kind;
};

struct NamedIdea {
    const Idea* idea = nullptr;
    // The words before it.
    std::size_t place = 0;
    bool is_denied = false;
};

// In the order of the text.
std::vector<NamedIdea> ideas_in(std::span<const Sentence> text);

}
