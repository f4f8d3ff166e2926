#pragma once

#include "core/store/store.h"
#include "domain/records/decks.h"

namespace vellamor
{

class Router;

}

namespace vellamor::slides
{

// Writes the deck as it is given.
void store_deck(AppContext& context, Transaction& transaction, const Deck& deck);

// What somebody has made of the deck that he loaded: refused when another one saved in between. Returns what
// is stored.
Deck save_deck(AppContext& context, Transaction& transaction, Deck deck);

// Nothing for a deck that belongs to none, or isn't there.
std::optional<std::string> piece_of_deck(Queries& database, const std::string& id);

void register_decks(Router& router);

}
