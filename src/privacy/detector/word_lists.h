#pragma once

#include <span>
#include <string_view>

namespace vellamor::privacy
{

// A file of words/, whose words are folded and sorted.
struct WordListFile {
    std::string_view name;
    std::string_view words;
};

std::span<const WordListFile> word_list_files();

}
