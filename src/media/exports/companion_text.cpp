#include "media/exports/companion_text.h"

#include "core/store/store.h"
#include "core/text.h"
#include "domain/timeline/reading.h"
#include "media/edls/side_texts.h"
#include "media/edls/storage.h"
#include "media/exports/clearance.h"
#include "media/formats.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

std::string heading(std::string_view title, char line = '-', std::size_t shortest = 0)
{
    return fmt::format("{}\n{}\n", title, std::string(std::max(text::length(title), shortest), line));
}

std::string list_of(const std::vector<std::string>& entries)
{
    std::string list;
    for (const std::string& entry : entries)
        list += fmt::format("- {}\n", entry);
    return list;
}

std::string status_name(ReviewStatus status)
{
    std::string name(to_text(status));
    std::ranges::replace(name, '_', ' ');
    return name;
}

std::string chapter_list(const EditDecisionList& edl)
{
    std::string list;
    for (const Chapter& chapter : chapters(edl)) {
        const std::int64_t seconds = std::max<std::int64_t>(chapter.start_ns, 0) / 1'000'000'000;
        list += fmt::format("{:02}:{:02} {}\n", seconds / 60, seconds % 60, chapter.title);
    }
    return list;
}

std::string reference_list(const std::optional<CompanionReferences>& references)
{
    if (!references)
        return "No se han podido preparar.\n";
    if (references->references.empty())
        return "Esta pieza no tiene referencias vinculadas.\n";
    std::string list;
    for (std::size_t index = 0; index < references->references.size(); ++index)
        list += fmt::format("{}. {}\n", index + 1, references->references[index]);
    return list;
}

std::string conflicts(const std::optional<CompanionReferences>& references)
{
    if (!references)
        return "No se han podido preparar.\n";
    if (references->coi_statements.empty())
        return "Sin declaraciones aplicables registradas para esta pieza.\n";
    return list_of(references->coi_statements);
}

}

std::string companion_text(const EditDecisionList& edl, const ExportSettings& settings,
                           const ExportClearance& clearance,
                           const std::optional<CompanionReferences>& references, bool is_draft)
{
    std::string text;
    if (is_draft)
        text += "BORRADOR DE TRABAJO — sin aprobación humana. No apto para publicar.\n\n";
    text += heading(edl.title, '=', 3);
    text += fmt::format("\nFormato: {}×{} ({}), {:.0f} s.\n", settings.width, settings.height,
                        format_of(settings.aspect).ratio(), static_cast<double>(edl.duration_ns) / 1e9);
    text += fmt::format("Estado de revisión al exportar: {} · aprobación humana: {}.\n\n",
                        status_name(clearance.review_status), clearance.human_approved ? "sí" : "no");
    const std::string spoken = spoken_text(edl);
    text += heading("Texto de la pieza (para adaptar como descripción)");
    text += (spoken.empty() ? "(La pieza no tiene subtítulos ni transcripción asociada.)" : spoken) + "\n\n";
    if (const std::string list = chapter_list(edl); !list.empty())
        text += heading("Capítulos") + list + "\n";
    text += heading("Referencias") + reference_list(references);
    std::vector<std::string> labels;
    for (const auto& citation : timeline::items<CitationItem>(edl, timeline::Hidden::INCLUDED))
        labels.push_back(citation.content.label);
    if (!labels.empty())
        text += "\n" + heading("Rótulos bibliográficos en pantalla") + list_of(labels);
    text += "\n" + heading("Conflictos de intereses") + conflicts(references);
    if (references && !references->limitations.empty())
        text += "\n" + heading("Limitaciones de la comprobación") + list_of(references->limitations);
    return text + "\nGenerado por Vellamor. Este texto no se publica automáticamente.\n";
}

std::optional<std::string> companion_text(AppContext& context, const std::string& piece_id)
{
    const auto piece = store::get<ContentPiece>(context, piece_id);
    const auto edl = list_of_piece(context, piece_id);
    if (!edl)
        return std::nullopt;
    std::optional<CompanionReferences> references;
    if (const auto hooks = context.services.find<EvidenceExportHooks>())
        references = hooks->companion_references(piece.id).references;
    return companion_text(*edl, {.aspect = edl->aspect, .width = edl->width, .height = edl->height},
                          export_clearance(context, piece, *edl), references, false);
}

}
