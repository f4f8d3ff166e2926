#pragma once

#include <algorithm>
#include <span>
#include <string_view>

namespace vellamor
{

// A text file that is part of the program. Whoever has some declares word_list_files() in its own namespace.
struct WordListFile {
    std::string_view name;
    std::string_view words;
};

inline std::string_view find_word_list(std::span<const WordListFile> files, std::string_view name)
{
    return std::ranges::find(files, name, &WordListFile::name)->words;
}

}
