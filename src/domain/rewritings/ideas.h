#pragma once

#include <string>
#include <string_view>
#include <vector>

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
    // The words and marks before it.
    std::size_t place = 0;
    // Behind a "no", a "sin" or an "evita" in its clause.
    bool is_denied = false;
};

// In the order of the text.
std::vector<NamedIdea> ideas_in(std::string_view text);

}
