#pragma once

#include "core/context.h"

namespace vellamor::slides
{

// With which a piece takes its decks along to another project.
void provide_deck_moves(AppContext& context);

}
