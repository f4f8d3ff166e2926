#include "media/assistant/cut_out.h"

#include "core/text.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/spoken_words.h"
#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::media
{

namespace
{

bool starts_with_capital(std::string_view word)
{
    const auto letters = text::words(word);
    return !letters.empty() && text::is_upper_case(text::first_character(letters.front()));
}

}

CutOut::CutOut(const Stretches& stretches, const std::optional<TimecodedTranscript>& transcript)
    : words(cut_words(stretches, transcript)), said(words.sentences)
{
}

CutOut::Words CutOut::cut_words(const Stretches& stretches,
                                const std::optional<TimecodedTranscript>& transcript)
{
    Words cut;
    if (!transcript)
        return cut;
    std::set<std::string> kept;
    for (const TranscriptSegment& segment : transcript->segments) {
        bool is_whole = true;
        bool opens_sentence = true;
        for (const Word& word : timed_words(segment)) {
            std::string folded = spoken::plain_letters(word.text);
            if (timeline::piece_time(stretches, ranges::midpoint({word.start_ns, word.end_ns}))) {
                kept.insert(std::move(folded));
            } else if (!folded.empty()) {
                is_whole = false;
                if (spoken::has_digit(folded) || (!opens_sentence && starts_with_capital(word.text)))
                    cut.telling.insert(folded);
                cut.only_there.insert(std::move(folded));
            }
            opens_sentence = spoken::ends_sentence(word.text);
        }
        if (!is_whole)
            cut.sentences.push_back(segment.text);
    }
    const auto is_kept = [&](const std::string& word) { return kept.contains(word); };
    std::erase_if(cut.only_there, is_kept);
    std::erase_if(cut.telling, is_kept);
    return cut;
}

bool CutOut::is_told_by(std::string_view text) const
{
    constexpr double MOST_OF_IT = 0.7;
    const auto told = spoken::plain_words(text);
    const auto has_one_of = [&](const std::set<std::string>& some) {
        return std::ranges::any_of(told, [&](const std::string& word) { return some.contains(word); });
    };
    if (has_one_of(words.telling))
        return true;
    return has_one_of(words.only_there) && std::ranges::max(said.shares(text)) >= MOST_OF_IT;
}

std::string CutOut::without(std::string_view text) const
{
    std::vector<std::string> lines;
    for (const std::string_view line : text::split(text, '\n')) {
        if (!is_told_by(line)) {
            lines.emplace_back(line);
            continue;
        }
        auto sentences = prose::sentences(line);
        std::erase_if(sentences, [&](const prose::Sentence& sentence) { return is_told_by(sentence.text); });
        std::vector<std::string_view> left;
        for (const prose::Sentence& sentence : sentences)
            left.push_back(sentence.text);
        lines.push_back(text::join(left, " "));
    }
    return text::join({lines.begin(), lines.end()}, "\n");
}

}
