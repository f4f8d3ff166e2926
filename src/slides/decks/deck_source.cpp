#include "slides/decks/deck_source.h"

#include "core/store/store.h"
#include "domain/leaving/signed_form.h"
#include "domain/services/deck_source.h"
#include "slides/decks/contents.h"
#include "slides/decks/decks.h"
#include "slides/decks/patient_data.h"

namespace vellamor::slides
{

namespace
{

class StoredDecks final : public DeckSource
{
public:
    explicit StoredDecks(AppContext& context) : context(context) {}

    std::vector<DeckText> decks_of_piece(const std::string& piece_id) override
    {
        std::vector<DeckText> texts;
        for (const Deck& deck : store::decode<Deck>(
                 store::kind_of<Deck>(),
                 context.database.query<std::string>("SELECT data FROM decks WHERE piece_id = ? AND "
                                                     "archived = 0 ORDER BY created_at, id",
                                                     piece_id))) {
            const DeckSearch search = search_for_patients(context, deck);
            texts.push_back({
                .deck_id = deck.id,
                .title = deck.title,
                .revision = deck.revision,
                .content_hash = leaving::signed_hash(context, deck),
                .leaving = leaving::of_deck(context, deck),
                .source_ids = cited_sources(deck),
                .critical_pending = search.is_missing ? std::nullopt : std::optional(search.critical_pending),
                .unread_pictures = static_cast<std::uint32_t>(search.unsearched.size()),
            });
        }
        return texts;
    }

    std::optional<std::string> piece_of_deck(const std::string& deck_id) override
    {
        return slides::piece_of_deck(context, deck_id);
    }

private:
    AppContext& context;
};

}

void provide_deck_source(AppContext& context)
{
    context.services.provide<DeckSource>(std::make_shared<StoredDecks>(context));
}

}
