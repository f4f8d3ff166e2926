#pragma once

#include "core/context.h"
#include "domain/records/decks.h"

namespace vellamor::slides
{

// Searches all that a stored deck shows, and keeps what it finds, so that it can be decided wherever it is
// reported. Says how much of it is critical and undecided; nothing where no detector is there. Has no place
// in a transaction.
std::optional<std::uint32_t> search_for_patients(AppContext& context, const Deck& deck);

}
