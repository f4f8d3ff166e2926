#include "media/edls/validation.h"

#include "core/error.h"
#include "core/text.h"
#include "domain/sessions/timeline.h"
#include "domain/time_ranges.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;

void require(bool holds, std::string_view message)
{
    if (!holds)
        throw AppError::invalid_input(std::string(message));
}

// A list has thousands of items, and hardly ever is one refused: the sentence is made only then.
void require(bool holds, fmt::format_string<const std::string&> message, const std::string& track)
{
    if (!holds)
        throw AppError::invalid_input(fmt::format(message, track));
}

bool lies_in_frame(const std::optional<NormRect>& rect)
{
    return !rect || (rect->w > 0 && rect->h > 0 && rect->x >= -0.001 && rect->x + rect->w <= 1.001 &&
                     rect->y >= -0.001 && rect->y + rect->h <= 1.001);
}

bool all_between(const std::vector<Keyframe>& keys, double least, double most)
{
    return std::ranges::all_of(keys,
                               [&](const Keyframe& key) { return key.value >= least && key.value <= most; });
}

bool fits(EdlTrackKind kind, const Track& source)
{
    const bool is_picture = sessions::has_picture(source);
    if (kind != EdlTrackKind::AUDIO)
        return is_picture;
    return source.kind != TrackKind::CLICKS && (!is_picture || source.sample_rate);
}

class ListCheck
{
public:
    explicit ListCheck(const RecordingSession& session)
        : session(session), recorded_end(sessions::media_end_ns(session))
    {
    }

    void check(const EdlTrack& track, const EdlItem& item) const
    {
        require(item.timeline.start_ns >= 0 && item.timeline.start_ns < item.timeline.end_ns,
                "Hay un elemento con duración nula o negativa en la pista «{}».", track.name);
        if (const auto* media = std::get_if<MediaItem>(&item.kind))
            check_media(track, item, *media);
        else
            std::visit([](const auto& content) { check_content(content); }, item.kind);
    }

private:
    void check_media(const EdlTrack& track, const EdlItem& item, const MediaItem& media) const
    {
        const auto source = std::ranges::find(session.tracks, media.track_id, &Track::id);
        require(source != session.tracks.end(), "La pista «{}» usa material que ya no está en la grabación.",
                track.name);
        require(fits(track.kind, *source), "La pista «{}» usa material que no le corresponde.", track.name);
        require(media.source.start_ns >= 0 && media.source.end_ns <= recorded_end + 100 * MILLISECOND &&
                    media.source.start_ns < media.source.end_ns,
                "Un elemento usa un tramo que queda fuera de la grabación.");
        require(std::abs(ranges::length(item.timeline) - ranges::length(media.source)) <= 2 * MILLISECOND,
                "La duración de un elemento no coincide con la de su origen.");
        require(lies_in_frame(media.crop) && lies_in_frame(media.placement),
                "Un recorte o una colocación queda fuera del fotograma.");
    }

    template <class Content>
    static void check_content(const Content&)
    {
    }

    static void check_content(const TitleItem& title)
    {
        const bool is_chapter = title.style == "CHAPTER" || title.style == "CHAPTER_LABEL";
        if (!is_chapter && title.style != "CONTEXT_CARD" && title.style != "CONTEXT_CARD_SIDE")
            return;
        require(!text::trim(title.text).empty(), is_chapter ? "Un capítulo necesita un título."
                                                            : "Una tarjeta de contexto necesita un título.");
        require(
            text::length(title.text) <= 80 && text::length(title.subtitle.value_or("")) <= 220,
            "El texto es demasiado largo: el título admite 80 caracteres y el cuerpo de una tarjeta, 220.");
    }

    static void check_content(const MaskItem& mask)
    {
        require(!mask.x.empty() && !mask.y.empty() && !mask.w.empty() && !mask.h.empty(),
                "Una máscara necesita al menos una posición y un tamaño.");
        require(mask.strength >= 0 && mask.strength <= 1,
                "La intensidad de una máscara debe estar entre 0 y 1.");
    }

    static void check_content(const ZoomItem& zoom)
    {
        require(all_between(zoom.scale, 1, 8), "El zoom debe estar entre 1× y 8×.");
    }

    static void check_content(const TransitionItem& transition)
    {
        require(transition.duration_ms >= 100 && transition.duration_ms <= 1000,
                "Una transición debe durar entre 100 y 1000 milisegundos.");
    }

    static void check_content(const SubtitleEmphasisItem& emphasis)
    {
        const bool are_brief = std::ranges::all_of(emphasis.words, [](const std::string& word) {
            return !text::trim(word).empty() && text::length(word) <= 60;
        });
        require(!emphasis.words.empty() && emphasis.words.size() <= 12 && are_brief,
                "El énfasis de subtítulos necesita entre 1 y 12 palabras o expresiones breves.");
    }

    static void check_content(const RegionHighlightItem& region)
    {
        require(!region.x.empty() && !region.y.empty() && !region.w.empty() && !region.h.empty(),
                "Un resaltado de región necesita al menos una posición y un tamaño.");
        require(all_between(region.x, -0.001, 1) && all_between(region.y, -0.001, 1) &&
                    all_between(region.w, 0.005, 1.001) && all_between(region.h, 0.005, 1.001),
                "Un resaltado de región queda fuera del fotograma o es demasiado pequeño.");
        require(region.dim_opacity >= 0 && region.dim_opacity <= 0.9,
                "El oscurecimiento del foco debe estar entre 0 y 0,9.");
    }

    const RecordingSession& session;
    const std::int64_t recorded_end;
};

}

void check_list(const EditDecisionList& edl, const RecordingSession& session)
{
    require(edl.session_id == session.id, "La edición no corresponde a esta sesión.");
    require(edl.width >= 16 && edl.height >= 16 && edl.width % 2 == 0 && edl.height % 2 == 0,
            "Las dimensiones de salida deben ser pares y mayores que cero.");
    require(edl.fps >= 1 && edl.fps <= 120, "La cadencia de fotogramas debe estar entre 1 y 120 fps.");
    const ListCheck list_check(session);
    bool has_media = false;
    for (const EdlTrack& track : edl.tracks)
        for (const EdlItem& item : track.items) {
            list_check.check(track, item);
            has_media = has_media || (item.enabled && std::holds_alternative<MediaItem>(item.kind));
        }
    require(has_media, "La pieza no tiene ningún elemento de medios activo.");
}

}
