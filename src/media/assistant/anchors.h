#pragma once

#include "media/assistant/known_piece.h"

namespace vellamor::media
{

// One moment on both clocks.
struct Anchor {
    std::int64_t piece_ns = 0;
    std::int64_t session_ns = 0;
};

// Moments to which what is nearly there is moved.
class Anchors
{
public:
    // Of two that are equally near, the earlier in the list counts.
    explicit Anchors(const std::vector<Anchor>& anchors);

    // Nothing when none is within four tenths of a second.
    std::optional<Anchor> nearest(std::int64_t piece_time) const;

private:
    struct Entry {
        Anchor anchor;
        std::size_t rank = 0;
    };

    std::vector<Entry> entries;
};

// Where the piece, its sentences and its words begin and end.
struct PieceAnchors {
    explicit PieceAnchors(const KnownPiece& piece);

    Anchors sentence_starts;
    Anchors word_starts;
    Anchors word_ends;
};

}
