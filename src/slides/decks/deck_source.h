#pragma once

#include "core/context.h"

namespace vellamor::slides
{

// Lets others read the decks of a piece.
void provide_deck_source(AppContext& context);

}
