#pragma once

#include "core/context.h"
#include "core/records/arguments.h"
#include "domain/leaving/leaving.h"

namespace vellamor::slides
{

struct DeckSearch {
    // Nobody can search it.
    bool is_missing = false;
    // Of patients' data.
    std::uint32_t critical_pending = 0;
    std::uint32_t unread_pictures = 0;
};
RECORD(DeckSearch, is_missing, critical_pending, unread_pictures)

// Searches all that leaves with a stored deck, and keeps what it finds, so that it can be decided wherever it
// is reported. Has no place in a transaction.
DeckSearch search_for_patients(AppContext& context, const Deck& deck);

// Where each of them stands.
std::vector<FindingPlace> finding_places(AppContext& context, const IdArg& args);

}
