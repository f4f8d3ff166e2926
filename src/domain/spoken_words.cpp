#include "domain/spoken_words.h"

#include "core/text.h"
#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor
{

std::vector<Word> spread_words(std::string_view text, const TimeRange& range)
{
    const auto texts = text::split_white_space(text);
    std::size_t total = 0;
    for (const std::string_view word : texts)
        total += text::length(word) + 1;
    const auto length = static_cast<double>(ranges::length(range));
    std::vector<Word> words;
    std::size_t passed = 0;
    const auto now = [&] {
        return range.start_ns +
               static_cast<std::int64_t>(length * static_cast<double>(passed) / static_cast<double>(total));
    };
    for (const std::string_view word : texts) {
        const std::int64_t start = now();
        passed += text::length(word) + 1;
        words.push_back({std::string(word), start, now(), {}});
    }
    return words;
}

std::vector<Word> timed_words(const TranscriptSegment& segment)
{
    return segment.words.empty() ? spread_words(segment.text, {segment.start_ns, segment.end_ns})
                                 : segment.words;
}

std::vector<SpokenWord> words_in_piece(const std::vector<timeline::Stretch>& stretches,
                                       const TranscriptSegment& segment)
{
    std::vector<SpokenWord> found;
    for (Word& word : timed_words(segment)) {
        const TimeRange said = {word.start_ns, word.end_ns};
        const auto stretch = std::ranges::find_if(stretches, [&](const timeline::Stretch& kept) {
            return ranges::contains(kept.source, ranges::midpoint(said));
        });
        if (stretch == stretches.end())
            continue;
        const TimeRange session = ranges::shared(said, stretch->source);
        const std::int64_t shift = stretch->timeline.start_ns - stretch->source.start_ns;
        found.push_back({std::move(word.text), session, {session.start_ns + shift, session.end_ns + shift}});
    }
    return found;
}

}
