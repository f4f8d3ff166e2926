#pragma once

#include "core/context.h"
#include "domain/records/decks.h"

// What decks begin with: formats, themes, and decks that were kept for it.
namespace vellamor::slides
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

DeckTemplateSummary save_template(AppContext& context, const TemplateSaveArgs& args);
SlidePresets slide_presets();
std::vector<DeckTemplateSummary> list_templates(AppContext& context);

}
