#pragma once

#include "core/store/database.h"

namespace vellamor
{

// The slides component offers it.
class DeckMoves
{
public:
    virtual ~DeckMoves() = default;

    // To be called in the transaction in which the decks belong to the other project. Whoever never calls it
    // leaves everything as it was.
    using Finish = std::function<void(Transaction&)>;

    // Copies into another project what the decks show, in all their versions, and what was exported of them.
    // That takes its time and has no place in a transaction.
    virtual Finish move(const std::vector<std::string>& deck_ids, const std::string& project_id) = 0;
};

}
