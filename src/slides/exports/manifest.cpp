#include "slides/exports/manifest.h"

#include "core/store/store.h"
#include "core/time.h"
#include "core/version.h"
#include "slides/decks/contents.h"

#include <fmt/format.h>

namespace vellamor::slides
{

namespace
{

std::string review_note(const ExportDecision& decision)
{
    if (!decision.review)
        return "Mazo sin pieza vinculada: se exporta sin firma de revisión. La revisión clínica y editorial "
               "del contenido corresponde a su autor.";
    const std::string& title = decision.review->piece_title;
    if (decision.draft)
        return fmt::format("BORRADOR DE TRABAJO — sin aprobación humana vigente de la pieza «{}». No apto "
                           "para publicar.",
                           title);
    return fmt::format("Versión final: la revisión de la pieza «{}» está firmada y cubre el contenido de "
                       "este mazo.",
                       title);
}

void add_sources(AppContext& context, ExportManifest& manifest, const Deck& deck)
{
    for (std::string& id : cited_sources(deck)) {
        auto source = store::find<SourceRecord>(context, id);
        if (source)
            manifest.sources.push_back({.id = std::move(source->id),
                                        .title = std::move(source->title),
                                        .doi = std::move(source->doi),
                                        .pmid = std::move(source->pmid),
                                        .validation_status = source->validation_status,
                                        .notices = std::move(source->notices),
                                        .last_checked_at = std::move(source->last_checked_at)});
        else
            manifest.missing_source_ids.push_back(std::move(id));
    }
}

}

std::uint32_t count_visible(const Deck& deck)
{
    return static_cast<std::uint32_t>(std::ranges::count(deck.slides, false, &Slide::hidden));
}

ExportManifest manifest_of(AppContext& context, const DeckExport& batch, std::vector<DeckExportFile> files,
                           const PreflightSummary& preflight)
{
    const Deck& deck = batch.deck;
    ExportManifest manifest = {.app_version = std::string(APP_VERSION),
                               .deck_id = deck.id,
                               .deck_title = deck.title,
                               .deck_revision = deck.revision,
                               .project_id = deck.project_id,
                               .batch_id = batch.folder.id,
                               .format = deck.format,
                               .slide_count = count_visible(deck),
                               .files = std::move(files),
                               .preflight = preflight,
                               .privacy_checked = batch.privacy.is_done,
                               .privacy_note = batch.privacy.note,
                               .review_note = review_note(batch.decision),
                               .draft = batch.decision.draft,
                               .review = batch.decision.review,
                               .generated_at = now_rfc3339()};
    add_sources(context, manifest, deck);
    return manifest;
}

}
