#include "slides/decks/methods.h"

#include "slides/decks/decks.h"
#include "slides/decks/patient_data.h"
#include "slides/decks/templates.h"

namespace vellamor::slides
{

void register_decks(Router& router)
{
    router.add("slides.deck_create", create_deck);
    router.add("slides.decks", list_decks);
    router.add("slides.deck_get",
               [](AppContext& context, const IdArg& args) { return store::get<Deck>(context, args.id); });
    router.add("slides.deck_save", save_edited_deck);
    router.add("slides.deck_archive", archive_deck);
    router.add("slides.deck_delete", delete_deck);
    router.add("slides.deck_duplicate", duplicate_deck);
    router.add("slides.deck_history", deck_history);
    router.add("slides.deck_restore", restore_deck);
    router.add("slides.deck_link_piece", link_deck);
    router.add("slides.deck_search", [](AppContext& context, const IdArg& args) {
        return search_for_patients(context, store::get<Deck>(context, args.id));
    });
    router.add("slides.finding_places", finding_places);

    router.add("slides.presets", [](AppContext&) { return slide_presets(); });
    router.add("slides.templates", list_templates);
    router.add("slides.template_save", save_template);
    router.add("slides.template_delete", [](AppContext& context, const IdArg& args) {
        return store::remove<DeckTemplate>(context, args.id);
    });
}

}
