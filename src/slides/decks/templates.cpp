#include "slides/decks/templates.h"

#include "core/context.h"
#include "core/id.h"
#include "core/records/arguments.h"
#include "core/router.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "core/uploads.h"
#include "domain/records/decks.h"
#include "slides/decks/catalogue.h"

namespace vellamor::slides
{

namespace
{

struct SlidePresets {
    std::vector<SlideFormat> formats;
    std::vector<DeckTheme> themes;
    std::uint32_t max_slides = 0;
    std::uint32_t max_elements_per_slide = 0;
    std::uint32_t max_chunk_bytes = 0;
};
RECORD(SlidePresets, formats, themes, max_slides, max_elements_per_slide, max_chunk_bytes)

struct DeckTemplateSummary {
    std::string id;
    std::string name;
    std::string description;
    DeckKind kind{};
    std::string format_id;
    std::uint32_t slide_count = 0;
    std::string created_at;
};
RECORD(DeckTemplateSummary, id, name, description, kind, format_id, slide_count, created_at)

struct TemplateSaveArgs {
    std::string deck_id;
    std::string name;
    std::string description;
};
RECORD(TemplateSaveArgs, deck_id, name, DEFAULTED(description))

DeckTemplateSummary save_template(AppContext& context, const TemplateSaveArgs& args)
{
    const std::string_view name = text::trim(args.name);
    if (name.empty())
        throw AppError::invalid_input("La plantilla necesita un nombre.");
    return context.database.write([&](Transaction& transaction) {
        const Deck deck = store::get<Deck>(transaction, args.deck_id);
        const DeckTemplateSummary saved = {.id = new_id(),
                                           .name = std::string(name),
                                           .description = std::string(text::trim(args.description)),
                                           .kind = deck.kind,
                                           .format_id = deck.format.id,
                                           .slide_count = static_cast<std::uint32_t>(deck.slides.size()),
                                           .created_at = now_rfc3339()};
        transaction.execute(
            "INSERT INTO deck_templates (id, name, description, kind, format_id, slide_count, "
            "data, created_at, updated_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?8)",
            saved.id, saved.name, saved.description, saved.kind, saved.format_id, saved.slide_count, deck,
            saved.created_at);
        transaction.after_commit(
            [&context, id = saved.id] { entity_changed(context.events, EntityKind::DECK_TEMPLATE, id); });
        return saved;
    });
}

}

void register_templates(Router& router)
{
    router.add("slides.presets", [](AppContext&) {
        return SlidePresets{formats(), themes(), MOST_SLIDES, MOST_ELEMENTS, MOST_CHUNK_BYTES};
    });
    router.add("slides.templates", [](AppContext& context) {
        return context.database.query<DeckTemplateSummary>(
            "SELECT id, name, description, kind, format_id, slide_count, created_at FROM deck_templates "
            "ORDER BY name COLLATE NOCASE, id");
    });
    router.add("slides.template_save", save_template);
    router.add("slides.template_delete", [](AppContext& context, const IdArg& args) {
        return store::remove<DeckTemplate>(context, args.id);
    });
}

}
