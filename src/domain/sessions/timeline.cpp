#include "domain/sessions/timeline.h"

#include "domain/time_ranges.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::sessions
{

namespace
{

std::vector<TimeRange> joined(const std::vector<Segment>& segments)
{
    constexpr std::int64_t SHORTEST_GAP = 100'000'000;
    std::vector<TimeRange> recorded;
    for (const Segment& segment : segments)
        recorded.push_back({segment.start_ns, segment.end_ns + SHORTEST_GAP});
    recorded = ranges::merge(std::move(recorded));
    for (TimeRange& range : recorded)
        range.end_ns -= SHORTEST_GAP;
    return recorded;
}

}

std::string clock_text(std::int64_t time_ns)
{
    const std::int64_t seconds = std::max<std::int64_t>(time_ns, 0) / 1'000'000'000;
    return seconds < 3600 ? fmt::format("{:02}:{:02}", seconds / 60, seconds % 60)
                          : fmt::format("{}:{:02}:{:02}", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

std::string length_text(double seconds)
{
    constexpr int MINUTE = 60;
    constexpr int HOUR = 3600;
    if (const auto whole = std::llround(seconds); whole >= HOUR)
        return fmt::format("{} h {} min", whole / HOUR, whole % HOUR / MINUTE);
    else if (whole >= MINUTE)
        return fmt::format("{} min {} s", whole / MINUTE, whole % MINUTE);
    std::string text = fmt::format("{:.1f} s", seconds);
    std::ranges::replace(text, '.', ',');
    return text;
}

std::int64_t media_end_ns(const RecordingSession& session)
{
    std::int64_t end = 0;
    for (const Track& track : session.tracks)
        if (track.kind != TrackKind::CLICKS)
            for (const Segment& segment : track.segments)
                end = std::max(end, segment.end_ns);
    return end;
}

std::int64_t recorded_ns(const std::vector<TimeRange>& pauses, std::int64_t end_ns)
{
    const std::int64_t end = std::max<std::int64_t>(end_ns, 0);
    std::int64_t recorded = end;
    for (const TimeRange& pause : pauses) {
        const std::int64_t from = std::clamp<std::int64_t>(pause.start_ns, 0, end);
        const std::int64_t to = std::clamp(pause.end_ns, from, end);
        recorded -= std::min(to - from, recorded);
    }
    return recorded;
}

std::int64_t held_ns(const RecordingSession& session)
{
    std::vector<Segment> all;
    for (const Track& track : session.tracks)
        if (track.kind != TrackKind::CLICKS)
            all.insert(all.end(), track.segments.begin(), track.segments.end());
    std::int64_t held = 0;
    for (const TimeRange& range : joined(all))
        held += ranges::length(range);
    return held;
}

std::vector<TimeRange> recorded_ranges(const Track& track)
{
    return joined(track.segments);
}

Frame picture_size(const RecordingSession& session, const std::string& track_id)
{
    const auto track = std::ranges::find(session.tracks, track_id, &Track::id);
    return track == session.tracks.end() ? Frame()
                                         : Frame{track->width.value_or(0), track->height.value_or(0)};
}

std::optional<Frame> screen_size(const RecordingSession& session)
{
    for (const Track& track : session.tracks)
        if (track.kind == TrackKind::SCREEN && !track.segments.empty())
            return Frame{track.width.value_or(1920), track.height.value_or(1080)};
    return {};
}

bool has_picture(const Track& track)
{
    return track.kind == TrackKind::CAMERA || track.kind == TrackKind::SCREEN;
}

const Track* audio_track(const RecordingSession& session)
{
    const auto first = [&](const auto& wanted) {
        const auto found = std::ranges::find_if(
            session.tracks, [&](const Track& track) { return !track.segments.empty() && wanted(track); });
        return found == session.tracks.end() ? nullptr : &*found;
    };
    if (const auto* track = first([](const Track& track) { return track.kind == TrackKind::MICROPHONE; }))
        return track;
    if (const auto* track = first([](const Track& track) { return track.kind == TrackKind::SYSTEM_AUDIO; }))
        return track;
    return first([](const Track& track) { return has_picture(track) && track.sample_rate.has_value(); });
}

}
