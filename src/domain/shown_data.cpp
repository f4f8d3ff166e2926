#include "domain/shown_data.h"

#include "core/json.h"
#include "core/store/store.h"
#include "domain/records/pieces.h"
#include "domain/sessions/timeline.h"
#include "domain/time_ranges.h"
#include "domain/timeline/keys.h"
#include "domain/timeline/new_frame.h"
#include "domain/timeline/windows.h"

#include <set>

namespace vellamor
{

namespace
{

struct TrackRow {
    std::int64_t at_ns = 0;
    double x = 0;
    double y = 0;
    double w = 0;
    double h = 0;
};
RECORD(TrackRow, at_ns, x, y, w, h)

timeline::SeenPath path_of(Queries& database, const PrivacyFinding& finding, const FrameLocation& seen)
{
    timeline::SeenPath path = {seen.track_id, seen.range, frame_track(database, finding.id)};
    if (path.points.empty())
        path.points.push_back({seen.range.start_ns, seen.rect});
    return path;
}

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
        "finding JOIN privacy_export_scans scan ON scan.id = finding.scan_id WHERE finding_id = ? AND edl_id "
        "IS NOT NULL AND edl_revision IS NOT NULL AND finding.frame_width > 0 AND finding.frame_height > 0",
        finding_id);
}

std::optional<EditDecisionList> list_as_exported(Queries& database, const ExportedVideo& video)
{
    if (auto now = store::find<EditDecisionList>(database, video.edl_id);
        now && now->revision == video.edl_revision)
        return now;
    const auto version = database.query_first<Json>("SELECT snapshot FROM entity_history WHERE entity_type = "
                                                    "'edl' AND entity_id = ? AND snapshot ->> 'revision' = "
                                                    "? LIMIT 1",
                                                    video.edl_id, video.edl_revision);
    return version ? std::optional(from_value<EditDecisionList>(*version)) : std::nullopt;
}

// Where something lay in the frame before a zoom enlarged a part of it.
NormRect before_zoom(const EditDecisionList& framed, const NormRect& rect, std::int64_t time)
{
    NormRect window = {0, 0, 1, 1};
    for (const auto& zoom : timeline::items<ZoomItem>(framed))
        if (ranges::contains(zoom.item.timeline, time))
            window = timeline::zoom_window(zoom.content, time);
    return {window.x + rect.x * window.w, window.y + rect.y * window.h, rect.w * window.w, rect.h * window.h};
}

// Between two of these moments the same pictures are shown, and everything moves evenly.
std::set<std::int64_t> moments_in(const EditDecisionList& framed, const timeline::SeenPath& seen)
{
    std::set<std::int64_t> moments = {seen.range.start_ns, seen.range.end_ns};
    const auto add = [&](std::int64_t at) {
        if (seen.range.start_ns < at && at < seen.range.end_ns)
            moments.insert(at);
    };
    for (const FrameTrackPoint& point : seen.points)
        add(point.at_ns);
    for (const auto& picture : timeline::items<MediaItem>(framed)) {
        add(picture.item.timeline.start_ns);
        add(picture.item.timeline.end_ns);
    }
    for (const auto& zoom : timeline::items<ZoomItem>(framed)) {
        add(zoom.item.timeline.start_ns);
        add(zoom.item.timeline.end_ns);
        for (const auto* const keys : {&zoom.content.scale, &zoom.content.center_x, &zoom.content.center_y})
            for (const Keyframe& key : *keys)
                add(key.at_ns);
    }
    return moments;
}

struct Recorded {
    std::vector<timeline::SeenPath> paths;
    // It never lay on anything else than a recorded picture.
    bool is_whole = true;
};

// What the recording shows where a film has shown something.
Recorded in_recording(const EditDecisionList& framed, const RecordingSession& session,
                      const timeline::SeenPath& seen)
{
    Recorded recorded;
    std::vector<timeline::SeenPath>& paths = recorded.paths;
    const auto moments = moments_in(framed, seen);
    for (auto start = moments.begin(), end = std::next(start); end != moments.end(); ++start, ++end) {
        const std::int64_t middle = ranges::midpoint({*start, *end});
        const NormRect rect = before_zoom(framed, timeline::rect_at(seen, middle), middle);
        const auto top = timeline::picture_at(framed, middle, rect.x + rect.w / 2, rect.y + rect.h / 2);
        if (!top) {
            recorded.is_whole = false;
            continue;
        }
        const MediaItem& media = top->content;
        const std::int64_t shift = media.source.start_ns - top->item.timeline.start_ns;
        const auto framing = timeline::framing(media, sessions::picture_size(session, media.track_id),
                                               {framed.width, framed.height});
        const auto point_at = [&](std::int64_t at) {
            return FrameTrackPoint{at + shift,
                                   to_picture(framing, before_zoom(framed, timeline::rect_at(seen, at), at))};
        };
        if (paths.empty() || paths.back().track_id != media.track_id ||
            paths.back().range.end_ns != *start + shift)
            paths.push_back({media.track_id, {*start + shift, *start + shift}, {}});
        timeline::SeenPath& path = paths.back();
        path.range.end_ns = *end + shift;
        path.points.push_back(point_at(*start));
        path.points.push_back(point_at(*end - 1));
    }
    return recorded;
}

bool is_made_for(const MaskItem& mask, const std::string& finding_id)
{
    return mask.privacy_finding_id == finding_id ||
           (mask.more_finding_ids &&
            std::ranges::find(*mask.more_finding_ids, finding_id) != mask.more_finding_ids->end());
}

// Wherever cuts have moved it to.
std::string place_of(MaskItem mask)
{
    for (auto* const keys : {&mask.x, &mask.y, &mask.w, &mask.h}) {
        timeline::Keys places;
        for (const Keyframe& key : *keys)
            if (places.empty() || places.back().value != key.value)
                places.push_back({0, key.value});
        *keys = std::move(places);
    }
    mask.needs_manual_review = false;
    return to_json(mask);
}

// The list without the masks that it had before.
EditDecisionList without_masks_of(const EditDecisionList& before, EditDecisionList edl)
{
    std::set<std::pair<std::string, std::string>> known;
    for (const auto& mask : timeline::items<MaskItem>(before))
        known.emplace(mask.item.id, place_of(mask.content));
    for (EdlTrack& track : edl.tracks)
        std::erase_if(track.items, [&](const EdlItem& item) {
            const auto* const mask = std::get_if<MaskItem>(&item.kind);
            return mask && known.contains({item.id, place_of(*mask)});
        });
    return edl;
}

}

bool is_settled(const PrivacyFinding& finding)
{
    return finding.resolution == FindingResolution::DISMISSED_FALSE_POSITIVE ||
           finding.resolution == FindingResolution::ACCEPTED_RISK;
}

// A list whose film was searched, and the session that it is made of.
struct ShownData::Exported {
    ExportedVideo video;
    std::optional<EditDecisionList> list;
    // As the film was framed.
    EditDecisionList framed;
    std::optional<timeline::ShownPictures> then;
    // As it is now, without the masks that it had then.
    std::optional<timeline::ShownPictures> newly_masked;
};

std::vector<FrameTrackPoint> frame_track(Queries& database, const std::string& finding_id)
{
    std::vector<FrameTrackPoint> track;
    for (const auto& [at_ns, x, y, w, h] : database.query<TrackRow>(
             "SELECT at_ns, x, y, w, h FROM privacy_frame_tracks WHERE finding_id = ? ORDER BY at_ns",
             finding_id))
        track.push_back({at_ns, {x, y, w, h}});
    return track;
}

std::vector<timeline::SeenPath> in_recording(Queries& database, const PrivacyFinding& finding,
                                             const timeline::SeenPath& seen)
{
    if (finding.subject_type != "export")
        return {seen};
    const auto video = video_of(database, finding.id);
    const auto exported = video ? list_as_exported(database, *video) : std::nullopt;
    const auto session =
        exported ? store::find<RecordingSession>(database, exported->session_id) : std::nullopt;
    if (!session)
        return {};
    return in_recording(timeline::for_frame(*exported, *session, exported->aspect,
                                            {video->frame_width, video->frame_height}),
                        *session, seen)
        .paths;
}

ShownData::ShownData(Queries& database, const EditDecisionList& edl)
    : database(database), edl(edl), session(store::find<RecordingSession>(database, edl.session_id))
{
    if (session)
        pictures.emplace(edl, *session);
}

ShownData::~ShownData() = default;

const ShownData::Exported* ShownData::exported_with(const PrivacyFinding& finding)
{
    const auto video = video_of(database, finding.id);
    if (!video || video->edl_id != edl.id || !session)
        return nullptr;
    auto& known = exports[to_json(*video)];
    if (known)
        return known.get();
    known = std::make_unique<Exported>(Exported{.video = *video, .list = list_as_exported(database, *video)});
    if (known->list) {
        known->framed = timeline::for_frame(*known->list, *session, known->list->aspect,
                                            {video->frame_width, video->frame_height});
        known->then.emplace(*known->list, *session);
        known->newly_masked.emplace(without_masks_of(*known->list, edl), *session);
    }
    return known.get();
}

std::optional<ShownDatum> ShownData::find(const PrivacyFinding& finding)
{
    const auto* const seen = std::get_if<FrameLocation>(&finding.location);
    if (!seen)
        return std::nullopt;
    ShownDatum datum = {.finding_id = finding.id};
    const timeline::SeenPath path = path_of(database, finding, *seen);
    const auto add = [&](const timeline::ShownPictures& shown, const timeline::SeenPath& place) {
        const timeline::ShownTimes times = shown.times_of(place);
        datum.times.insert(datum.times.end(), times.all.begin(), times.all.end());
        datum.open.insert(datum.open.end(), times.open.begin(), times.open.end());
    };
    if (finding.subject_type != "export") {
        datum.is_known = pictures.has_value();
        if (pictures)
            add(*pictures, path);
        return datum;
    }
    const Exported* const exported = exported_with(finding);
    if (exported && exported->video.edl_revision == edl.revision) {
        datum.times = datum.open = {seen->range};
        return datum;
    }
    const Recorded recorded = exported && exported->list ? in_recording(exported->framed, *session, path)
                                                         : Recorded{{}, /*is_whole*/ false};
    for (const timeline::SeenPath& place : recorded.paths) {
        // A mask that lay over it and let it be read hides it no better now.
        const bool was_masked = exported->then->times_of(place).open.empty();
        add(was_masked ? *exported->newly_masked : *pictures, place);
    }
    datum.times = ranges::merge(std::move(datum.times));
    datum.open = ranges::merge(std::move(datum.open));
    // Where nobody can tell any more, a mask that was made for it counts.
    datum.is_known =
        recorded.is_whole || std::ranges::any_of(timeline::items<MaskItem>(edl), [&](const auto& mask) {
            return is_made_for(mask.content, finding.id);
        });
    return datum;
}

bool ShownData::is_open(const PrivacyFinding& finding)
{
    if (is_settled(finding))
        return false;
    const auto datum = find(finding);
    return datum && datum->is_open();
}

std::string picture_search_of(std::string_view session_id, std::string_view track_id)
{
    return fmt::format("session:{}:{}", session_id, track_id);
}

std::vector<std::string> unsearched_tracks(Queries& database, const EditDecisionList& edl)
{
    std::set<std::string> tracks;
    for (const auto& picture : timeline::items<MediaItem>(edl))
        if (timeline::is_picture(picture.track.kind))
            tracks.insert(picture.content.track_id);
    std::erase_if(tracks, [&](const std::string& track) {
        return database
            .query_first<int>("SELECT 1 FROM jobs WHERE kind = ? AND subject = ? AND state = 'SUCCEEDED'",
                              PICTURE_SEARCH, picture_search_of(edl.session_id, track))
            .has_value();
    });
    return {tracks.begin(), tracks.end()};
}

ShownInPiece shown_data(Queries& database, const std::string& piece_id)
{
    const auto piece = store::find<ContentPiece>(database, piece_id);
    const auto edl =
        piece && piece->edl_id ? store::find<EditDecisionList>(database, *piece->edl_id) : std::nullopt;
    ShownInPiece shown;
    auto findings = store::list_by<PrivacyFinding>(database, "subject_id", piece_id);
    if (!edl) {
        for (const PrivacyFinding& finding : findings)
            shown.data.push_back({.finding_id = finding.id, .is_known = false});
        return shown;
    }
    std::ranges::move(store::list_by<PrivacyFinding>(database, "subject_id", edl->session_id),
                      std::back_inserter(findings));
    ShownData data(database, *edl);
    for (const PrivacyFinding& finding : findings)
        if (auto datum = data.find(finding))
            shown.data.push_back(*std::move(datum));
    shown.unsearched = unsearched_tracks(database, *edl);
    return shown;
}

}
