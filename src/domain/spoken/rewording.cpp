#include "domain/spoken/rewording.h"

#include "core/text.h"
#include "domain/spoken/spoken_text.h"
#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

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

// The half of the neighbour's time that lies on the side of the new words.
TimeRange room_beside(const std::vector<Word>& heard, std::size_t place)
{
    if (place > 0) {
        const Word& before = heard[place - 1];
        return {(before.start_ns + before.end_ns) / 2, before.end_ns};
    }
    const Word& after = heard.front();
    return {after.start_ns, (after.start_ns + after.end_ns) / 2};
}

}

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
        if (parts.size() == 1)
            parts.front().confidence = word.confidence;
        std::ranges::move(parts, std::back_inserter(words));
    }
    return words;
}

std::vector<Word> reword(const std::vector<Word>& all_heard, std::string_view text)
{
    const auto heard = single_words(all_heard);
    const auto written = text::split_white_space(text);
    std::vector<Word> words;
    for (const Phrase& phrase : align(texts_of(heard), written)) {
        if (phrase.heard.size() == 1 && phrase.written.size() == 1) {
            Word word = heard[phrase.heard.first];
            if (word.text != written[phrase.written.first]) {
                word.text = written[phrase.written.first];
                word.confidence.reset();
            }
            words.push_back(std::move(word));
        } else if (phrase.written.size() > 0) {
            const TimeRange room = phrase.heard.size() > 0 ? TimeRange{heard[phrase.heard.first].start_ns,
                                                                       heard[phrase.heard.end - 1].end_ns}
                                                           : room_beside(heard, phrase.heard.first);
            const auto first = written.begin() + static_cast<std::ptrdiff_t>(phrase.written.first);
            const auto end = written.begin() + static_cast<std::ptrdiff_t>(phrase.written.end);
            std::ranges::move(spread_words(text::join({first, end}, " "), room), std::back_inserter(words));
        }
    }
    return words;
}

std::vector<Word> spread_words(std::string_view text, const TimeRange& range)
{
    const auto texts = text::split_white_space(text);
    std::size_t letters = 0;
    for (const std::string_view word : texts)
        letters += text::length(word);
    const auto duration = static_cast<double>(ranges::length(range));
    const auto time_at = [&](std::size_t passed) {
        return range.start_ns + static_cast<std::int64_t>(duration * static_cast<double>(passed) /
                                                          static_cast<double>(letters));
    };
    std::vector<Word> words;
    std::size_t passed = 0;
    for (const std::string_view word : texts) {
        const std::int64_t start = time_at(passed);
        passed += text::length(word);
        words.push_back(
            {.text = std::string(word), .start_ns = start, .end_ns = time_at(passed), .confidence = {}});
    }
    return words;
}

std::vector<std::string_view> texts_of(const std::vector<Word>& words)
{
    std::vector<std::string_view> texts;
    for (const Word& word : words)
        texts.emplace_back(word.text);
    return texts;
}

}
