#include "slides/decks/templates.h"

#include "core/id.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/uploads.h"
#include "slides/decks/catalogue.h"

#include <fmt/format.h>

namespace vellamor::slides
{

namespace
{

constexpr std::string_view SUMMARY =
    "SELECT id, name, description, kind, format_id, slide_count, created_at FROM deck_templates";

}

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

SlidePresets slide_presets()
{
    return {formats(), themes(), MOST_SLIDES, MOST_ELEMENTS, MOST_CHUNK_BYTES};
}

std::vector<DeckTemplateSummary> list_templates(AppContext& context)
{
    return context.database.query<DeckTemplateSummary>(
        fmt::format("{} ORDER BY name COLLATE NOCASE, id", SUMMARY));
}

}
