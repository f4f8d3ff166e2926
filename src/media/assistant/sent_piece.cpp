#include "media/assistant/sent_piece.h"

#include "domain/time_ranges.h"
#include "media/assistant/reviewing.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t NEAR = 400 * MILLISECOND;

// Sources are called what they were called in the sent text; new ones get names of their own.
void keep_names(const KnownPiece& sent, KnownPiece& present)
{
    std::size_t count = sent.sources.size();
    for (LinkedSource& linked : present.sources) {
        const auto known = std::ranges::find(sent.sources, linked.source.id,
                                             [](const LinkedSource& other) { return other.source.id; });
        linked.id = known != sent.sources.end() ? known->id : fmt::format("f{}", ++count);
    }
}

// Carries the times of operations from the piece that was sent to what it has become.
class Carrier
{
public:
    Carrier(const KnownPiece& sent, const KnownPiece& present) : sent(sent), present(present), anchors(sent)
    {
    }

    void carry(Operation& operation) const
    {
        if (!operation.start_ms)
            return;
        const auto range =
            carried(operation, range_of(sent.edl.duration_ns, operation, Length::MAY_BE_NOTHING));
        if (!range)
            throw Refusal{"NOT_APPLICABLE", "Ese tramo ya no está en la pieza (se ha cortado o movido)."};
        operation.start_ms = static_cast<double>(range->start_ns) / MILLISECOND;
        operation.end_ms =
            static_cast<double>(std::min(range->end_ns, present.edl.duration_ns)) / MILLISECOND;
    }

private:
    // Nothing when what the operation was made for is gone.
    std::optional<TimeRange> carried(const Operation& operation, const TimeRange& range) const
    {
        const bool is_edge = range.start_ns <= NEAR || range.start_ns >= sent.edl.duration_ns - NEAR;
        if (operation.type == "LOWER_THIRD" ||
            (operation.type == "TRANSITION" && operation.style == "FADE" && is_edge))
            return at_edge(range);
        if (operation.type == "REGION_HIGHLIGHT" || operation.type == "SECTION_FRAME")
            return from(moment(range.start_ns), range);
        if (operation.type == "CHAPTER" || operation.type == "TRANSITION" || operation.variant == "FULL")
            return from(sentence_start(range.start_ns), range);
        const auto start = anchors.word_starts.nearest(range.start_ns);
        const auto end = anchors.word_ends.nearest(range.end_ns);
        return start && end ? words_left({start->session_ns, end->session_ns})
                            : from(moment(range.start_ns), range);
    }

    // What belongs to the beginning or the end of the piece stays there.
    TimeRange at_edge(const TimeRange& range) const
    {
        const std::int64_t by = range.start_ns >= sent.edl.duration_ns - NEAR
                                    ? present.edl.duration_ns - sent.edl.duration_ns
                                    : 0;
        return {range.start_ns + by, range.end_ns + by};
    }

    static std::optional<TimeRange> from(std::optional<std::int64_t> start, const TimeRange& range)
    {
        return start ? std::optional(TimeRange{*start, *start + ranges::length(range)}) : std::nullopt;
    }

    std::optional<std::int64_t> moment(std::int64_t time) const
    {
        const auto session = edge_in_recording(sent.stretches, time);
        return session ? timeline::piece_time(present.stretches, *session) : std::nullopt;
    }

    std::optional<std::int64_t> sentence_start(std::int64_t time) const
    {
        const auto distance = [&](const PieceSentence& sentence) {
            return std::abs(sentence.piece.start_ns - time);
        };
        const auto nearest = std::ranges::min_element(sent.sentences, {}, distance);
        // A piece may begin a while before its first sentence.
        if (nearest == sent.sentences.end() || (distance(*nearest) > NEAR && time > NEAR))
            return moment(time);
        const auto left = words_left(nearest->session);
        return left ? std::optional(left->start_ns) : std::nullopt;
    }

    // Where the piece has now what it keeps of these words.
    std::optional<TimeRange> words_left(const TimeRange& session) const
    {
        std::optional<TimeRange> left;
        for (const PieceSentence& sentence : present.sentences) {
            if (!ranges::overlap(sentence.session, session))
                continue;
            for (const SpokenWord& word : sentence.words)
                if (ranges::contains(session, ranges::midpoint(word.session)))
                    left = {left ? left->start_ns : word.piece.start_ns, word.piece.end_ns};
        }
        return left;
    }

    const KnownPiece& sent;
    const KnownPiece& present;
    const PieceAnchors anchors;
};

bool plays_the_same(const Stretches& a, const Stretches& b)
{
    const auto times = [](const timeline::Stretch& stretch) {
        return std::tuple(stretch.source.start_ns, stretch.source.end_ns, stretch.timeline.start_ns);
    };
    return std::ranges::equal(a, b, {}, times, times);
}

}

Reviewed review_answer(const KnownPiece& sent, KnownPiece present, std::vector<Operation> operations)
{
    keep_names(sent, present);
    std::vector<AssistantRejection> gone;
    if (!plays_the_same(sent.stretches, present.stretches)) {
        const Carrier carrier(sent, present);
        std::erase_if(operations, [&](Operation& operation) {
            try {
                carrier.carry(operation);
                return false;
            } catch (const Refusal& refusal) {
                gone.push_back(reject(operation, refusal.rule, refusal.reason));
                return true;
            }
        });
    }
    Reviewed reviewed = review_operations(present, operations);
    reviewed.rejected.insert(reviewed.rejected.begin(), gone.begin(), gone.end());
    return reviewed;
}

}
