/*
 * Brings recognised speech into the form of a transcript: a flat list of words with times in
 * nanoseconds, which is corrected in place and then cut into segments. Recognised times come in
 * milliseconds and are forced into their segment on the way. The functions share no state and rely
 * on the words being in spoken order, as they compare each word with the one before it.
 */
#include "analysis/speech/words.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/spoken_words.h"

#include <algorithm>
#include <map>

namespace vellamor::analysis
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;
// A word is cut at a silence only if at least this much of it remains.
constexpr std::int64_t SHORTEST_PART = 40 * MILLISECOND;
constexpr std::int64_t LONGEST_PAUSE = 1200 * MILLISECOND;
constexpr std::size_t MOST_WORDS = 45;

std::int64_t length_of(const TimeRange& range)
{
    return range.end_ns - range.start_ns;
}

// What remains of a word beside a silence: the longer of the parts before and after it.
TimeRange part_outside(const TimeRange& word, const TimeRange& silence)
{
    // A part has a negative length when the silence covers that side of the word, and so loses to
    // the other. If both are equally long the first is taken: 4900-5600 ms around a silence of
    // 5000-5500 leaves 100 ms on each side and gives 4900-5000.
    const TimeRange before{word.start_ns, silence.start_ns};
    const TimeRange after{silence.end_ns, word.end_ns};
    return length_of(before) < length_of(after) ? after : before;
}

// "Dr." is no end of a sentence.
bool ends_segment(const std::string& word)
{
    constexpr std::string_view ABBREVIATIONS[] = {"n",   "p",   "dr",  "sr",  "ej",   "vs",   "dra",
                                                  "sra", "etc", "fig", "num", "prof", "aprox"};
    // The list holds plain letters, so "Dr." is compared as "dr". Only a full stop is doubted:
    // "etc?" is not held back by the list.
    return spoken::ends_sentence(word) &&
           !(word.ends_with('.') &&
             std::ranges::find(ABBREVIATIONS, spoken::plain_letters(word)) != std::end(ABBREVIATIONS));
}

std::string text_of(const std::vector<Word>& words)
{
    std::vector<std::string_view> texts;
    for (const Word& word : words)
        texts.push_back(word.text);
    return text::join(texts, " ");
}

TranscriptSegment to_segment(std::vector<Word> words)
{
    // Needs at least one word. The fields are initialised in this order, so times and text are
    // read before the words are moved away.
    return {.id = new_id(),
            .start_ns = words.front().start_ns,
            .end_ns = words.back().end_ns,
            .text = text_of(words),
            .words = std::move(words),
            .speaker = {}};
}

}

std::vector<Word> to_words(const std::vector<AsrSegment>& segments)
{
    std::vector<Word> words;
    std::int64_t last_end = 0;
    for (const AsrSegment& segment : segments) {
        // A segment that ends before it begins is taken as having no length. `std::clamp` below
        // needs its lower bound not to exceed the upper.
        const std::int64_t end = std::max(segment.t0_ms, segment.t1_ms);
        // Only the text of the segment is known, so its words share the time, which is made at
        // least 1 ms long. They carry no confidence.
        if (segment.words.empty())
            std::ranges::move(spread_words(segment.text, {segment.t0_ms * MILLISECOND,
                                                          std::max(end, segment.t0_ms + 1) * MILLISECOND}),
                              std::back_inserter(words));
        for (const AsrWord& heard : segment.words) {
            // Held within the segment: in one of 1000-2000 ms, a word heard at 0-1500 becomes
            // 1000-1500.
            Word word{.text = std::string(text::trim(heard.text)),
                      .start_ns = std::clamp(heard.t0_ms, segment.t0_ms, end) * MILLISECOND,
                      .end_ns = std::clamp(heard.t1_ms, segment.t0_ms, end) * MILLISECOND,
                      .confidence = std::clamp(heard.p, 0.0F, 1.0F)};
            // Skipped before `last_end` is touched, so a blank entry does not push the next word
            // back.
            if (word.text.empty())
                continue;
            // A word that overlaps the one before starts where that one ended: 1400-2000 after
            // 1000-1500 becomes 1500-2000.
            word.start_ns = std::max(word.start_ns, last_end);
            word.end_ns = last_end = std::max(word.end_ns, word.start_ns);
            words.push_back(std::move(word));
        }
    }
    return words;
}

void replace_words(std::vector<Word>& words, const std::vector<Replacement>& replacements)
{
    std::map<std::string, std::string_view> wanted;
    // Entries without letters are left out, because a lone "—" folds to nothing too and would be
    // replaced by them. Of two entries that fold alike the first one counts.
    for (const auto& [from, to] : replacements)
        if (std::string folded = spoken::plain_letters(from); !folded.empty())
            wanted.emplace(std::move(folded), to);
    if (wanted.empty())
        return;
    for (Word& word : words) {
        const auto found = wanted.find(spoken::plain_letters(word.text));
        if (found == wanted.end())
            continue;
        const std::string_view old = word.text;
        const auto parts = text::words(old);
        // A word without letters matches no entry and does not get here, so there is a first and a
        // last part. For "(metformína)," this keeps "(" before and ")," after.
        const std::string_view before = old.substr(0, parts.front().data() - old.data());
        const std::string_view after = old.substr(parts.back().data() + parts.back().size() - old.data());
        // The pieces still point into `word.text`. The new string is complete before it is
        // assigned, so they are read in time.
        word.text = fmt::format("{}{}{}", before, found->second, after);
    }
}

void fit_to_silences(std::vector<Word>& words, std::span<const TimeRange> silences)
{
    std::int64_t last_end = 0;
    for (Word& word : words) {
        TimeRange range{word.start_ns, word.end_ns};
        // The first silence that ends after the word begins. The search needs the silences in
        // order of time.
        auto silence = std::ranges::upper_bound(silences, range.start_ns, {}, &TimeRange::end_ns);
        // Each cut narrows `range`, and the next silence is measured against what is left of it.
        for (; silence != silences.end() && silence->start_ns < range.end_ns; ++silence)
            if (const TimeRange part = part_outside(range, *silence); length_of(part) >= SHORTEST_PART)
                range = part;
        word.start_ns = range.start_ns < last_end ? std::min(range.end_ns, last_end) : range.start_ns;
        word.end_ns = last_end = std::max(range.end_ns, word.start_ns);
    }
}

std::vector<TranscriptSegment> to_segments(std::vector<Word> words)
{
    std::vector<TranscriptSegment> segments;
    std::vector<Word> group;
    const auto close = [&] {
        // `std::exchange` leaves an empty group to go on with. An empty one makes no segment, as
        // `to_segment` reads its first word.
        if (!group.empty())
            segments.push_back(to_segment(std::exchange(group, {})));
    };
    for (Word& word : words) {
        // A pause of exactly 1200 ms still joins, one of 1201 ms parts.
        if (!group.empty() && word.start_ns - group.back().end_ns > LONGEST_PAUSE)
            close();
        group.push_back(std::move(word));
        // Checked after the word was added, so the word that ends a sentence belongs to it, and a
        // segment has at most 45 words.
        if (group.size() == MOST_WORDS || ends_segment(group.back().text))
            close();
    }
    // The last words may end without a full stop or a pause.
    close();
    return segments;
}

}
