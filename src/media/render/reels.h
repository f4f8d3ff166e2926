#pragma once

#include "domain/records/edls.h"
#include "domain/records/sessions.h"
#include "domain/timeline/crossfades.h"
#include "media/render/expressions.h"

namespace vellamor::media
{

// A stretch of a recorded track and its place in the piece.
struct Take {
    const EdlItem* item = nullptr;
    const MediaItem* media = nullptr;
    Span place;
    // What was recorded when its first picture or block of sound is shown or heard.
    std::int64_t source_ns = 0;
    timeline::StillTime still;

    bool is_crossfaded() const { return still.before > 0 || still.after > 0; }
};

// Takes of one track that ffmpeg reads through one input. Each input has a decoder of its own, and a talk
// that was cleaned of its pauses has hundreds of takes.
struct Reel {
    const Track* track = nullptr;
    std::vector<Take> takes;

    const MediaItem& look() const { return *takes.front().media; }

    // Then it has no other take.
    bool is_crossfaded() const { return takes.front().is_crossfaded(); }

    Span place() const { return {takes.front().place.start, takes.back().place.end}; }

    // Between takes that don't touch.
    std::vector<Span> places() const;
    // With something that was recorded, however late that began.
    TimeRange source(const Grid& grid) const;
};

const Track& recorded_track(const RecordingSession& session, const std::string& id);

std::vector<Reel> reels_of(const EdlTrack& track, const RecordingSession& session, const Grid& grid,
                           const std::map<std::string, timeline::StillTime>& still_times);

}
