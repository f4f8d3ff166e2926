#pragma once

#include "domain/records/decks.h"

namespace vellamor::slides
{

// What every stored deck can be relied on for: it can be drawn and exported. Throws for the first rule that
// it breaks.
void check_deck(const Deck& deck);

}
