#pragma once

#include "domain/records/frame.h"
#include "domain/records/transcripts.h"

namespace vellamor
{

CHOICE(Easing, LINEAR, EASE_IN_OUT, HOLD)
CHOICE(MediaShape, RECTANGLE, ROUNDED, CIRCLE)
CHOICE(MaskEffect, BLUR, PIXELATE, SOLID)
CHOICE(TransitionStyle, FADE, CROSSFADE, DIP_TO_BLACK)

// One key of a value that changes over time. at_ns counts from the start of the piece, not of the item, and
// the keys of a list need not be in order.
struct Keyframe {
    std::int64_t at_ns = 0;
    double value = 0;
    Easing easing{};
};
RECORD(Keyframe, at_ns, value, easing)

// A stretch of a recorded track. Without a placement it fills the frame.
struct MediaItem {
    std::string session_id;
    std::string track_id;
    TimeRange source;
    std::optional<NormRect> crop;
    std::optional<NormRect> placement;
    std::optional<MediaShape> shape;
    double gain_db = 0;
    bool muted = false;
};
RECORD(MediaItem, session_id, track_id, source, crop, placement, shape, DEFAULTED(gain_db), DEFAULTED(muted))

struct SubtitleItem {
    std::string text;
    // What was heard there when the text was made of it, in the time of the recording. Of one that was
    // written by hand nobody knows.
    std::optional<std::vector<Word>> heard;
    // Some of what it was written for was cut out, and nobody knows which of its words say that.
    std::optional<bool> needs_manual_review;
};
RECORD(SubtitleItem, text, LEFT_OUT(heard), LEFT_OUT(needs_manual_review))

// The styles in use are TITLE, LOWER_THIRD, END_CARD, CONTEXT_CARD, CONTEXT_CARD_SIDE, CHAPTER and
// CHAPTER_LABEL; any other text counts as TITLE.
struct TitleItem {
    std::string text;
    std::optional<std::string> subtitle;
    std::string style;
};
RECORD(TitleItem, text, subtitle, style)

struct CitationItem {
    std::string source_id;
    std::optional<std::string> claim_id;
    std::string label;
};
RECORD(CitationItem, source_id, claim_id, label)

// Hides a rectangle that may move. Until somebody has watched the whole interval, the piece can only be
// exported as a draft.
struct MaskItem {
    MaskEffect effect{};
    std::vector<Keyframe> x;
    std::vector<Keyframe> y;
    std::vector<Keyframe> w;
    std::vector<Keyframe> h;
    double strength = 0;
    bool needs_manual_review = true;
    std::optional<std::string> privacy_finding_id;
    // Where it hides several that stand together.
    std::optional<std::vector<std::string>> more_finding_ids;
    // The recorded picture that it hides a part of. What covers that picture, or lies below it, stays as it
    // is. Without one it hides whatever is there.
    std::optional<std::string> track_id;
};
RECORD(MaskItem, effect, x, y, w, h, strength, needs_manual_review, privacy_finding_id,
       LEFT_OUT(more_finding_ids), LEFT_OUT(track_id))

struct ZoomItem {
    std::vector<Keyframe> scale;
    std::vector<Keyframe> center_x;
    std::vector<Keyframe> center_y;
    bool auto_ = false;
    bool needs_manual_review = false;
};
RECORD(ZoomItem, scale, center_x, center_y, auto_, DEFAULTED(needs_manual_review))

struct TransitionItem {
    TransitionStyle style{};
    std::uint32_t duration_ms = 0;
};
RECORD(TransitionItem, style, duration_ms)

struct SubtitleEmphasisItem {
    std::vector<std::string> words;
};
RECORD(SubtitleEmphasisItem, words)

struct RegionHighlightItem {
    std::vector<Keyframe> x;
    std::vector<Keyframe> y;
    std::vector<Keyframe> w;
    std::vector<Keyframe> h;
    bool focus = false;
    double dim_opacity = 0;
    std::optional<std::string> color;
    bool needs_manual_review = false;
};
RECORD(RegionHighlightItem, x, y, w, h, focus, dim_opacity, color, needs_manual_review)

struct CursorHighlightItem {
    double radius_rel = 0;
    std::string color;
};
RECORD(CursorHighlightItem, radius_rel, color)

struct ImageItem {
    std::string asset_id;
    NormRect placement;
    double opacity = 1;
};
RECORD(ImageItem, asset_id, placement, opacity)

struct MarkerItem {
    std::string label;
};
RECORD(MarkerItem, label)

VARIANT(EdlItemKind, "type", (MEDIA, MediaItem), (SUBTITLE, SubtitleItem), (TITLE, TitleItem),
        (CITATION, CitationItem), (MASK, MaskItem), (ZOOM, ZoomItem), (TRANSITION, TransitionItem),
        (SUBTITLE_EMPHASIS, SubtitleEmphasisItem), (REGION_HIGHLIGHT, RegionHighlightItem),
        (CURSOR_HIGHLIGHT, CursorHighlightItem), (IMAGE, ImageItem), (MARKER, MarkerItem))

}
