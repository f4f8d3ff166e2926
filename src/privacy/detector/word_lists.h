#pragma once

#include "core/word_lists.h"

namespace vellamor::privacy
{

// The files of words/, whose words are folded and sorted.
std::span<const WordListFile> word_list_files();

}
