#include "domain/timeline/reading.h"

#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::timeline
{

bool is_picture(EdlTrackKind kind)
{
    return kind == EdlTrackKind::VIDEO || kind == EdlTrackKind::SCREEN || kind == EdlTrackKind::WEBCAM;
}

std::int64_t duration_ns(const EditDecisionList& edl)
{
    std::int64_t end = 0;
    for (const auto& media : items<MediaItem>(edl, Hidden::INCLUDED))
        end = std::max(end, media.item.timeline.end_ns);
    return end;
}

const EdlTrack* speech_track(const EditDecisionList& edl)
{
    const auto plays = [](const EdlItem& item) {
        return item.enabled && std::holds_alternative<MediaItem>(item.kind);
    };
    for (const EdlTrackKind kind :
         {EdlTrackKind::AUDIO, EdlTrackKind::VIDEO, EdlTrackKind::SCREEN, EdlTrackKind::WEBCAM}) {
        const auto track = std::ranges::find(edl.tracks, kind, &EdlTrack::kind);
        if (track != edl.tracks.end() && std::ranges::any_of(track->items, plays))
            return &*track;
    }
    return nullptr;
}

std::vector<Stretch> stretches(const EditDecisionList& edl)
{
    std::vector<Stretch> found;
    if (const EdlTrack* const track = speech_track(edl))
        for (const EdlItem& item : track->items)
            if (const auto* media = std::get_if<MediaItem>(&item.kind); media && item.enabled)
                found.push_back({media->source, item.timeline});
    return found;
}

std::vector<Stretch> audible_stretches(const EditDecisionList& edl)
{
    std::vector<Stretch> found;
    for (const auto& [track, item, media] : items<MediaItem>(edl, Hidden::INCLUDED))
        if (track.kind == EdlTrackKind::AUDIO && !track.muted && !media.muted)
            found.push_back({media.source, item.timeline});
    return found;
}

std::optional<std::int64_t> piece_time(const std::vector<Stretch>& stretches, std::int64_t session_time)
{
    for (const Stretch& stretch : stretches)
        if (ranges::contains(stretch.source, session_time))
            return session_time - stretch.source.start_ns + stretch.timeline.start_ns;
    return {};
}

std::optional<std::int64_t> session_time(const std::vector<Stretch>& stretches, std::int64_t piece_time)
{
    for (const Stretch& stretch : stretches)
        if (ranges::contains(stretch.timeline, piece_time))
            return piece_time - stretch.timeline.start_ns + stretch.source.start_ns;
    return {};
}

}
