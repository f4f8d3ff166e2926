#pragma once

#include "core/context.h"
#include "domain/records/reviews.h"
#include "domain/services/deck_source.h"

namespace vellamor::evidence
{

// A deck as a signature saw it.
struct SignedDeck {
    std::string review_event_id;
    std::string deck_id;
    std::string title;
    std::uint32_t revision = 0;
    // Part of what was signed.
    std::string content_hash;
    // The same content as decks are known today.
    std::optional<std::string> known_as;

    bool is(const DeckText& deck) const
    {
        return deck_id == deck.deck_id && known_as.value_or(content_hash) == deck.content_hash;
    }
};
RECORD(SignedDeck, review_event_id, deck_id, title, revision, content_hash, known_as)

std::vector<SignedDeck> signed_decks(Queries& database, const ReviewEvent& event);

// The decks as the signature would name them: as it did, as long as they are the same.
std::vector<SignedDeck> as_signed(const std::vector<SignedDeck>& known, const std::vector<DeckText>& decks);

// For the start: the first signatures named the places of pictures. Before those move, it is noted as what
// their decks are known now.
// The same for a copy that is restored in another folder.
void recognise_signed_decks(AppContext& context);

}
