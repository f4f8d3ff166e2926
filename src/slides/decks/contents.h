#pragma once

#include "domain/records/decks.h"
#include "domain/services/deck_source.h"

// What others need to know of a deck.
namespace vellamor::slides
{

// The logo and all pictures.
std::vector<std::string> picture_paths(const Deck& deck);
// What visible slides claim, and the notes to them.
std::vector<DeckTextElement> statements(const Deck& deck);
// Those that visible slides cite, in the order of the first time.
std::vector<std::string> cited_sources(const Deck& deck);
// All that may name a patient: the names of slides become names of files. The page puts it together in the
// same way (ui/src/features/slides/contents.ts); text_case.json holds both to it.
std::string text_to_scan(const Deck& deck);
// The text whose hash a signature covers. If a single byte of it changes, every signature over a deck falls.
std::string signed_content(const Deck& deck);

}
