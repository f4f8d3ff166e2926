#include "media/render/reels.h"

#include "core/error.h"
#include "core/json.h"
#include "domain/time_ranges.h"
#include "media/sessions/track_input.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::media
{

namespace
{

// Opening another input takes less time than reading and dropping more than this.
constexpr std::int64_t MOST_UNUSED_NS = 60'000'000'000;

bool look_alike(const MediaItem& a, const MediaItem& b)
{
    MediaItem other = b;
    other.source = a.source;
    return to_json(a) == to_json(other);
}

// Where a track began later than the recording, its first picture stands until then, and there is no sound.
void require_recorded(const Track& track, const TimeRange& source)
{
    const bool is_there =
        !track.segments.empty() && (source.end_ns <= recorded_range(track).start_ns ||
                                    std::ranges::any_of(track.segments, [&](const Segment& segment) {
                                        return ranges::overlap({segment.start_ns, segment.end_ns}, source);
                                    }));
    if (!is_there)
        throw AppError(ErrorCode::NOT_FOUND, "No hay material grabado en ese tramo de la pista.");
}

bool goes_on(const Reel& reel, const Take& next)
{
    const Take& last = reel.takes.back();
    if (last.is_crossfaded() || next.is_crossfaded() || !look_alike(*last.media, *next.media))
        return false;
    const std::int64_t unused = next.media->source.start_ns - last.media->source.end_ns;
    return unused >= 0 && unused <= MOST_UNUSED_NS;
}

}

std::vector<Span> Reel::places() const
{
    std::vector<Span> places;
    for (const Take& take : takes)
        if (!places.empty() && places.back().end == take.place.start)
            places.back().end = take.place.end;
        else
            places.push_back(take.place);
    return places;
}

TimeRange Reel::source(const Grid& grid) const
{
    const std::int64_t end = takes.back().source_ns + grid.ns(takes.back().place.length());
    return {takes.front().source_ns, std::max(end, recorded_range(*track).start_ns + 1)};
}

const Track& recorded_track(const RecordingSession& session, const std::string& id)
{
    const auto found = std::ranges::find(session.tracks, id, &Track::id);
    if (found == session.tracks.end())
        throw AppError::not_found("pista de la sesión");
    return *found;
}

std::vector<Reel> reels_of(const EdlTrack& track, const RecordingSession& session, const Grid& grid,
                           const std::map<std::string, timeline::StillTime>& still_times)
{
    std::vector<Reel> reels;
    std::int64_t end = 0;
    for (const EdlItem& item : track.items) {
        const auto* media = std::get_if<MediaItem>(&item.kind);
        if (!media || !item.enabled)
            continue;
        const Track& recorded = recorded_track(session, media->track_id);
        require_recorded(recorded, media->source);
        const Span place = grid.at(item.timeline);
        if (place.length() <= 0)
            continue;
        const auto still = still_times.find(item.id);
        const Take take = {&item, media, place,
                           media->source.start_ns + grid.ns(place.start) - item.timeline.start_ns,
                           still == still_times.end() ? timeline::StillTime() : still->second};
        // A piece may show its pictures in two ways by turns. What overlaps lies above all that came before.
        auto reel = reels.end();
        if (place.start >= end)
            reel = std::ranges::find_if(reels, [&](const Reel& reel) { return goes_on(reel, take); });
        if (reel == reels.end())
            reel = reels.insert(reel, {&recorded});
        reel->takes.push_back(take);
        end = std::max(end, place.end);
    }
    return reels;
}

}
