#include "slides/decks/templates.h"

#include "core/context.h"
#include "core/id.h"
#include "core/records/arguments.h"
#include "core/router.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/uploads.h"
#include "domain/records/decks.h"
#include "slides/decks/catalogue.h"

#include <fmt/format.h>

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

constexpr std::string_view SUMMARY =
    "SELECT id, name, description, kind, format_id, slide_count, created_at FROM deck_templates";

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
        DeckTemplate kept = {.id = new_id(),
                             .name = std::string(name),
                             .description = std::string(text::trim(args.description)),
                             .data = store::get<Deck>(transaction, args.deck_id)};
        kept.kind = kept.data.kind;
        kept.format_id = kept.data.format.id;
        kept.slide_count = static_cast<std::uint32_t>(kept.data.slides.size());
        store::save(context, transaction, kept);
        return *transaction.query_first<DeckTemplateSummary>(fmt::format("{} WHERE id = ?", SUMMARY),
                                                             kept.id);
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
            fmt::format("{} ORDER BY name COLLATE NOCASE, id", SUMMARY));
    });
    router.add("slides.template_save", save_template);
    router.add("slides.template_delete", [](AppContext& context, const IdArg& args) {
        return store::remove<DeckTemplate>(context, args.id);
    });
}

}
