#include "analysis/cloud/chunks.h"

#include "domain/time_ranges.h"

#include <algorithm>
#include <limits>

namespace vellamor::analysis::cloud
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::int64_t SECOND = 1000 * MILLISECOND;

// What a chunk hears beyond its own: around speech, and beyond a cut in the middle of it.
constexpr std::int64_t MARGIN = 200 * MILLISECOND;
constexpr std::int64_t OVERLAP = SECOND;

// The middles of the pauses that are long enough to cut there.
std::vector<std::int64_t> places_to_cut(const Ranges& speech)
{
    constexpr std::int64_t SHORTEST_PAUSE = 300 * MILLISECOND;
    std::vector<std::int64_t> places;
    for (std::size_t next = 1; next < speech.size(); ++next)
        if (const TimeRange pause{speech[next - 1].end_ns, speech[next].start_ns};
            ranges::length(pause) >= SHORTEST_PAUSE)
            places.push_back(ranges::midpoint(pause));
    return places;
}

struct Cut {
    std::int64_t at = 0;
    bool in_speech = false;
};

// At the latest pause up to there, or else there.
Cut cut_before(std::int64_t latest, std::int64_t previous, const std::vector<std::int64_t>& places,
               const Ranges& speech)
{
    const auto after = std::ranges::upper_bound(places, latest);
    if (after != places.begin() && *std::prev(after) > previous)
        return {*std::prev(after)};
    return {latest, std::ranges::any_of(speech, [&](const TimeRange& range) {
                return range.start_ns < latest && latest < range.end_ns;
            })};
}

}

GoodSpeech good_takes(const Ranges& speech, const std::vector<std::int64_t>& marked)
{
    constexpr std::int64_t BETWEEN_TAKES = 2 * SECOND;
    GoodSpeech good;
    for (auto first = speech.begin(); first != speech.end();) {
        auto next = std::next(first);
        while (next != speech.end() && next->start_ns - std::prev(next)->end_ns < BETWEEN_TAKES)
            ++next;
        // Whoever marks a take does so when it is over.
        const TimeRange reach{first->start_ns, next == speech.end() ? std::numeric_limits<std::int64_t>::max()
                                                                    : next->start_ns};
        if (std::ranges::any_of(marked, [&](std::int64_t time) { return ranges::contains(reach, time); })) {
            good.speech.insert(good.speech.end(), first, next);
            ++good.takes;
        }
        first = next;
    }
    if (good.takes == 0)
        good.speech = speech;
    return good;
}

std::vector<Chunk> plan_chunks(const Ranges& speech, std::int64_t end_ns, std::int64_t longest_ns)
{
    if (speech.empty() || end_ns <= 0)
        return {};
    const std::int64_t usual = std::max(longest_ns - 2 * OVERLAP, 2 * OVERLAP);
    const std::int64_t last = std::min(end_ns, speech.back().end_ns);
    const auto places = places_to_cut(speech);
    std::vector<Cut> cuts = {{0}};
    for (std::int64_t at = speech.front().start_ns; last - at > usual; at = cuts.back().at)
        cuts.push_back(cut_before(at + usual, at, places, speech));
    cuts.push_back({end_ns});

    std::vector<Chunk> chunks;
    for (std::size_t next = 1; next < cuts.size(); ++next) {
        const Cut& start = cuts[next - 1];
        const Cut& end = cuts[next];
        Chunk chunk = {
            .own = {start.at, end.at}, .starts_in_speech = start.in_speech, .ends_in_speech = end.in_speech};
        const Ranges heard = ranges::clip(speech, chunk.own);
        if (heard.empty())
            continue;
        chunk.range = {start.in_speech ? start.at - OVERLAP
                                       : std::max(heard.front().start_ns - MARGIN, start.at),
                       end.in_speech ? end.at + OVERLAP : std::min(heard.back().end_ns + MARGIN, end.at)};
        chunk.range = ranges::shared(chunk.range, {0, end_ns});
        chunks.push_back(chunk);
    }
    return chunks;
}

Ranges spans_to_send(const Chunk& chunk, const Ranges& speech, std::int64_t shortest_silence_ns)
{
    // Of the silence that is left out, some stays on both sides.
    constexpr std::int64_t REST = 180 * MILLISECOND;
    Ranges spans = {chunk.range};
    if (shortest_silence_ns <= 0)
        return spans;
    const Ranges heard = ranges::clip(speech, chunk.range);
    for (std::size_t next = 1; next < heard.size(); ++next) {
        if (heard[next].start_ns - heard[next - 1].end_ns < std::max(shortest_silence_ns, 2 * REST))
            continue;
        spans.back().end_ns = heard[next - 1].end_ns + REST;
        spans.push_back({heard[next].start_ns - REST, chunk.range.end_ns});
    }
    return spans;
}

std::vector<Chunk> halves_of(const Chunk& chunk, const Ranges& speech)
{
    constexpr std::int64_t SHORTEST = 12 * SECOND;
    const std::int64_t length = ranges::length(chunk.range);
    if (length < SHORTEST)
        return {};
    const std::int64_t middle = ranges::midpoint(chunk.range);
    const auto distance = [&](std::int64_t place) { return std::abs(place - middle); };
    const auto places = places_to_cut(speech);
    const auto nearest = std::ranges::min_element(places, {}, distance);
    const bool has_pause = nearest != places.end() && distance(*nearest) <= length / 4;
    const std::int64_t cut = has_pause ? *nearest : middle;
    const std::int64_t overlap = has_pause ? 0 : OVERLAP;

    Chunk first = chunk;
    first.range.end_ns = cut + overlap;
    first.own.end_ns = cut;
    first.ends_in_speech = !has_pause;
    Chunk second = chunk;
    second.range.start_ns = cut - overlap;
    second.own.start_ns = cut;
    second.starts_in_speech = !has_pause;
    return {first, second};
}

}
