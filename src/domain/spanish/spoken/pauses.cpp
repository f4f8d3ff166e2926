/*
 * Divides segments by the silence between their words. Both ways of dividing leave a segment whole
 * if one of its words ends a sentence, and both ask pauses_before whether the gap is long enough
 * and the word ahead of it doesn't lead on. divide_at_pauses wants long gaps and parts of a least
 * size; divide_at_edges accepts shorter gaps and parts of one word, but only where a stretch
 * begins or ends. part_of then copies the words between two indices.
 */
#include "domain/spanish/spoken/pauses.h"

#include "core/text.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/shown_clip.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

constexpr std::int64_t PAUSE = 500'000'000;
constexpr std::int64_t BREATH = 300'000'000;
// Counted in words.
constexpr std::size_t SHORTEST_PART = 4;

// Behind these, the speaker only looks for the next word.
constexpr std::string_view LEADING_ON[] = {
    "a",   "al",  "ante", "como",  "con",   "contra", "cuando", "cuyo",   "de",    "del",   "desde", "donde",
    "e",   "el",  "en",   "entre", "es",    "esta",   "este",   "estan",  "hacia", "hasta", "la",    "las",
    "lo",  "los", "mas",  "me",    "mi",    "muy",    "ni",     "no",     "o",     "para",  "pero",  "por",
    "que", "se",  "si",   "sin",   "sobre", "son",    "su",     "sus",    "tan",   "te",    "tras",  "tu",
    "u",   "un",  "una",  "unas",  "unos",  "y",      "porque", "aunque", "le",    "les",   "nos",   "cada",
};

// Next must be at least 1, as the word before it is read.
bool pauses_before(const std::vector<Word>& words, std::size_t next, std::int64_t pause = PAUSE)
{
    return words[next].start_ns - words[next - 1].end_ns >= pause && !leads_on(words[next - 1].text);
}

bool has_full_stop(const TranscriptSegment& segment)
{
    return std::ranges::any_of(segment.words, [](const Word& word) { return ends_sentence(word.text); });
}

}

bool leads_on(std::string_view word)
{
    // Their accent alone tells these from "si", "el" or "que" in the list above, so the word is
    // looked up a second time with its accents kept.
    constexpr std::string_view ENDING[] = {"sí", "él", "tú", "mí", "té", "qué"};
    return is_one_of(plain_letters(word), LEADING_ON) &&
           !is_one_of(text::lower(text::join(text::words(word), "")), ENDING);
}

// First must lie below end, since the times come from the words at first and at end - 1.
TranscriptSegment part_of(const TranscriptSegment& segment, std::size_t first, std::size_t end)
{
    TranscriptSegment part = {.id = segment.id,
                              .start_ns = segment.words[first].start_ns,
                              .end_ns = segment.words[end - 1].end_ns,
                              .text = {},
                              .words = {segment.words.begin() + static_cast<std::ptrdiff_t>(first),
                                        segment.words.begin() + static_cast<std::ptrdiff_t>(end)},
                              .edited = segment.edited,
                              .speaker = segment.speaker};
    std::vector<std::string_view> texts;
    for (const Word& word : part.words)
        texts.push_back(text::trim(word.text));
    part.text = text::join(texts, " ");
    return part;
}

std::vector<TranscriptSegment> divide_at_pauses(const TranscriptSegment& segment)
{
    const std::vector<Word>& words = segment.words;
    if (words.size() < 2 * SHORTEST_PART || has_full_stop(segment))
        return {segment};
    std::vector<TranscriptSegment> parts;
    std::size_t first = 0;
    // The loop's bound leaves four words for the last part, the first condition four for each part
    // before. Of ten words with pauses before indices 4 and 6, only the first divides: 6 - 4 is
    // too short.
    for (std::size_t next = SHORTEST_PART; next + SHORTEST_PART <= words.size(); ++next)
        if (next - first >= SHORTEST_PART && pauses_before(words, next)) {
            parts.push_back(part_of(segment, first, next));
            first = next;
        }
    if (parts.empty())
        return {segment};
    parts.push_back(part_of(segment, first, words.size()));
    // The edges of a segment may lie a little outside of its words.
    parts.front().start_ns = segment.start_ns;
    parts.back().end_ns = segment.end_ns;
    return parts;
}

std::vector<TranscriptSegment> divide_at_edges(const std::vector<TranscriptSegment>& sentences,
                                               const std::vector<TimeRange>& stretches)
{
    std::vector<TranscriptSegment> divided;
    for (const TranscriptSegment& sentence : sentences) {
        const std::vector<Word>& words = sentence.words;
        std::size_t first = 0;
        if (!has_full_stop(sentence))
            for (std::size_t next = 1; next < words.size(); ++next)
                if (pauses_before(words, next, BREATH) &&
                    std::ranges::any_of(stretches, [&](const TimeRange& stretch) {
                        // One word lies within the stretch and its neighbour doesn't, so an edge
                        // falls between them.
                        return lies_in(words[next - 1], stretch) != lies_in(words[next], stretch);
                    }))
                    divided.push_back(part_of(sentence, std::exchange(first, next), next));
        // An undivided sentence keeps its own times and text, which part_of would take anew from
        // the words. One without words also ends up here.
        divided.push_back(first == 0 ? sentence : part_of(sentence, first, words.size()));
    }
    return divided;
}

}
