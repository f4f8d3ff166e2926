#pragma once

#include "domain/records/edls.h"

namespace vellamor::timeline
{

// Of an item that is enabled. What is given out points into the list.
template <class Content>
struct Found {
    const EdlTrack& track;
    const EdlItem& item;
    const Content& content;
};

enum class Hidden { LEFT_OUT, INCLUDED };

// The enabled items of a kind, track by track, those of hidden tracks only if they are wanted.
//
//     for (const auto& mask : timeline::items<MaskItem>(edl))
template <class Content>
std::vector<Found<Content>> items(const EditDecisionList& edl, Hidden hidden = Hidden::LEFT_OUT)
{
    std::vector<Found<Content>> found;
    for (const EdlTrack& track : edl.tracks) {
        if (track.hidden && hidden == Hidden::LEFT_OUT)
            continue;
        for (const EdlItem& item : track.items)
            if (const auto* content = std::get_if<Content>(&item.kind); content && item.enabled)
                found.push_back({track, item, *content});
    }
    return found;
}

bool is_picture(EdlTrackKind kind);

// The end of the last enabled picture or sound.
std::int64_t duration_ns(const EditDecisionList& edl);

// A stretch of the recording and its place in the piece. Both are equally long.
struct Stretch {
    TimeRange source;
    TimeRange timeline;
};

// The track that lets us hear the recording, or see it where there is no sound. Null for an empty piece.
const EdlTrack* speech_track(const EditDecisionList& edl);
std::vector<Stretch> stretches(const EditDecisionList& edl);
// Without what is silent in the piece.
std::vector<Stretch> audible_stretches(const EditDecisionList& edl);
// Nothing for what the piece leaves out.
std::optional<std::int64_t> piece_time(const std::vector<Stretch>& stretches, std::int64_t session_time);
std::optional<std::int64_t> session_time(const std::vector<Stretch>& stretches, std::int64_t piece_time);

}
