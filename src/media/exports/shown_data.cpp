#include "media/exports/shown_data.h"

#include "core/store/store.h"
#include "domain/services/shown_data.h"
#include "domain/time_ranges.h"
#include "domain/timeline/findings.h"
#include "domain/timeline/framing.h"
#include "domain/timeline/reading.h"
#include "domain/timeline/windows.h"
#include "media/render/new_frame.h"

#include <set>

namespace vellamor::media
{

namespace
{

struct ExportedVideo {
    std::string edl_id;
    std::uint32_t edl_revision = 0;
    std::uint32_t frame_width = 0;
    std::uint32_t frame_height = 0;
};
RECORD(ExportedVideo, edl_id, edl_revision, frame_width, frame_height)

std::optional<ExportedVideo> video_of(Queries& database, const std::string& finding_id)
{
    return database.query_first<ExportedVideo>(
        "SELECT edl_id, edl_revision, finding.frame_width, finding.frame_height FROM privacy_finding_meta "
        "finding "
        "JOIN privacy_export_scans scan ON scan.id = finding.scan_id WHERE finding_id = ? AND edl_id IS NOT "
        "NULL AND "
        "edl_revision IS NOT NULL AND finding.frame_width > 0 AND finding.frame_height > 0",
        finding_id);
}

std::optional<EditDecisionList> list_as_exported(Queries& database, const ExportedVideo& video)
{
    const auto version = database.query_first<Json>("SELECT snapshot FROM entity_history WHERE entity_type = "
                                                    "'edl' AND entity_id = ? AND snapshot ->> 'revision' = "
                                                    "? LIMIT 1",
                                                    video.edl_id, video.edl_revision);
    return version ? std::optional(from_value<EditDecisionList>(*version)) : std::nullopt;
}

// Where something lay in the frame before a zoom enlarged a part of it.
NormRect before_zoom(const EditDecisionList& edl, const NormRect& rect, std::int64_t time)
{
    NormRect window = {0, 0, 1, 1};
    for (const auto& zoom : timeline::items<ZoomItem>(edl))
        if (ranges::contains(zoom.item.timeline, time))
            window = timeline::zoom_window(zoom.content, time);
    return {window.x + rect.x * window.w, window.y + rect.y * window.h, rect.w * window.w, rect.h * window.h};
}

bool covers(const MediaItem& picture, const NormRect& rect)
{
    const NormRect place = picture.placement.value_or(NormRect{0, 0, 1, 1});
    const double x = rect.x + rect.w / 2;
    const double y = rect.y + rect.h / 2;
    return place.x <= x && x <= place.x + place.w && place.y <= y && y <= place.y + place.h;
}

// What the recording shows where the video has shown something, stretch by stretch. Nothing where that lay on
// no recorded picture, for a while at least.
std::vector<FrameLocation> in_recording(const EditDecisionList& edl, const RecordingSession& session,
                                        const FrameLocation& seen)
{
    std::vector<timeline::Found<MediaItem>> pictures;
    std::set<std::int64_t> limits = {seen.range.start_ns, seen.range.end_ns};
    for (const auto& picture : timeline::items<MediaItem>(edl)) {
        const TimeRange shared = ranges::shared(picture.item.timeline, seen.range);
        if (!timeline::is_picture(picture.track.kind) || ranges::length(shared) == 0)
            continue;
        pictures.push_back(picture);
        limits.insert({shared.start_ns, shared.end_ns});
    }
    std::vector<FrameLocation> places;
    for (auto start = limits.begin(), end = std::next(start); end != limits.end(); ++start, ++end) {
        const std::int64_t middle = ranges::midpoint({*start, *end});
        const NormRect rect = before_zoom(edl, seen.rect, middle);
        const auto top = std::find_if(pictures.rbegin(), pictures.rend(), [&](const auto& picture) {
            return ranges::contains(picture.item.timeline, middle) && covers(picture.content, rect);
        });
        if (top == pictures.rend())
            return {};
        const MediaItem& media = top->content;
        const auto track = std::ranges::find(session.tracks, media.track_id, &Track::id);
        if (track == session.tracks.end())
            return {};
        const std::int64_t shift = media.source.start_ns - top->item.timeline.start_ns;
        const auto framing = timeline::framing(media, {track->width.value_or(0), track->height.value_or(0)},
                                               {edl.width, edl.height});
        places.push_back({.range = {*start + shift, *end + shift},
                          .rect = timeline::to_picture(framing, rect),
                          .track_id = media.track_id});
    }
    return places;
}

class ShownInVideos final : public ShownData
{
public:
    explicit ShownInVideos(AppContext& context) : context(context) {}

    // Yes where nobody can tell.
    bool is_still_shown(const PrivacyFinding& seen_in_export) override
    {
        const auto* const seen = std::get_if<FrameLocation>(&seen_in_export.location);
        const auto video = video_of(context, seen_in_export.id);
        if (!seen || !video)
            return true;
        const auto now = store::find<EditDecisionList>(context, video->edl_id);
        if (!now || now->revision == video->edl_revision)
            return true;
        const auto exported = list_as_exported(context, *video);
        const auto session = store::find<RecordingSession>(context, now->session_id);
        if (!exported || !session)
            return true;
        const auto places = in_recording(
            for_frame(*exported, *session, exported->aspect, {video->frame_width, video->frame_height}),
            *session, *seen);
        return places.empty() || std::ranges::any_of(places, [&](const FrameLocation& place) {
                   return std::ranges::any_of(timeline::uses_of(*now, place), [&](const TimeRange& use) {
                       return !timeline::is_masked(*now, seen_in_export.id, use);
                   });
               });
    }

private:
    AppContext& context;
};

}

void offer_shown_data(AppContext& context)
{
    context.services.provide<ShownData>(std::make_shared<ShownInVideos>(context));
}

}
