#include "media/edls/auto_zoom.h"

#include "core/error.h"
#include "core/store/store.h"
#include "domain/records/sessions.h"
#include "domain/sessions/click_log.h"
#include "domain/sessions/timeline.h"
#include "domain/time_ranges.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/findings.h"
#include "media/edls/screen.h"
#include "media/edls/storage.h"

#include <algorithm>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::int64_t BEFORE_CLICK = 300 * MILLISECOND;
constexpr std::int64_t AFTER_CLICK = 1'800 * MILLISECOND;
constexpr std::int64_t SHORTEST = 700 * MILLISECOND;
constexpr std::int64_t RAMP = 350 * MILLISECOND;
constexpr double SCALE = 1.6;

struct SeenClick {
    std::int64_t at_ns = 0;
    Point point;
};

std::vector<SeenClick> seen_clicks(const EditDecisionList& edl, const std::vector<ClickEvent>& clicks,
                                   const Frame& screen)
{
    std::vector<SeenClick> seen;
    const auto track = std::ranges::find(edl.tracks, EdlTrackKind::SCREEN, &EdlTrack::kind);
    if (track == edl.tracks.end())
        return seen;
    for (const ClickEvent& click : clicks)
        for (const EdlItem& item : track->items) {
            const auto* media = std::get_if<MediaItem>(&item.kind);
            if (!media || !item.enabled || !ranges::contains(media->source, click.at_ns))
                continue;
            const auto point = point_in_frame(*media, screen, {edl.width, edl.height},
                                              {click.x_physical / std::max(screen.width, 1U),
                                               click.y_physical / std::max(screen.height, 1U)});
            if (!point)
                continue;
            // Nobody sees what was clicked below another picture.
            const std::int64_t at_ns = item.timeline.start_ns + click.at_ns - media->source.start_ns;
            const auto top = timeline::picture_at(edl, at_ns, point->x, point->y);
            if (!top || &top->item == &item)
                seen.push_back({at_ns, *point});
        }
    std::ranges::stable_sort(seen, {}, &SeenClick::at_ns);
    return seen;
}

}

std::vector<EdlItem> zooms_from_clicks(const EditDecisionList& edl, const std::vector<ClickEvent>& clicks,
                                       const Frame& screen)
{
    const auto seen = seen_clicks(edl, clicks, screen);
    std::vector<EdlItem> zooms;
    for (auto click = seen.begin(); click != seen.end();) {
        const std::int64_t start = std::max<std::int64_t>(click->at_ns - BEFORE_CLICK, 0);
        ZoomItem zoom = {.scale = {},
                         .center_x = {{start, click->point.x, Easing::EASE_IN_OUT}},
                         .center_y = {{start, click->point.y, Easing::EASE_IN_OUT}},
                         .auto_ = true};
        std::int64_t last = click->at_ns;
        for (++click; click != seen.end() && click->at_ns - BEFORE_CLICK <= last + AFTER_CLICK; ++click) {
            zoom.center_x.push_back({click->at_ns, click->point.x, Easing::EASE_IN_OUT});
            zoom.center_y.push_back({click->at_ns, click->point.y, Easing::EASE_IN_OUT});
            last = click->at_ns;
        }
        const std::int64_t end = std::min(last + AFTER_CLICK, std::max(edl.duration_ns, start + SHORTEST));
        zoom.scale = {{start, 1, Easing::EASE_IN_OUT},
                      {start + RAMP, SCALE, Easing::HOLD},
                      {std::max(end - RAMP, start + RAMP), SCALE, Easing::EASE_IN_OUT},
                      {end, 1, Easing::LINEAR}};
        zooms.push_back(timeline::new_item({start, end}, std::move(zoom)));
    }
    return zooms;
}

EditDecisionList add_auto_zooms(AppContext& context, const std::string& edl_id)
{
    const auto session =
        store::get<RecordingSession>(context, store::get<EditDecisionList>(context, edl_id).session_id);
    const auto screen = sessions::screen_size(session);
    if (!screen)
        throw AppError(ErrorCode::UNSUPPORTED,
                       "El zoom automático necesita una pista de pantalla con clics registrados.");
    const auto clicks = sessions::read_clicks(context, session);
    if (clicks.empty())
        throw AppError(ErrorCode::NOT_FOUND, "Esta sesión no tiene clics registrados.")
            .with_recovery(
                "Añade el zoom a mano desde el inspector, o graba con el registro de clics activado.");
    return change_list(
        context, edl_id, "Zoom automático desde clics", [&](Transaction&, EditDecisionList& edl) {
            const auto track = std::ranges::find(edl.tracks, EdlTrackKind::OVERLAYS, &EdlTrack::kind);
            if (track == edl.tracks.end())
                throw AppError::invalid_input("La pieza no tiene pista de zoom.");
            const bool has_highlight = std::ranges::any_of(edl.tracks, [](const EdlTrack& other) {
                return std::ranges::any_of(other.items, [](const EdlItem& item) {
                    return std::holds_alternative<CursorHighlightItem>(item.kind);
                });
            });
            auto zooms = zooms_from_clicks(edl, clicks, *screen);
            std::erase_if(track->items, [](const EdlItem& item) {
                const auto* zoom = std::get_if<ZoomItem>(&item.kind);
                return zoom && zoom->auto_;
            });
            // Those that are left are the user's, and two at a time would be one too many.
            std::erase_if(zooms, [&](const EdlItem& zoom) {
                return std::ranges::any_of(track->items, [&](const EdlItem& other) {
                    return std::holds_alternative<ZoomItem>(other.kind) &&
                           ranges::overlap(other.timeline, zoom.timeline);
                });
            });
            std::ranges::move(zooms, std::back_inserter(track->items));
            if (!has_highlight)
                track->items.push_back(timeline::new_item(
                    {0, edl.duration_ns}, CursorHighlightItem{.radius_rel = 0.035, .color = "#F4C542"}));
            timeline::sort_items(*track);
        });
}

}
