#include "media/edls/cards.h"

#include "domain/time_ranges.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/reading.h"
#include "media/edls/storage.h"

namespace vellamor::media
{

namespace
{

constexpr std::string_view CARD = "CONTEXT_CARD";

std::vector<TimeRange> black_stretches(const EditDecisionList& edl)
{
    std::vector<TimeRange> black = {{0, edl.duration_ns}};
    for (const auto& [track, item, media] : timeline::items<MediaItem>(edl))
        if (timeline::is_picture(track.kind))
            black = ranges::subtract(black, item.timeline);
    for (const auto& [track, item, title] : timeline::items<TitleItem>(edl))
        if (title.style == CARD)
            black = ranges::subtract(black, item.timeline);
    return black;
}

}

void require_picture(const EditDecisionList& edl)
{
    if (2 * ranges::total_length(black_stretches(edl)) <= edl.duration_ns)
        return;
    throw AppError::invalid_input("A esta pieza le falta la imagen: el vídeo saldría en negro.")
        .with_recovery("Pon una tarjeta con el título, o lo que quieras enseñar mientras se te oye.")
        .with_remedy({"Poner una tarjeta con el título", "media.edl_add_card", edl.id});
}

EditDecisionList add_card(AppContext& context, const std::string& edl_id)
{
    return change_list(context, edl_id, "Tarjeta con el título", [](Transaction&, EditDecisionList& edl) {
        const std::vector<TimeRange> black = black_stretches(edl);
        EdlTrack& titles = timeline::track_of(edl, EdlTrackKind::TITLES);
        titles.hidden = false;
        for (const TimeRange& range : black)
            timeline::add_item(
                titles, timeline::new_item(
                            range, TitleItem{.text = edl.title, .subtitle = {}, .style = std::string(CARD)}));
    });
}

}
