#include "analysis/speech/corrections.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/spanish/spoken/rewording.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/spoken_words.h"

#include <algorithm>
#include <cstdlib>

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
        : heard(spoken::single_words(*sentence.heard)), heard_texts(spoken::texts_of(heard)),
          written(text::split_white_space(sentence.text))
    {
    }

    std::vector<Correction> find() const
    {
        std::vector<Correction> found;
        std::optional<spoken::Phrase> changed;
        const auto close = [&] {
            if (changed)
                found.push_back(correction(*std::exchange(changed, std::nullopt)));
        };
        for (const spoken::Phrase& phrase : spoken::align(heard_texts, written)) {
            if (text_of(heard_texts, phrase.heard) == text_of(written, phrase.written)) {
                close();
            } else if (changed) {
                changed->heard.end = phrase.heard.end;
                changed->written.end = phrase.written.end;
            } else {
                changed = phrase;
            }
        }
        close();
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

    const std::vector<Word> heard;
    const std::vector<std::string_view> heard_texts;
    const std::vector<std::string_view> written;
};

std::vector<Correction> corrections_of(const TranscriptSegment& sentence)
{
    if (sentence.heard && !sentence.heard->empty())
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
        const auto old = nearest(folded(correction.words.heard), correction);
        const auto anew = nearest(folded(correction.words.corrected), correction);
        // It was understood well this time.
        if (anew && (!old || std::pair(anew->distance, old->words.size()) <
                                 std::pair(old->distance, anew->words.size())))
            return true;
        if (!old)
            return false;
        TranscriptSegment& segment = transcript.segments[old->segment];
        const auto words = spoken::single_words(segment.words);
        const auto texts = spoken::texts_of(words);
        std::string text;
        for (const std::string& part : {text_of(texts, {0, old->words.first}), correction.words.corrected,
                                        text_of(texts, {old->words.end, texts.size()})})
            if (!part.empty())
                text += (text.empty() ? "" : " ") + part;
        if (text.empty())
            return false;
        segment = with_text(std::move(segment), std::move(text));
        return true;
    }

private:
    struct Place {
        std::size_t segment = 0;
        spoken::WordSpan words;
        std::int64_t distance = 0;
    };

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
                        .heard = text::join(spoken::texts_of(*sentence.heard), " "),
                        .corrected = sentence.text});
}

}

TranscriptSegment with_text(TranscriptSegment segment, std::string text)
{
    if (!segment.heard && !segment.edited && !segment.words.empty())
        segment.heard = segment.words;
    segment.words = segment.words.empty()
                        ? spread_words(text, {segment.start_ns, segment.end_ns})
                        : spoken::reword(segment.words, segment.heard.value_or(segment.words), text);
    segment.text = std::move(text);
    segment.edited = true;
    if (segment.heard && text::join(spoken::texts_of(*segment.heard), " ") == segment.text) {
        segment.words = *std::exchange(segment.heard, std::nullopt);
        segment.edited = false;
    }
    return segment;
}

void keep_corrections(const TimecodedTranscript& old, TimecodedTranscript& anew)
{
    for (const LostCorrection& lost : old.lost.value_or(std::vector<LostCorrection>()))
        if (!NewText(anew).take({lost, "", ""}))
            add_lost(anew, lost);
    for (const TranscriptSegment& sentence : old.segments)
        if (sentence.edited)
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
