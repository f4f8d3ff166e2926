#pragma once

#include "domain/records/edl_items.h"

namespace vellamor
{

CHOICE(AspectPreset, VERTICAL9X16, SQUARE1X1, PORTRAIT4X5, HORIZONTAL16X9)
CHOICE(EdlTrackKind, VIDEO, SCREEN, WEBCAM, AUDIO, SUBTITLES, TITLES, CITATIONS, OVERLAYS, MASKS, MARKERS,
       TRANSITIONS)

struct EdlItem {
    std::string id;
    TimeRange timeline;
    EdlItemKind kind;
    bool enabled = true;
};
RECORD(EdlItem, id, timeline, kind, enabled)

struct EdlTrack {
    std::string id;
    EdlTrackKind kind{};
    std::string name;
    std::vector<EdlItem> items;
    bool muted = false;
    bool locked = false;
    bool hidden = false;
};
RECORD(EdlTrack, id, kind, name, items, muted, locked, hidden)

struct AudioProcessing {
    bool normalize = true;
    double target_lufs = -16;
    bool limiter = true;
    double limiter_ceiling_db = -1.5;
    double noise_reduction = 0;
};
RECORD(AudioProcessing, normalize, target_lufs, limiter, limiter_ceiling_db, noise_reduction)

// The editable cut of one piece from one recording, which it never changes.
struct EditDecisionList {
    std::uint32_t schema_version = 1;
    std::string id;
    std::string piece_id;
    std::string session_id;
    std::string title;
    AspectPreset aspect{};
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    double fps = 30;
    std::int64_t duration_ns = 0;
    std::vector<EdlTrack> tracks;
    AudioProcessing audio;
    bool burn_subtitles = true;
    std::uint32_t revision = 1;
    std::optional<std::string> clip_candidate_id;
    std::string created_at;
    std::string updated_at;
};
RECORD(EditDecisionList, schema_version, id, piece_id, session_id, title, aspect, width, height, fps,
       duration_ns, tracks, audio, burn_subtitles, revision, clip_candidate_id, created_at, updated_at)
DOCUMENT(EditDecisionList)

}
