#pragma once

#include "domain/records/decks.h"

// What others need to know of a deck.
namespace vellamor::slides
{

// The logo and all pictures.
std::vector<std::string> picture_paths(const Deck& deck);
// Those that visible slides cite, in the order of the first time.
std::vector<std::string> cited_sources(const Deck& deck);

}
