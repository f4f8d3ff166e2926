#include "analysis/speech/corrections.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/spanish/spoken/corrections.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/spoken_words.h"
#include "domain/time_ranges.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace vellamor::analysis
{

namespace
{

// Two transcriptions place a word a little differently; where one knows only when a sentence was said, by
// much more. Then its neighbours tell whether it is the same.
constexpr std::int64_t SAME_PLACE = 500'000'000;
constexpr std::int64_t FARTHEST = 4'000'000'000;

std::vector<std::string> folded(const std::vector<std::string_view>& texts)
{
    std::vector<std::string> folded;
    std::ranges::transform(texts, std::back_inserter(folded), spoken::plain_letters);
    return folded;
}

std::vector<std::string> folded(std::string_view text)
{
    return folded(text::split_white_space(text));
}

struct Correction {
    LostCorrection words;
    // What was said beside them. Empty where nothing was.
    std::string before;
    std::string after;
};

std::string text_of(const std::vector<std::string_view>& words, const spoken::WordSpan& span)
{
    return text::join({words.begin() + static_cast<std::ptrdiff_t>(span.first),
                       words.begin() + static_cast<std::ptrdiff_t>(span.end)},
                      " ");
}

class Corrected
{
public:
    explicit Corrected(const TranscriptSegment& sentence)
        : heard(spoken::single_words(sentence.heard.value_or(sentence.words))),
          heard_texts(spoken::texts_of(heard)), written(text::split_white_space(sentence.text)),
          settled(spoken::settled_words(sentence))
    {
    }

    std::vector<Correction> find() const
    {
        std::vector<Correction> found;
        for (const spoken::Phrase& phrase : spoken::changed_phrases(heard_texts, written))
            found.push_back(correction(phrase));
        for (const spoken::Phrase& phrase : left_as_heard())
            found.push_back(correction(phrase));
        return found;
    }

private:
    // What was added or left out is told with a word beside it, or nobody knew where.
    Correction correction(spoken::Phrase phrase) const
    {
        if (phrase.heard.size() == 0 || phrase.written.size() == 0) {
            if (phrase.heard.first > 0 && phrase.written.first > 0) {
                --phrase.heard.first;
                --phrase.written.first;
            } else if (phrase.heard.end < heard.size() && phrase.written.end < written.size()) {
                ++phrase.heard.end;
                ++phrase.written.end;
            }
        }
        const auto said_at = [&](std::size_t word) {
            return word < heard.size() ? spoken::plain_letters(heard_texts[word]) : std::string();
        };
        return {{.id = new_id(),
                 .start_ns = heard[phrase.heard.first].start_ns,
                 .end_ns = heard[phrase.heard.end - 1].end_ns,
                 .heard = text_of(heard_texts, phrase.heard),
                 .corrected = text_of(written, phrase.written)},
                phrase.heard.first > 0 ? said_at(phrase.heard.first - 1) : "",
                said_at(phrase.heard.end)};
    }

    // A correction that was taken back, or that was understood since.
    std::vector<spoken::Phrase> left_as_heard() const
    {
        std::vector<spoken::Phrase> found;
        for (const spoken::Phrase& phrase : spoken::align(heard_texts, written)) {
            if (phrase.heard.size() != 1 || phrase.written.size() != 1 ||
                heard_texts[phrase.heard.first] != written[phrase.written.first] ||
                !spoken::is_settled(settled, heard[phrase.heard.first]))
                continue;
            if (!found.empty() && found.back().heard.end == phrase.heard.first &&
                found.back().written.end == phrase.written.first) {
                ++found.back().heard.end;
                ++found.back().written.end;
            } else {
                found.push_back(phrase);
            }
        }
        return found;
    }

    const std::vector<Word> heard;
    const std::vector<std::string_view> heard_texts;
    const std::vector<std::string_view> written;
    const std::vector<spoken::Settled> settled;
};

std::vector<Correction> corrections_of(const TranscriptSegment& sentence)
{
    if (!sentence.edited || (sentence.heard && !sentence.heard->empty()))
        return Corrected(sentence).find();
    return {{{.id = new_id(),
              .start_ns = sentence.start_ns,
              .end_ns = sentence.end_ns,
              .heard = "",
              .corrected = sentence.text},
             "",
             ""}};
}

class NewText
{
public:
    explicit NewText(TimecodedTranscript& transcript) : transcript(transcript) {}

    // Says whether the transcript has the correction now.
    bool take(const Correction& correction)
    {
        const auto heard = folded(correction.words.heard);
        const auto corrected = folded(correction.words.corrected);
        const auto anew = nearest(corrected, correction);
        // "25" and "2,5", or "si" and "sí", have the same letters.
        const auto old = heard == corrected ? std::nullopt : nearest(heard, correction);
        if (anew && (!old || std::pair(anew->distance, old->words.size()) <
                                 std::pair(old->distance, anew->words.size()))) {
            if (!is_there(*anew, correction.words))
                return replace(*anew, correction.words.corrected);
            // It was understood well this time.
            settle(*anew);
            return true;
        }
        const auto place = old ? old : misheard(correction);
        return place && replace(*place, correction.words.corrected);
    }

private:
    struct Place {
        std::size_t segment = 0;
        spoken::WordSpan words;
        std::int64_t distance = 0;
    };

    // Marks and capitals are the model's own where he has written no others.
    bool is_there(const Place& place, const LostCorrection& words) const
    {
        const auto said = spoken::single_words(transcript.segments[place.segment].words);
        const std::string text = text_of(spoken::texts_of(said), place.words);
        const bool are_marks_his =
            words.heard != words.corrected && spoken::are_same_words(words.heard, words.corrected);
        return are_marks_his ? text == words.corrected : spoken::are_same_words(text, words.corrected);
    }

    // The next transcription may mishear it.
    void settle(const Place& place)
    {
        TranscriptSegment& segment = transcript.segments[place.segment];
        const auto words = spoken::single_words(segment.words);
        auto settled = segment.settled.value_or(std::vector<TimeRange>());
        settled.push_back({words[place.words.first].start_ns, words[place.words.end - 1].end_ns});
        segment.settled = ranges::merge(std::move(settled));
    }

    bool replace(const Place& place, const std::string& corrected)
    {
        // Also what was understood of it.
        if (place.words.size() > 0)
            settle(place);
        TranscriptSegment& segment = transcript.segments[place.segment];
        const auto words = spoken::single_words(segment.words);
        const auto texts = spoken::texts_of(words);
        std::string text;
        for (const std::string& part : {text_of(texts, {0, place.words.first}), corrected,
                                        text_of(texts, {place.words.end, texts.size()})})
            if (!part.empty())
                text += (text.empty() ? "" : " ") + part;
        if (text.empty())
            return false;
        segment = with_text(std::move(segment), std::move(text));
        return true;
    }

    // At the edge of a sentence only one word tells, and no more are taken for it than it has.
    static bool stands_between(std::string_view before, std::size_t words, std::string_view after,
                               const Correction& correction)
    {
        if (before != correction.before || after != correction.after || (before.empty() && after.empty()))
            return false;
        return (!before.empty() && !after.empty()) ||
               words <= std::max(text::split_white_space(correction.words.heard).size(),
                                 text::split_white_space(correction.words.corrected).size());
    }

    // It was understood in a third way: what is said at that time and sounds alike, or between the same
    // words.
    std::optional<Place> misheard(const Correction& correction) const
    {
        constexpr std::size_t MOST_WORDS = 4;
        // "Dos" and "tos" sound alike too.
        constexpr std::size_t FEWEST_LETTERS = 5;
        const std::int64_t start = correction.words.start_ns;
        const std::int64_t end = correction.words.end_ns;
        const std::string wanted[] = {spoken::plain_letters(correction.words.heard),
                                      spoken::plain_letters(correction.words.corrected)};
        std::optional<Place> found;
        // The same words beside it tell more than its sound.
        std::pair least_doubt(true, std::numeric_limits<std::int64_t>::max());
        // Of a whole sentence nobody knows which of its words he has written.
        if (wanted[0].empty())
            return found;
        for (std::size_t index = 0; index < transcript.segments.size(); ++index) {
            const TranscriptSegment& segment = transcript.segments[index];
            if (segment.end_ns < start - SAME_PLACE || segment.start_ns > end + SAME_PLACE)
                continue;
            const auto words = spoken::single_words(segment.words);
            const auto said = folded(spoken::texts_of(words));
            for (std::size_t first = 0; first <= said.size(); ++first) {
                std::string letters;
                // Nothing may have been heard there.
                for (std::size_t last = first; last <= std::min(first + MOST_WORDS, said.size()); ++last) {
                    if (last > first)
                        letters += said[last - 1];
                    const std::int64_t begin = last > first ? words[first].start_ns
                                               : first > 0  ? words[first - 1].end_ns
                                                            : std::min(start, segment.start_ns);
                    const std::int64_t until = last > first          ? words[last - 1].end_ns
                                               : first < said.size() ? words[first].start_ns
                                                                     : std::max(end, segment.end_ns);
                    const std::int64_t distance = std::abs(begin - start) + std::abs(until - end);
                    if (std::max(std::abs(begin - start), std::abs(until - end)) > SAME_PLACE)
                        continue;
                    const bool is_between = stands_between(first > 0 ? said[first - 1] : "", last - first,
                                                           last < said.size() ? said[last] : "", correction);
                    const bool sounds_alike = std::ranges::any_of(wanted, [&](const std::string& other) {
                        return other.size() >= FEWEST_LETTERS &&
                               spoken::within_edit_distance(letters, other, other.size() / 2);
                    });
                    const std::pair doubt(!is_between, distance);
                    if ((is_between || sounds_alike) && doubt < least_doubt) {
                        found = Place{index, {first, last}, distance};
                        least_doubt = doubt;
                    }
                }
            }
        }
        return found;
    }

    std::optional<Place> nearest(const std::vector<std::string>& wanted, const Correction& correction) const
    {
        std::optional<Place> found;
        if (wanted.empty())
            return found;
        const std::int64_t start = correction.words.start_ns;
        for (std::size_t index = 0; index < transcript.segments.size(); ++index) {
            const TranscriptSegment& segment = transcript.segments[index];
            if (segment.end_ns < start - FARTHEST || segment.start_ns > start + FARTHEST)
                continue;
            const auto words = spoken::single_words(segment.words);
            const auto said = folded(spoken::texts_of(words));
            for (std::size_t first = 0; first + wanted.size() <= said.size(); ++first) {
                const std::size_t end = first + wanted.size();
                const std::int64_t distance = std::abs(words[first].start_ns - start);
                const bool is_beside_same =
                    (first > 0 && !correction.before.empty() && said[first - 1] == correction.before) ||
                    (end < said.size() && !correction.after.empty() && said[end] == correction.after);
                if (std::equal(wanted.begin(), wanted.end(),
                               said.begin() + static_cast<std::ptrdiff_t>(first)) &&
                    distance <= (is_beside_same ? FARTHEST : SAME_PLACE) &&
                    (!found || distance < found->distance))
                    found = Place{index, {first, end}, distance};
            }
        }
        return found;
    }

    TimecodedTranscript& transcript;
};

void add_lost(TimecodedTranscript& transcript, LostCorrection lost)
{
    if (!transcript.lost)
        transcript.lost.emplace();
    transcript.lost->push_back(std::move(lost));
}

// Whoever has to look at a sentence twice sees it whole.
void keep(const TranscriptSegment& sentence, TimecodedTranscript& anew)
{
    NewText text(anew);
    auto lost = corrections_of(sentence);
    std::erase_if(lost, [&](const Correction& correction) { return text.take(correction); });
    if (lost.size() == 1)
        add_lost(anew, std::move(lost.front().words));
    else if (!lost.empty())
        add_lost(anew, {.id = new_id(),
                        .start_ns = sentence.start_ns,
                        .end_ns = sentence.end_ns,
                        .heard = text::join(spoken::texts_of(sentence.heard.value_or(sentence.words)), " "),
                        .corrected = sentence.text});
}

}

TranscriptSegment with_text(TranscriptSegment segment, std::string text)
{
    if (!segment.heard && !segment.edited && !segment.words.empty())
        segment.heard = segment.words;
    const auto settled = spoken::settled_words(segment);
    segment.settled.reset();
    segment.words = segment.words.empty()
                        ? spread_words(text, {segment.start_ns, segment.end_ns})
                        : spoken::reword(segment.words, segment.heard.value_or(segment.words), text);
    segment.text = std::move(text);
    segment.edited = true;
    if (segment.heard && text::join(spoken::texts_of(*segment.heard), " ") == segment.text) {
        segment.words = *std::exchange(segment.heard, std::nullopt);
        segment.edited = false;
    }
    // What he has decided on before and changes no more stays decided.
    const auto changed = spoken::settled_words(segment);
    std::vector<TimeRange> unchanged;
    for (const Word& word : spoken::single_words(segment.words))
        if (spoken::is_settled(settled, word) && !spoken::is_settled(changed, word))
            unchanged.push_back({word.start_ns, word.end_ns});
    if (!unchanged.empty())
        segment.settled = ranges::merge(std::move(unchanged));
    return segment;
}

void keep_corrections(const TimecodedTranscript& old, TimecodedTranscript& anew)
{
    for (const LostCorrection& lost : old.lost.value_or(std::vector<LostCorrection>()))
        if (!NewText(anew).take({lost, "", ""}))
            add_lost(anew, lost);
    for (const TranscriptSegment& sentence : old.segments)
        if (sentence.edited || sentence.settled)
            keep(sentence, anew);
}

void keep_correction(const TranscriptSegment& sentence, std::string text, TimecodedTranscript& anew)
{
    TranscriptSegment corrected = sentence;
    if (corrected.words.empty())
        corrected.words = spread_words(sentence.text, {sentence.start_ns, sentence.end_ns});
    corrected.heard = std::move(corrected.words);
    corrected.text = std::move(text);
    keep(corrected, anew);
}

}
