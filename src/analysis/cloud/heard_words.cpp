#include "analysis/cloud/heard_words.h"

#include "core/text.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"

#include <algorithm>
#include <cmath>

namespace vellamor::analysis::cloud
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;

// Of the sound that was sent, in seconds.
struct Stretch {
    double start = 0;
    double end = 0;
};

enum class Edge { START, END };

// Where a moment of the sound that was sent lies in the recording. One at which two spans meet belongs to the
// later when something starts there, and to the earlier when something ends.
std::int64_t time_in_recording(const Ranges& spans, double seconds, Edge edge)
{
    constexpr double LONGEST = 1e6;
    std::int64_t rest = std::llround(std::clamp(seconds, 0.0, LONGEST) * 1000) * MILLISECOND;
    for (const TimeRange& span : spans) {
        const std::int64_t length = ranges::length(span);
        if (rest < length || (edge == Edge::END && rest == length))
            return span.start_ns + rest;
        rest -= length;
    }
    return spans.back().end_ns;
}

void put_in_order(std::vector<Word>& words)
{
    std::int64_t last_end = 0;
    for (Word& word : words) {
        word.start_ns = std::max(word.start_ns, last_end);
        word.end_ns = last_end = std::max(word.end_ns, word.start_ns);
    }
}

std::vector<RelaySegment> sentences_of(const HeardChunk& heard)
{
    std::vector<RelaySegment> sentences = heard.answer.segments.value_or(std::vector<RelaySegment>());
    std::erase_if(sentences, [](const RelaySegment& sentence) { return text::trim(sentence.text).empty(); });
    const std::string whole = heard.answer.text.value_or("");
    if (sentences.empty() && !text::trim(whole).empty())
        sentences.push_back({0, static_cast<double>(ranges::total_length(heard.spans)) / 1e9, whole});
    return sentences;
}

struct Token {
    std::string text;
    std::optional<Stretch> heard;
};

// The words of the sentences, which are written with care, with the times of those that the service lists
// beside them. Nothing when the two have too little in common.
std::vector<Token> match_tokens(const std::vector<RelaySegment>& sentences,
                                const std::vector<RelayWord>& listed)
{
    constexpr std::size_t MOST_SKIPPED = 3;
    std::vector<std::string> folded;
    for (const RelayWord& word : listed)
        folded.push_back(spoken::plain_letters(word.word));

    std::vector<Token> tokens;
    std::size_t next = 0;
    std::size_t matches = 0;
    for (const RelaySegment& sentence : sentences)
        for (const std::string_view text : text::split_white_space(sentence.text)) {
            const std::string fold = spoken::plain_letters(text);
            if (fold.empty()) {
                // A dash goes with the word before it.
                if (!tokens.empty())
                    tokens.back().text += fmt::format(" {}", text);
                continue;
            }
            tokens.push_back({std::string(text), {}});
            const auto first = folded.begin() + static_cast<std::ptrdiff_t>(next);
            const auto last = folded.begin() +
                              static_cast<std::ptrdiff_t>(std::min(next + MOST_SKIPPED + 1, folded.size()));
            const auto found = std::find(first, last, fold);
            if (found == last)
                continue;
            const RelayWord& word = listed[found - folded.begin()];
            tokens.back().heard = {word.start, std::max(word.start, word.end)};
            next = found - folded.begin() + 1;
            ++matches;
        }
    if (10 * matches < 7 * tokens.size())
        tokens.clear();
    return tokens;
}

// Words without a time of their own share what lies between their neighbours.
void fill_gaps(std::vector<Token>& tokens)
{
    const auto is_heard = [](const Token& token) { return token.heard.has_value(); };
    for (auto first = tokens.begin(); first != tokens.end();) {
        const auto last = std::find_if(first, tokens.end(), is_heard);
        if (first != last) {
            const double start = first != tokens.begin() ? std::prev(first)->heard->end : last->heard->start;
            const double end = last != tokens.end() ? std::max(last->heard->start, start) : start;
            const double share = (end - start) / static_cast<double>(last - first);
            for (double at = start; first != last; ++first, at += share)
                first->heard = {at, at + share};
        }
        first = std::find_if_not(first, tokens.end(), is_heard);
    }
}

double weight_of(std::string_view word)
{
    const auto characters = text::to_characters(word);
    return std::max(1.0, static_cast<double>(std::ranges::count_if(characters, text::is_word_character)));
}

// A place in the speech of a sentence, by how much was said before it.
struct Place {
    std::size_t range = 0;
    double at = 0;
};

Place place_of(const Ranges& speech, double said, Edge edge)
{
    constexpr double ROUNDING = 1;
    for (std::size_t index = 0; index < speech.size(); ++index) {
        const auto length = static_cast<double>(ranges::length(speech[index]));
        if (edge == Edge::START ? said < length - ROUNDING : said <= length + ROUNDING)
            return {index, static_cast<double>(speech[index].start_ns) + std::clamp(said, 0.0, length)};
        said -= length;
    }
    return {speech.size() - 1, static_cast<double>(speech.back().end_ns)};
}

// Spreads the words of a sentence over the speech in it, each as long as it has letters.
std::vector<Word> spread_over_speech(std::string_view sentence, const TimeRange& range, const Ranges& speech)
{
    constexpr std::int64_t SHORTEST_SPEECH = 20 * MILLISECOND;
    constexpr std::int64_t SHORTEST_WORD = 60 * MILLISECOND;
    const auto texts = text::split_white_space(sentence);
    Ranges heard = ranges::clip(speech, range);
    std::erase_if(heard, [](const TimeRange& part) { return ranges::length(part) < SHORTEST_SPEECH; });
    // So little speech for so many words has not been found where it is.
    if (heard.empty() ||
        ranges::total_length(heard) < SHORTEST_WORD * static_cast<std::int64_t>(texts.size()))
        heard = {range};

    double letters = 0;
    for (const std::string_view text : texts)
        letters += weight_of(text);
    const double speed = static_cast<double>(ranges::total_length(heard)) / letters;
    const auto whole = [](double time) -> std::int64_t {
        return std::llround(time / MILLISECOND) * MILLISECOND;
    };
    std::vector<Word> words;
    double said = 0;
    for (const std::string_view text : texts) {
        Place start = place_of(heard, said * speed, Edge::START);
        said += weight_of(text);
        Place end = place_of(heard, said * speed, Edge::END);
        // Nobody is silent in the middle of a word: it stays on the side where more of it is.
        if (start.range < end.range) {
            const auto silence_start = static_cast<double>(heard[start.range].end_ns);
            const auto silence_end = static_cast<double>(heard[end.range].start_ns);
            if (silence_start - start.at >= end.at - silence_end)
                end.at = silence_start;
            else
                start.at = silence_end;
        }
        const std::int64_t start_ns = whole(start.at);
        words.push_back({.text = std::string(text),
                         .start_ns = start_ns,
                         .end_ns = std::max(whole(end.at), start_ns),
                         .confidence = {}});
    }
    return words;
}

// Where each sentence was said. One that is told too short to be true lasts until the next.
Ranges ranges_of(const std::vector<RelaySegment>& sentences, const HeardChunk& heard)
{
    constexpr std::int64_t SHORTEST = 50 * MILLISECOND;
    const TimeRange& chunk = heard.chunk.range;
    const auto start_of = [&](const RelaySegment& sentence) {
        return std::clamp(time_in_recording(heard.spans, sentence.start, Edge::START), chunk.start_ns,
                          chunk.end_ns);
    };
    Ranges result;
    for (std::size_t index = 0; index < sentences.size(); ++index) {
        const std::int64_t start = start_of(sentences[index]);
        std::int64_t end =
            std::clamp(time_in_recording(heard.spans, sentences[index].end, Edge::END), start, chunk.end_ns);
        if (end - start < SHORTEST)
            end = std::max(start + MILLISECOND,
                           index + 1 < sentences.size() ? start_of(sentences[index + 1]) : chunk.end_ns);
        result.push_back({start, end});
    }
    return result;
}

// Where both sides of a cut in the middle of speech have heard the same.
struct Seam {
    // Words of the earlier side up to here, and of the later side from here on.
    std::size_t end = 0;
    std::size_t start = 0;
};

std::int64_t middle_of(const Word& word)
{
    return ranges::midpoint({word.start_ns, word.end_ns});
}

std::optional<Seam> find_seam(const std::vector<Word>& before, const std::vector<Word>& after,
                              std::int64_t cut)
{
    constexpr std::int64_t REACH = 1000 * MILLISECOND;
    // Nobody says more in so short a time.
    constexpr std::size_t MOST_WORDS = 60;
    const std::size_t first = std::max<std::size_t>(
        std::ranges::find_if(before, [&](const Word& word) { return word.end_ns > cut - REACH; }) -
            before.begin(),
        before.size() - std::min(before.size(), MOST_WORDS));
    const std::size_t last = std::min<std::size_t>(
        std::ranges::find_if(after, [&](const Word& word) { return word.start_ns >= cut + REACH; }) -
            after.begin(),
        MOST_WORDS);

    std::vector<std::string> early;
    for (std::size_t index = first; index < before.size(); ++index)
        early.push_back(spoken::plain_letters(before[index].text));
    std::vector<std::string> late;
    for (std::size_t index = 0; index < last; ++index)
        late.push_back(spoken::plain_letters(after[index].text));

    std::optional<Seam> best;
    std::pair<std::size_t, std::int64_t> best_rank;
    for (std::size_t a = 0; a < early.size(); ++a)
        for (std::size_t b = 0; b < late.size(); ++b) {
            const std::int64_t middle = middle_of(before[first + a]);
            if (std::abs(middle - middle_of(after[b])) > REACH)
                continue;
            std::size_t run = 0;
            while (a + run < early.size() && b + run < late.size() && !early[a + run].empty() &&
                   early[a + run] == late[b + run])
                ++run;
            // The longest, and of several the one closest to the cut.
            if (const std::pair rank(run, -std::abs(middle - cut)); run > 0 && (!best || rank > best_rank)) {
                best = {first + a + run, b + run};
                best_rank = rank;
            }
        }
    return best;
}

}

HeardWords words_of(const HeardChunk& heard, const Ranges& speech)
{
    const auto sentences = sentences_of(heard);
    HeardWords result;
    if (auto tokens = match_tokens(sentences, heard.answer.words.value_or(std::vector<RelayWord>()));
        !tokens.empty()) {
        fill_gaps(tokens);
        for (Token& token : tokens)
            result.words.push_back(
                {.text = std::move(token.text),
                 .start_ns = time_in_recording(heard.spans, token.heard->start, Edge::START),
                 .end_ns = time_in_recording(heard.spans, token.heard->end, Edge::END),
                 .confidence = {}});
    } else {
        const Ranges places = ranges_of(sentences, heard);
        for (std::size_t index = 0; index < sentences.size(); ++index)
            std::ranges::move(spread_over_speech(sentences[index].text, places[index], speech),
                              std::back_inserter(result.words));
        result.are_times_estimated = !result.words.empty();
    }
    put_in_order(result.words);
    return result;
}

std::vector<Word> join_words(const std::vector<HeardChunk>& chunks, std::vector<std::vector<Word>> words)
{
    std::vector<Word> joined;
    bool was_cut_in_speech = false;
    for (std::size_t index = 0; index < chunks.size(); ++index) {
        const Chunk& chunk = chunks[index].chunk;
        std::vector<Word>& later = words[index];
        if (was_cut_in_speech && chunk.starts_in_speech) {
            const std::int64_t cut = chunk.own.start_ns;
            if (const auto seam = find_seam(joined, later, cut)) {
                joined.resize(seam->end);
                later.erase(later.begin(), later.begin() + static_cast<std::ptrdiff_t>(seam->start));
            } else {
                std::erase_if(joined, [&](const Word& word) { return middle_of(word) >= cut; });
                std::erase_if(later, [&](const Word& word) { return middle_of(word) < cut; });
            }
            std::ranges::move(later, std::back_inserter(joined));
        } else {
            for (Word& word : later)
                // Heard by both sides.
                if (joined.empty() || joined.back().end_ns <= word.start_ns ||
                    spoken::plain_letters(word.text).empty() ||
                    spoken::plain_letters(word.text) != spoken::plain_letters(joined.back().text))
                    joined.push_back(std::move(word));
        }
        was_cut_in_speech = chunk.ends_in_speech;
    }
    put_in_order(joined);
    return joined;
}

}
