#pragma once

#include "domain/leaving/leaving.h"

namespace vellamor
{

// What a review has to know of a deck.
struct DeckText {
    std::string deck_id;
    std::string title;
    std::uint32_t revision = 0;
    // Changes with whatever the deck shows or says.
    std::string content_hash;
    Leaving leaving;
    // All sources that visible slides cite.
    std::vector<std::string> source_ids;
    // Of patient data. Nothing where no detector is there.
    std::optional<std::uint32_t> critical_pending;
    // Pictures that nobody has searched.
    std::uint32_t unread_pictures = 0;
};

// The slides component offers it.
class DeckSource
{
public:
    virtual ~DeckSource() = default;

    // The oldest first, without those in the archive. Has no place in a transaction: their texts are searched
    // for patient data.
    virtual std::vector<DeckText> decks_of_piece(const std::string& piece_id) = 0;
    // Nothing for a deck that belongs to no piece, or isn't there.
    virtual std::optional<std::string> piece_of_deck(const std::string& deck_id) = 0;
};

}
