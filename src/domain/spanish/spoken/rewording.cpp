/*
 * Lines up a corrected text with the words that were recognised and gives times to the result.
 * Alignment compares folded words by their longest common subsequence and returns spans in order.
 * Rewording takes the equal pairs as anchors and fills the gaps between them, first from the words
 * known before, then by spreading new words over the time of those they replace. Both lists of
 * words are split into single ones before that.
 */
#include "domain/spanish/spoken/rewording.h"

#include "core/text.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/spoken_words.h"
#include "domain/time_ranges.h"

#include <algorithm>
#include <limits>

namespace vellamor::spoken
{

namespace
{

// A word of which plain_letters leaves nothing keeps its own text. Otherwise two different marks
// standing alone would count as the same word.
std::vector<std::string> folded(const std::vector<std::string_view>& words)
{
    std::vector<std::string> folded;
    for (const std::string_view word : words) {
        std::string letters = plain_letters(word);
        folded.push_back(letters.empty() ? std::string(word) : std::move(letters));
    }
    return folded;
}

// How many words both have in common, in the same order, from each pair of words on.
class CommonWords
{
public:
    // Filled from the end, since each entry needs those after it. The extra row and column stay
    // zero, so count may be asked one past the last word, but is_common may not.
    CommonWords(const std::vector<std::string>& heard, const std::vector<std::string>& written)
        : heard(heard), written(written), counts((heard.size() + 1) * (written.size() + 1))
    {
        for (std::size_t one = heard.size(); one-- > 0;)
            for (std::size_t other = written.size(); other-- > 0;)
                counts[index(one, other)] = is_common(one, other)
                                                ? 1 + count(one + 1, other + 1)
                                                : std::max(count(one + 1, other), count(one, other + 1));
    }

    bool is_common(std::size_t one, std::size_t other) const { return heard[one] == written[other]; }

    std::size_t count(std::size_t one, std::size_t other) const { return counts[index(one, other)]; }

private:
    std::size_t index(std::size_t one, std::size_t other) const { return one * (written.size() + 1) + other; }

    const std::vector<std::string>& heard;
    const std::vector<std::string>& written;
    std::vector<std::size_t> counts;
};

// Two empty spans add nothing. Two words against two others become two pairs, while three against
// one stay a single phrase.
void add(std::vector<Phrase>& phrases, const WordSpan& heard, const WordSpan& written)
{
    if (heard.size() != written.size()) {
        phrases.push_back({heard, written});
        return;
    }
    for (std::size_t index = 0; index < heard.size(); ++index)
        phrases.push_back({{heard.first + index, heard.first + index + 1},
                           {written.first + index, written.first + index + 1}});
}

std::vector<std::string_view> part(const std::vector<std::string_view>& words, const WordSpan& span)
{
    return {words.begin() + static_cast<std::ptrdiff_t>(span.first),
            words.begin() + static_cast<std::ptrdiff_t>(span.end)};
}

// The confidence belongs to the recognised text, so even a new capital letter or comma takes it
// away.
Word with_text(Word word, std::string_view text)
{
    if (word.text != text) {
        word.text = text;
        word.confidence.reset();
    }
    return word;
}

TimeRange time_of(const std::vector<Word>& words, const WordSpan& span)
{
    return {words[span.first].start_ns, words[span.end - 1].end_ns};
}

// The half of the neighbour's time that lies on the side of new words.
TimeRange room_beside(const std::vector<Word>& words, std::size_t place)
{
    // Needs at least one word. With words at 0-1000 and 1000-2000 ms, place 1 gets 500-1000; place
    // 0 has no word before it and gets the first half of the first, 0-500.
    const TimeRange neighbour = time_of(words, place > 0 ? WordSpan{place - 1, place} : WordSpan{0, 1});
    const std::int64_t middle = ranges::midpoint(neighbour);
    return place > 0 ? TimeRange{middle + 1, neighbour.end_ns} : TimeRange{neighbour.start_ns, middle};
}

// The end is cut back to where the next word starts, unless that one starts no later than the room
// itself, which would leave nothing of it or turn it round.
TimeRange room_for(const std::vector<Word>& words, const WordSpan& replaced)
{
    TimeRange room = replaced.size() > 0 ? time_of(words, replaced) : room_beside(words, replaced.first);
    // One that was added earlier may lie within.
    if (replaced.end < words.size() && words[replaced.end].start_ns > room.start_ns)
        room.end_ns = std::min(room.end_ns, words[replaced.end].start_ns);
    return room;
}

// Good for one call of to, which moves the result out. Both lists must be single words, and heard
// mustn't be empty, since room is looked up in it.
class Rewording
{
public:
    Rewording(std::vector<Word> known, std::vector<Word> heard)
        : known(std::move(known)), heard(std::move(heard))
    {
    }

    std::vector<Word> to(const std::vector<std::string_view>& written)
    {
        // align also pairs words that merely stand in the same place, so the texts are compared
        // once more: only equal ones are anchors.
        const auto heard_texts = folded(texts_of(heard));
        const auto written_texts = folded(written);
        Phrase other;
        for (const Phrase& phrase : align(texts_of(heard), written)) {
            if (phrase.heard.size() == 1 && phrase.written.size() == 1 &&
                heard_texts[phrase.heard.first] == written_texts[phrase.written.first]) {
                add(other, written);
                words.push_back(with_text(heard[phrase.heard.first], written[phrase.written.first]));
                other = {{phrase.heard.end, phrase.heard.end}, {phrase.written.end, phrase.written.end}};
            } else {
                other.heard.end = phrase.heard.end;
                other.written.end = phrase.written.end;
            }
        }
        add(other, written);
        return std::move(words);
    }

private:
    // What wasn't heard so may have been there before all the same, and then it keeps its time.
    void add(const Phrase& other, const std::vector<std::string_view>& written)
    {
        const auto anew = part(written, other.written);
        if (anew.empty())
            return;
        const TimeRange room = room_for(heard, other.heard);
        const auto there = known_between(other.heard);
        if (there.empty()) {
            std::ranges::move(spread_words(text::join(anew, " "), room), std::back_inserter(words));
            return;
        }
        // A second alignment, now against what stood here before. One word against one keeps the
        // old time even if it reads differently; known words with nothing written for them drop
        // out.
        for (const Phrase& phrase : align(texts_of(there), anew)) {
            const auto texts = part(anew, phrase.written);
            if (phrase.heard.size() == 1 && texts.size() == 1)
                words.push_back(with_text(there[phrase.heard.first], texts.front()));
            else if (!texts.empty())
                std::ranges::move(spread_words(text::join(texts, " "), room_for(there, phrase.heard)),
                                  std::back_inserter(words));
        }
    }

    // Between the words around these, which were heard and are still there.
    std::vector<Word> known_between(const WordSpan& replaced) const
    {
        // A known word belongs here if its middle lies strictly between those of the heard words
        // around the gap. Edges wouldn't do, as an added word may share its neighbour's time: one
        // at 500-1000 beside a heard word at 0-1000 has its middle at 750, past 500, and is found
        // again.
        const auto middle = [](const Word& word) { return ranges::midpoint({word.start_ns, word.end_ns}); };
        std::vector<Word> there;
        for (Word word : known) {
            if (replaced.first > 0) {
                const std::int64_t before = middle(heard[replaced.first - 1]);
                if (middle(word) <= before)
                    continue;
                word.start_ns = std::max(word.start_ns, before);
            }
            if (replaced.end < heard.size()) {
                const Word& after = heard[replaced.end];
                if (middle(word) >= middle(after))
                    continue;
                // Cut only if the word starts before the next one, or its end would come to lie
                // before its start.
                if (word.start_ns < after.start_ns)
                    word.end_ns = std::min(word.end_ns, after.start_ns);
            }
            there.push_back(std::move(word));
        }
        return there;
    }

    const std::vector<Word> known;
    const std::vector<Word> heard;
    std::vector<Word> words;
};

}

// For "El omega tres no cura" against "Omega-3 no cura" two words are common. Stepping over the
// first three heard words leaves that count at 2, stepping over "no" would lower it to 1, so
// "Omega-3" is stepped over instead. Three words against one become one phrase, then come the
// pairs.
std::vector<Phrase> align(const std::vector<std::string_view>& heard,
                          const std::vector<std::string_view>& written)
{
    const auto heard_words = folded(heard);
    const auto written_words = folded(written);
    const CommonWords common(heard_words, written_words);
    std::vector<Phrase> phrases;
    WordSpan old;
    WordSpan anew;
    while (old.end < heard.size() || anew.end < written.size()) {
        // Pairing equal words at once never costs a longer match later.
        if (old.end < heard.size() && anew.end < written.size() && common.is_common(old.end, anew.end)) {
            add(phrases, old, anew);
            phrases.push_back({{old.end, old.end + 1}, {anew.end, anew.end + 1}});
            old = {old.end + 1, old.end + 1};
            anew = {anew.end + 1, anew.end + 1};
        } else if (old.end < heard.size() &&
                   common.count(old.end + 1, anew.end) == common.count(old.end, anew.end)) {
            ++old.end;
        } else {
            ++anew.end;
        }
    }
    add(phrases, old, anew);
    return phrases;
}

std::vector<Word> single_words(const std::vector<Word>& heard)
{
    std::vector<Word> words;
    for (const Word& word : heard) {
        auto parts = spread_words(word.text, {word.start_ns, word.end_ns});
        // Only a text that stays one word hands on its confidence.
        if (parts.size() == 1)
            parts.front().confidence = word.confidence;
        std::ranges::move(parts, std::back_inserter(words));
    }
    return words;
}

std::vector<Word> reword(const std::vector<Word>& known, const std::vector<Word>& heard,
                         std::string_view text)
{
    return Rewording(single_words(known), single_words(heard)).to(text::split_white_space(text));
}

// The views point into the words given, which must outlive them unchanged.
std::vector<std::string_view> texts_of(const std::vector<Word>& words)
{
    std::vector<std::string_view> texts;
    for (const Word& word : words)
        texts.emplace_back(word.text);
    return texts;
}

}
