#include "media/assistant/screen_map.h"

#include "core/context.h"
#include "core/sessions/click_log.h"
#include "core/store/store.h"
#include "core/time_ranges.h"
#include "core/timeline/reading.h"
#include "media/edls/storage.h"

namespace vellamor::media
{

namespace
{

constexpr std::size_t MOST_CLICKS = 60;

// In the time of the recording.
std::vector<TimeRange> shown_ranges(const EditDecisionList& edl)
{
    std::vector<TimeRange> shown;
    for (const auto& [track, item, media] : timeline::items<MediaItem>(edl, timeline::Hidden::INCLUDED))
        if (track.kind == EdlTrackKind::SCREEN)
            shown.push_back(media.source);
    return ranges::merge(std::move(shown));
}

const Track* screen_track(const RecordingSession& session)
{
    const auto found = std::ranges::find_if(session.tracks, [](const Track& track) {
        return track.kind == TrackKind::SCREEN && !track.segments.empty();
    });
    return found == session.tracks.end() ? nullptr : &*found;
}

std::vector<ScreenClick> clicks_in(const std::vector<TimeRange>& shown, const std::vector<ClickEvent>& clicks,
                                   const Track& screen)
{
    const double width = std::max(screen.width.value_or(1920), 1U);
    const double height = std::max(screen.height.value_or(1080), 1U);
    std::vector<ScreenClick> found;
    for (const ClickEvent& click : clicks) {
        const double x = click.x_physical / width;
        const double y = click.y_physical / height;
        const bool is_on_screen = 0 <= x && x <= 1 && 0 <= y && y <= 1;
        if (is_on_screen && std::ranges::any_of(shown, [&](const TimeRange& range) {
                return ranges::contains(range, click.at_ns);
            }))
            found.push_back({fmt::format("c{}", found.size() + 1), click.at_ns, x, y});
        if (found.size() == MOST_CLICKS)
            break;
    }
    return found;
}

}

ScreenMap screen_map(AppContext& context, const EditDecisionList& edl)
{
    const auto shown = shown_ranges(edl);
    if (shown.empty())
        return {};
    const auto session = store::get<RecordingSession>(context, edl.session_id);
    const Track* screen = screen_track(session);
    if (!screen)
        return {};
    return {.clicks = clicks_in(shown, sessions::read_clicks(context, session), *screen),
            .note = "El lector de texto en pantalla (OCR local) no está disponible: en la pantalla el "
                    "asistente solo conoce los clics."};
}

void register_screen_map(AppContext&, Router& router)
{
    router.add("media.assistant_screen_map", [](AppContext& context, const EdlIdArg& args) {
        return screen_map(context, store::get<EditDecisionList>(context, args.edl_id));
    });
}

}
