#include "media/assistant/anchors.h"

#include <algorithm>
#include <cstdlib>

namespace vellamor::media
{

namespace
{

std::vector<Anchor> edges_of(const KnownPiece& piece)
{
    std::vector<Anchor> edges;
    for (const std::int64_t time : {std::int64_t(0), piece.edl.duration_ns})
        if (const auto session = edge_in_recording(piece.stretches, time))
            edges.push_back({time, *session});
    return edges;
}

std::vector<Anchor> starts_of(const KnownPiece& piece, bool with_words)
{
    auto starts = edges_of(piece);
    for (const PieceSentence& sentence : piece.sentences) {
        starts.push_back({sentence.piece.start_ns, sentence.session.start_ns});
        if (with_words)
            for (const SpokenWord& word : sentence.words)
                starts.push_back({word.piece.start_ns, word.session.start_ns});
    }
    return starts;
}

std::vector<Anchor> ends_of(const KnownPiece& piece)
{
    auto ends = edges_of(piece);
    for (const PieceSentence& sentence : piece.sentences) {
        ends.push_back({sentence.piece.end_ns, sentence.session.end_ns});
        for (const SpokenWord& word : sentence.words)
            ends.push_back({word.piece.end_ns, word.session.end_ns});
    }
    return ends;
}

}

Anchors::Anchors(const std::vector<Anchor>& anchors)
{
    for (const Anchor& anchor : anchors)
        entries.push_back({anchor, entries.size()});
    const auto time = [](const Entry& entry) { return entry.anchor.piece_ns; };
    std::ranges::stable_sort(entries, {}, time);
    entries.erase(std::ranges::unique(entries, {}, time).begin(), entries.end());
}

std::optional<Anchor> Anchors::nearest(std::int64_t piece_time) const
{
    constexpr std::int64_t NEAR = 400'000'000;
    const auto distance = [&](const Entry& entry) {
        return std::pair(std::abs(entry.anchor.piece_ns - piece_time), entry.rank);
    };
    const auto next = std::ranges::lower_bound(entries, piece_time, {},
                                               [](const Entry& entry) { return entry.anchor.piece_ns; });
    auto best = next;
    if (next != entries.begin() && (next == entries.end() || distance(*(next - 1)) < distance(*next)))
        --best;
    if (best == entries.end() || distance(*best).first > NEAR)
        return {};
    return best->anchor;
}

PieceAnchors::PieceAnchors(const KnownPiece& piece)
    : sentence_starts(starts_of(piece, false)), word_starts(starts_of(piece, true)), word_ends(ends_of(piece))
{
}

}
