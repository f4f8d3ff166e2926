#pragma once

#include "core/context.h"
#include "core/records/arguments.h"
#include "domain/leaving/leaving.h"
#include "domain/services/picture_search.h"

namespace vellamor::slides
{

struct DeckSearch {
    // Nobody can search it.
    bool is_missing = false;
    // Of patients' data.
    std::uint32_t critical_pending = 0;
    std::vector<UnsearchedPicture> unsearched = {};
};
RECORD(DeckSearch, is_missing, critical_pending, unsearched)

// Searches all that leaves with a stored deck, and keeps what it finds, so that it can be decided wherever it
// is reported. Has no place in a transaction.
DeckSearch search_for_patients(AppContext& context, const Deck& deck);

// Where each of them stands.
std::vector<FindingPlace> finding_places(AppContext& context, const IdArg& args);

}
