#pragma once

#include "privacy/detector/marked_texts.h"

namespace vellamor::privacy
{

// Learns from texts how much each clue counts. The result has the form of words/clues.txt.
std::string learn_clues(const std::vector<MarkedText>& texts);

}
