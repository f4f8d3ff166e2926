/*
 * Reads back which decks a signature covered, matches them with the present decks of a piece, and
 * fills in known_as where it is null. SignedDeck::is compares with known_as once it is set, and
 * with the signed hash until then. recognise_signed_decks does this when it is called and then
 * registers a listener that does it again before places change in a library.
 */
#include "evidence/review/signed_decks.h"

#include "core/store/store.h"
#include "core/whereabouts.h"
#include "domain/leaving/signed_form.h"
#include "domain/services/restore_listener.h"

#include <boost/algorithm/string/replace.hpp>

namespace vellamor::evidence
{

std::vector<SignedDeck> signed_decks(Queries& database, const ReviewEvent& event)
{
    return database.query<SignedDeck>(
        "SELECT * FROM evidence_review_decks WHERE review_event_id = ? ORDER BY deck_id", event.id);
}

// The result follows decks in number and order, and a known deck without a match drops out. A
// match is returned as stored, so content_hash stays the one that was signed even where known_as
// differs.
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

// As it was before the library was moved.
Deck in_old_place(AppContext& context, const Deck& deck, const std::string& before)
{
    // Quotes the path as it stands in the JSON text and cuts off only the closing quote. The
    // opening quote and the final slash let /a/b match at the start of a string, but not /a/bc.
    const auto folder = [](const std::string& path) {
        const std::string quoted = to_json(path + "/");
        return quoted.substr(0, quoted.size() - 1);
    };
    std::string text = to_json(deck);
    boost::replace_all(text, folder(context.paths.root.string()), folder(before));
    return from_json<Deck>(text);
}

using IsSame = std::function<bool(const Deck& deck, const std::string& hash)>;

bool is_first_hash(const Deck& deck, const std::string& hash)
{
    return leaving::first_signed_hash(deck) == hash;
}

void recognise(Transaction& transaction, const IsSame& is_signed)
{
    for (const SignedDeck& known :
         transaction.query<SignedDeck>("SELECT * FROM evidence_review_decks WHERE known_as IS NULL")) {
        const auto deck = store::find<Deck>(transaction, known.deck_id);
        const bool is_same = deck && is_signed(*deck, known.content_hash);
        // A deck that is gone or has changed gets its own signed hash, so its row is no longer
        // null and isn't looked at again.
        transaction.execute(
            "UPDATE evidence_review_decks SET known_as = ? WHERE review_event_id = ? AND deck_id = ?",
            is_same ? leaving::signed_hash(transaction, *deck) : known.content_hash, known.review_event_id,
            known.deck_id);
    }
}

class ComingSignatures final : public RestoreListener
{
public:
    void before_places_change(Transaction& library) override { recognise(library, is_first_hash); }
};

}

void recognise_signed_decks(AppContext& context)
{
    context.with_stored_data([&context] {
        const auto before = whereabouts_before(context.database);
        context.database.write([&](Transaction& transaction) {
            recognise(transaction, [&](const Deck& deck, const std::string& hash) {
                return is_first_hash(deck, hash) ||
                       (before && is_first_hash(in_old_place(context, deck, *before), hash));
            });
        });
    });
    context.services.provide<RestoreListener>(std::make_shared<ComingSignatures>());
}

}
