#include "core/bench.h"
#include "core/id.h"
#include "core/router.h"
#include "core/store/bare_database_fixture.h"
#include "domain/records/decks.h"
#include "slides/component.h"

#include <fmt/format.h>

namespace vellamor::slides
{

namespace
{

Deck large_deck(Deck deck)
{
    const TextStyle style = {.size = 36};
    for (int number = 0; number < 200; ++number) {
        Slide& slide = deck.slides.emplace_back(
            Slide{.id = new_id(), .name = fmt::format("Idea {}", number), .notes = "Sin prisa."});
        const std::string text =
            fmt::format("Quien come menos de {} gramos de sal al día suele tener la tensión más "
                        "baja, y eso se nota sobre todo en las personas mayores.",
                        number);
        for (const ElementContent& content :
             std::vector<ElementContent>{TitleElement{"Sal y tensión", style}, TextElement{text, style},
                                         BulletsElement{{text, text}, false, style}})
            slide.elements.push_back({.id = new_id(), .frame = {0.1, 0.1, 0.8, 0.3}, .content = content});
    }
    return deck;
}

// What a save does, without the store.
class BareDecks
{
public:
    explicit BareDecks(sqlite3* database)
        : begin(database, "BEGIN IMMEDIATE"), commit(database, "COMMIT"),
          write(database, "UPDATE decks SET title = ?, data = ? WHERE id = ?"),
          index(database, "INSERT OR REPLACE INTO search_index (rowid, entity_type, entity_id, title, body) "
                          "VALUES (1, 'deck', ?, ?, ?)")
    {
    }

    void save(const Deck& deck, const std::string& data, const std::string& text)
    {
        begin.run();
        write.run({deck.title, data, deck.id});
        index.run({deck.id, deck.title, text});
        commit.run();
    }

private:
    BareStatement begin;
    BareStatement commit;
    BareStatement write;
    BareStatement index;
};

Deck stored_deck(AppContext& context, Router& router)
{
    register_component(context, router);
    return large_deck(from_json<Deck>(
        router.dispatch(context, "slides.deck_create",
                        parse_json(R"({"title":"Sal y tensión","format_id":"CAROUSEL_4X5"})"))));
}

const Bench saving("slides: a deck of 200 slides, saved while somebody writes", [] {
    BenchData data;
    Router router;
    const Deck deck = stored_deck(data.context, router);
    BenchData yardstick;
    Router unused;
    const Deck same = stored_deck(yardstick.context, unused);
    std::string json = to_json(same);
    const std::size_t first_text = json.find("Sal y tensión", json.find("\"slides\""));
    const std::string text = plain_text(same);
    BareDecks bare(yardstick.bare.get());

    Json args = parse_json(fmt::format(R"({{"deck":{}}})", to_json(deck)));
    std::uint32_t revision = deck.revision;
    compare(
        "beside the same text and index entry through bare sqlite3",
        [&] {
            args.at("deck").at("revision") = revision++;
            args.at("deck").at("slides").at(0).at("elements").at(0).at("content").at("text") =
                std::string(revision, 'a');
            router.dispatch(data.context, "slides.deck_save", args);
        },
        [&] {
            json.insert(first_text, "a");
            bare.save(same, json, text);
        },
        3, 20);
});

}

}
