/*
 * Builds what a clip shows of a talk: heard_around supplies the sentences, these are divided at
 * the clip's own edges and then at those of the cuts, and touched_segments picks the ones with a
 * word in the range. A word belongs to the clip by its middle, so an edge that runs through it
 * never leaves half a word.
 */
#include "domain/spanish/spoken/shown_clip.h"

#include "domain/spanish/spoken/pauses.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::spoken
{

bool lies_in(const Word& word, const TimeRange& range)
{
    return ranges::contains(range, ranges::midpoint({word.start_ns, word.end_ns}));
}

std::vector<TouchedSegment> touched_segments(const std::vector<TranscriptSegment>& segments,
                                             const TimeRange& range)
{
    std::vector<TouchedSegment> touched;
    for (std::size_t index = 0; index < segments.size(); ++index) {
        const auto& words = segments[index].words;
        // They stand in the order of time, and most sentences of a talk are far away.
        if (words.empty() || words.front().start_ns >= range.end_ns || words.back().end_ns < range.start_ns)
            continue;
        // Outer edges may overlap the range although no word has its middle there.
        const auto inside = static_cast<std::size_t>(
            std::ranges::count_if(words, [&](const Word& word) { return lies_in(word, range); }));
        if (inside > 0)
            touched.push_back({&segments[index], index, inside == words.size()});
    }
    return touched;
}

// The order of declaration matters: touched points into sentences, which must be built first.
ShownClip::ShownClip(const std::vector<TranscriptSegment>& talk, const TimeRange& range,
                     const std::vector<TimeRange>& removed)
    : sentences(divide_at_edges(divide_at_edges(heard_around(talk, range), {range}), removed)), range(range),
      removed(removed), touched(touched_segments(sentences, range))
{
}

}
