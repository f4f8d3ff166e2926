#include "domain/subtitle_script/overlays.h"
#include "domain/subtitle_script/piece_script.h"
#include "domain/time_ranges.h"
#include "domain/timeline/new_frame.h"
#include "domain/timeline/reading.h"
#include "domain/timeline/windows.h"
#include "media/edls/screen.h"
#include "media/render/graph_writer.h"
#include "media/render/reels.h"

#include <algorithm>
#include <set>

namespace vellamor::media
{

namespace
{

double seconds(std::int64_t ns)
{
    return static_cast<double>(ns) / 1e9;
}

// What is drawn above the recorded pictures.
class Overlays
{
public:
    Overlays(GraphWriter& writer, const Draft& draft, std::string picture)
        : writer(writer), draft(draft),
          framed(timeline::for_frame(draft.edl, draft.material.session, draft.settings.aspect, draft.frame)),
          picture(std::move(picture))
    {
    }

    // Zooms enlarge what was drawn before them.
    std::string add()
    {
        add_clicks();
        if (const auto script =
                subtitle_script::region_script(framed, draft.frame, draft.material.visual.primary_color))
            add_script("regiones.ass", *script);
        add_zooms();
        add_transitions();
        add_texts();
        return picture;
    }

private:
    void add_filter(const std::string& filter) { picture = writer.add(picture, filter); }

    void add_script(const std::string& name, std::string script)
    {
        writer.graph.files.push_back({name, std::move(script)});
        add_filter(fmt::format("subtitles={}:fontsdir={}", name, FONTS_FOLDER));
    }

    std::vector<subtitle_script::ClickPoint> clicks_within(const TimeRange& time) const
    {
        std::vector<subtitle_script::ClickPoint> points;
        for (const auto& [track, item, media] : timeline::items<MediaItem>(framed)) {
            if (track.kind != EdlTrackKind::SCREEN || !ranges::overlap(item.timeline, time))
                continue;
            const Track& screen = recorded_track(draft.material.session, media.track_id);
            const Frame size = {screen.width.value_or(0), screen.height.value_or(0)};
            const auto& clicks = draft.material.clicks;
            for (auto click = std::ranges::lower_bound(clicks, media.source.start_ns, {}, &ClickEvent::at_ns);
                 click != clicks.end() && click->at_ns < media.source.end_ns; ++click) {
                const std::int64_t at = click->at_ns - media.source.start_ns + item.timeline.start_ns;
                const auto point =
                    point_in_frame(media, size, draft.frame,
                                   {click->x_physical / size.width, click->y_physical / size.height});
                if (point && ranges::contains(time, at))
                    points.push_back({at, point->x, point->y});
            }
        }
        return points;
    }

    void add_clicks()
    {
        const auto highlights = timeline::items<CursorHighlightItem>(framed);
        std::vector<subtitle_script::ClickPoint> points;
        for (const auto& [track, item, highlight] : highlights)
            std::ranges::move(clicks_within(item.timeline), std::back_inserter(points));
        if (!points.empty()) {
            const CursorHighlightItem& look = highlights.front().content;
            add_script("clics.ass",
                       subtitle_script::click_script(points, draft.frame, look.radius_rel, look.color));
        }
    }

    // Where zooms overlap, the later one in the list counts.
    void add_zooms()
    {
        const auto zooms = timeline::items<ZoomItem>(framed);
        std::set<std::int64_t> limits = {0};
        for (const auto& [track, item, zoom] : zooms)
            for (const std::int64_t time : {item.timeline.start_ns, item.timeline.end_ns})
                limits.insert(draft.frames.at(time));
        std::vector<Step> scale;
        std::vector<Step> x;
        std::vector<Step> y;
        for (const std::int64_t start : limits) {
            const auto found = std::find_if(zooms.rbegin(), zooms.rend(), [&](const auto& zoom) {
                const Span span = draft.frames.at(zoom.item.timeline);
                return span.start <= start && start < span.end;
            });
            const ZoomItem zoom = found == zooms.rend() ? ZoomItem() : found->content;
            const double from = draft.frames.limit_before(start);
            scale.push_back({from, keyed("it", draft.frames, zoom.scale, 1)});
            x.push_back({from, keyed("it", draft.frames, zoom.center_x, 0.5)});
            y.push_back({from, keyed("it", draft.frames, zoom.center_y, 0.5)});
        }
        if (!zooms.empty())
            add_filter(fmt::format("zoompan=z='clip({},1,8)':x='clip({}*iw-iw/zoom/2,0,iw-iw/zoom)'"
                                   ":y='clip({}*ih-ih/zoom/2,0,ih-ih/zoom)':d=1:s={}x{}:fps={:.6f}",
                                   stepwise("it", scale), stepwise("it", x), stepwise("it", y),
                                   draft.frame.width, draft.frame.height, draft.frames.per_second));
    }

    void fade(std::string_view direction, std::int64_t start, std::int64_t end)
    {
        add_filter(fmt::format("fade=t={}:st={:.6f}:d={:.6f}:{}", direction, seconds(start),
                               seconds(std::max<std::int64_t>(end - start, 1'000'000)),
                               enabled(draft.frames, {draft.frames.at({start, end})})));
    }

    void add_transitions()
    {
        for (const auto& [style, start, end] : timeline::transition_windows(framed)) {
            if (style == TransitionStyle::CROSSFADE)
                continue;
            const bool is_fade = style == TransitionStyle::FADE;
            const std::int64_t middle = ranges::midpoint({start, end});
            if (is_fade && start == 0) {
                fade("in", start, end);
            } else if (is_fade && end >= framed.duration_ns) {
                fade("out", start, end);
            } else {
                fade("out", start, middle);
                fade("in", middle, end);
            }
        }
    }

    void add_texts()
    {
        const bool burn_subtitles = draft.settings.burn_subtitles && framed.burn_subtitles;
        std::string script =
            subtitle_script::piece_script(framed, draft.frame, draft.material.visual, burn_subtitles);
        writer.graph.has_texts = script.find("\nDialogue:") != std::string::npos;
        if (writer.graph.has_texts)
            add_script("textos.ass", std::move(script));
    }

    GraphWriter& writer;
    const Draft& draft;
    const EditDecisionList framed;
    std::string picture;
};

}

FilterGraph filter_graph(const EditDecisionList& edl, const ExportSettings& settings,
                         const Material& material)
{
    GraphWriter writer;
    const Draft draft = {edl, settings, material};
    writer.add(Overlays(writer, draft, add_pictures(writer, draft)).add(), "format=yuv420p,setsar=1",
               "[vout]");
    add_sound(writer, draft);
    return std::move(writer.graph);
}

}
