#include "media/exports/manifest.h"

#include "core/json.h"
#include "core/process/ffmpeg.h"
#include "core/time.h"
#include "core/version.h"
#include "domain/timeline/reading.h"
#include "media/edls/side_texts.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::media
{

namespace
{

using boost::json::array;
using boost::json::object;

template <class T>
Json value_of(const T& record)
{
    return parse_json(to_json(record));
}

template <class Content>
std::size_t count(const EditDecisionList& edl, const std::function<bool(const Content&)>& counts = {})
{
    const auto items = timeline::items<Content>(edl, timeline::Hidden::INCLUDED);
    return std::ranges::count_if(items, [&](const auto& item) { return !counts || counts(item.content); });
}

template <class Content>
std::size_t count_unchecked(const EditDecisionList& edl)
{
    return count<Content>(edl, [](const Content& content) { return content.needs_manual_review; });
}

std::size_t count_stretches(const EditDecisionList& edl)
{
    const auto track = std::ranges::find_if(edl.tracks, [](const EdlTrack& track) {
        return std::ranges::any_of(
            track.items, [](const EdlItem& item) { return std::holds_alternative<MediaItem>(item.kind); });
    });
    return track == edl.tracks.end() ? 0 : std::ranges::count(track->items, true, &EdlItem::enabled);
}

array chapter_list(const EditDecisionList& edl)
{
    array list;
    for (const Chapter& chapter : chapters(edl))
        list.push_back(object{{"inicio_ms", chapter.start_ns / 1'000'000}, {"titulo", chapter.title}});
    return list;
}

array label_list(const EditDecisionList& edl)
{
    array list;
    for (const auto& citation : timeline::items<CitationItem>(edl, timeline::Hidden::INCLUDED)) {
        const auto& [source, claim, label] = citation.content;
        list.push_back(
            object{{"source_id", source}, {"claim_id", claim ? Json(*claim) : Json()}, {"rotulo", label}});
    }
    return list;
}

object decisions(const EditDecisionList& edl)
{
    const std::size_t stretches = count_stretches(edl);
    return {
        {"tramos_de_medios", stretches},
        {"cortes_aplicados", stretches == 0 ? 0 : stretches - 1},
        {"subtitulos", count<SubtitleItem>(edl)},
        {"titulos", count<TitleItem>(edl)},
        {"mascaras", count<MaskItem>(edl)},
        {"mascaras_sin_revision_manual", count_unchecked<MaskItem>(edl)},
        {"zooms", count<ZoomItem>(edl)},
        {"zooms_automaticos", count<ZoomItem>(edl, [](const ZoomItem& zoom) { return zoom.auto_; })},
        {"transiciones", count<TransitionItem>(edl)},
        {"tarjetas_de_contexto", count<TitleItem>(edl,
                                                  [](const TitleItem& title) {
                                                      return title.style == "CONTEXT_CARD" ||
                                                             title.style == "CONTEXT_CARD_SIDE";
                                                  })},
        {"capitulos", chapter_list(edl)},
        {"enfasis_de_subtitulos", count<SubtitleEmphasisItem>(edl)},
        {"resaltados_de_region", count<RegionHighlightItem>(edl)},
        {"regiones_sin_revision_manual",
         count_unchecked<ZoomItem>(edl) + count_unchecked<RegionHighlightItem>(edl)},
        {"rotulos_bibliograficos", label_list(edl)},
        {"audio",
         {{"nivelado", edl.audio.normalize},
          {"objetivo_lufs", edl.audio.target_lufs},
          {"limitado", edl.audio.limiter},
          {"reduccion_ruido", edl.audio.noise_reduction}}},
    };
}

object scan(const ExportedVideo& video)
{
    if (!video.scan_job_id)
        return {
            {"estado", "no_disponible"},
            {"nota", "No se han buscado datos personales en el vídeo: revísalo a mano antes de difundirlo."}};
    return {{"estado", "enviado"},
            {"job_id", *video.scan_job_id},
            {"revision_montaje", video.edl.revision},
            {"textos_propios_descontables", video.burned_texts}};
}

}

std::string manifest(const ExportedVideo& video)
{
    const auto& [edl, piece, clearance, record, preset, is_draft, scan_job_id, burned_texts, side_files] =
        video;
    const ExportValidation& validation = record.validation.value();
    const auto version = ffmpeg_version();
    return to_indented_json(Json{
        {"schema_version", 1},
        {"aplicacion", fmt::format("Vellamor {}", APP_VERSION)},
        {"creado", now_rfc3339()},
        {"export_id", record.id},
        {"proyecto", piece.project_id},
        {"sesion", edl.session_id},
        {"pieza", {{"id", piece.id}, {"titulo", piece.title}}},
        {"edl",
         {{"id", edl.id},
          {"revision", edl.revision},
          {"candidato", edl.clip_candidate_id ? Json(*edl.clip_candidate_id) : Json()}}},
        {"archivo",
         {{"nombre", std::filesystem::path(record.output_file.value()).filename().string()},
          {"bytes", validation.size_bytes},
          {"sha256", validation.sha256}}},
        {"acompanantes", value_of(side_files)},
        {"ajustes", value_of(record.settings)},
        {"codificador",
         {{"video", "libx264"},
          {"audio", "aac"},
          {"preajuste", preset},
          {"ffmpeg", version ? Json(*version) : Json()}}},
        {"validacion", value_of(validation)},
        {"revision",
         {{"estado", to_text(clearance.review_status)},
          {"aprobacion_humana", clearance.human_approved},
          {"borrador_de_trabajo", is_draft},
          {"motivos_borrador", value_of(clearance.draft_only_reasons)}}},
        {"decisiones_editoriales", decisions(edl)},
        {"reescaneo_privacidad", scan(video)},
        {"nota", "Exportación local. Vellamor no publica contenido."},
    });
}

}
