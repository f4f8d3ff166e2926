#include "evidence/review/signed_decks.h"

#include "core/store/store.h"
#include "domain/leaving/signed_form.h"
#include "domain/services/restore_listener.h"

namespace vellamor::evidence
{

std::vector<SignedDeck> signed_decks(Queries& database, const ReviewEvent& event)
{
    return database.query<SignedDeck>(
        "SELECT * FROM evidence_review_decks WHERE review_event_id = ? ORDER BY deck_id", event.id);
}

std::vector<SignedDeck> as_signed(const std::vector<SignedDeck>& known, const std::vector<DeckText>& decks)
{
    std::vector<SignedDeck> named;
    for (const DeckText& deck : decks) {
        const auto same = std::ranges::find_if(known, [&](const SignedDeck& one) { return one.is(deck); });
        named.push_back(same == known.end()
                            ? SignedDeck{.deck_id = deck.deck_id, .content_hash = deck.content_hash}
                            : *same);
    }
    return named;
}

namespace
{

void recognise(Transaction& transaction)
{
    for (const SignedDeck& known :
         transaction.query<SignedDeck>("SELECT * FROM evidence_review_decks WHERE known_as IS NULL")) {
        const auto deck = store::find<Deck>(transaction, known.deck_id);
        const bool is_same = deck && leaving::first_signed_hash(*deck) == known.content_hash;
        transaction.execute(
            "UPDATE evidence_review_decks SET known_as = ? WHERE review_event_id = ? AND deck_id = ?",
            is_same ? leaving::signed_hash(transaction, *deck) : known.content_hash, known.review_event_id,
            known.deck_id);
    }
}

class ComingSignatures final : public RestoreListener
{
public:
    void before_places_change(Transaction& library) override { recognise(library); }
};

}

void recognise_signed_decks(AppContext& context)
{
    context.with_stored_data([&context] { context.database.write(recognise); });
    context.services.provide<RestoreListener>(std::make_shared<ComingSignatures>());
}

}
