#include "media/edls/subtitles.h"

#include "core/error.h"
#include "core/text.h"
#include "domain/spanish/spoken/pauses.h"
#include "domain/spanish/spoken/rewording.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/spoken_words.h"
#include "domain/time_ranges.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/reading.h"
#include "domain/timeline/subtitles.h"

#include <algorithm>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;

bool opens_quote(std::string_view mark)
{
    return mark.starts_with("¡") || mark.starts_with("«") || mark.starts_with("¿") || mark.starts_with("(") ||
           mark.starts_with('"');
}

bool is_sign(std::string_view mark)
{
    return mark == "€" || mark == "°" || mark == "%";
}

// A stop or a closing bracket, but neither "&" nor "<".
bool closes_word(std::string_view mark)
{
    constexpr std::u32string_view CLOSING = U".,;:!?…)]»”’\"'";
    return text::to_characters(mark).find_first_not_of(CLOSING) == std::u32string::npos;
}

// Marks that were recognised as words of their own belong to the word before them.
std::vector<TimedText> with_marks_joined(const std::vector<TimedText>& words)
{
    std::vector<TimedText> joined;
    for (const TimedText& word : words) {
        const std::string_view text = text::trim(word.text);
        if (text.empty())
            continue;
        if (joined.empty() || opens_quote(text) || !(is_sign(text) || closes_word(text))) {
            joined.push_back({std::string(text), word.time, word.session});
            continue;
        }
        if (is_sign(text))
            joined.back().text += "\u00A0";
        joined.back().text += text;
        joined.back().time.end_ns = std::max(joined.back().time.end_ns, word.time.end_ns);
        joined.back().session.end_ns = std::max(joined.back().session.end_ns, word.session.end_ns);
    }
    return joined;
}

std::vector<Word> heard_words(const std::vector<TimedText>& words)
{
    std::vector<Word> heard;
    for (const TimedText& word : words)
        heard.push_back({word.text, word.session.start_ns, word.session.end_ns, {}});
    return heard;
}

class CueMaker
{
public:
    explicit CueMaker(const SubtitleStyle& style)
        : longest(std::max<std::size_t>(style.max_chars_per_line, 8)),
          most_lines(std::max<std::size_t>(style.max_lines, 1))
    {
    }

    std::vector<Cue> make(std::vector<TimedText> words)
    {
        // What was added to a text may lie within the word before it, which is heard to its end.
        for (std::size_t index = 1; index < words.size(); ++index) {
            TimeRange& time = words[index].time;
            time.start_ns = std::max(time.start_ns, words[index - 1].time.end_ns);
            time.end_ns = std::max(time.end_ns, time.start_ns);
        }
        for (std::size_t index = 0; index < words.size(); ++index) {
            const TimedText& word = words[index];
            if (!group.empty() && !fits(word))
                close_before_weak_words();
            group.push_back(word);
            const std::int64_t pause =
                index + 1 < words.size() ? words[index + 1].time.start_ns - word.time.end_ns : 0;
            if (pause > 700 * MILLISECOND || ends_here())
                close();
        }
        if (!group.empty())
            close();
        for (std::size_t index = 0; index + 1 < cues.size(); ++index) {
            TimeRange& time = cues[index].time;
            time.end_ns = std::max(std::min(time.end_ns, cues[index + 1].time.start_ns - 40 * MILLISECOND),
                                   time.start_ns + 200 * MILLISECOND);
        }
        return std::move(cues);
    }

private:
    std::optional<subtitle_script::Lines> lines_of(const std::vector<TimedText>& words) const
    {
        std::vector<std::string_view> texts;
        for (const TimedText& word : words)
            texts.push_back(word.text);
        return subtitle_script::layout_lines(texts, longest, most_lines);
    }

    bool fits(const TimedText& word)
    {
        if (word.time.end_ns - group.front().time.start_ns > 6'000 * MILLISECOND)
            return false;
        group.push_back(word);
        const bool fits = lines_of(group).has_value();
        group.pop_back();
        return fits;
    }

    bool ends_here() const
    {
        const std::string_view last = group.back().text;
        if (last.ends_with("…") || last.ends_with('.') || last.ends_with('!') || last.ends_with('?'))
            return true;
        std::size_t characters = 0;
        for (const TimedText& word : group)
            characters += text::length(word.text) + 1;
        const bool is_half_full = 2 * characters >= longest * most_lines;
        return is_half_full && (last.ends_with(',') || last.ends_with(':') || last.ends_with(';'));
    }

    // Up to two words that lead on go to the next subtitle.
    void close_before_weak_words()
    {
        std::vector<TimedText> next;
        while (group.size() > 2 && next.size() < 2 && spoken::leads_on(group.back().text)) {
            next.insert(next.begin(), std::move(group.back()));
            group.pop_back();
        }
        close();
        group = std::move(next);
    }

    void close()
    {
        auto lines = lines_of(group);
        if (!lines) {
            std::vector<std::string_view> texts;
            for (const TimedText& word : group)
                texts.push_back(word.text);
            lines = {text::join(texts, " ")};
        }
        const std::int64_t start = group.front().time.start_ns;
        cues.push_back({std::move(*lines),
                        {start, std::max(group.back().time.end_ns, start + 900 * MILLISECOND)},
                        heard_words(group)});
        group.clear();
    }

    const std::size_t longest;
    const std::size_t most_lines;
    std::vector<TimedText> group;
    std::vector<Cue> cues;
};

}

std::vector<TimedText> spoken_words(const EditDecisionList& edl, const TimecodedTranscript& transcript)
{
    const auto stretches = timeline::stretches(edl);
    std::vector<TimedText> found;
    for (const TranscriptSegment& segment : transcript.segments)
        for (SpokenWord& word : words_in_piece(stretches, segment))
            found.push_back({std::move(word.text), word.piece, word.session});
    std::ranges::stable_sort(found, {}, [](const TimedText& word) { return word.time.start_ns; });
    return found;
}

std::vector<Word> recorded_words(const TimecodedTranscript& transcript)
{
    std::vector<TimedText> said;
    for (const TranscriptSegment& segment : transcript.segments)
        for (Word& word : timed_words(segment))
            said.push_back({std::move(word.text), {}, {word.start_ns, word.end_ns}});
    return heard_words(with_marks_joined(said));
}

std::vector<Cue> make_cues(const std::vector<TimedText>& words, const SubtitleStyle& style)
{
    return CueMaker(style).make(with_marks_joined(words));
}

namespace
{

TimecodedTranscript as_recognised(TimecodedTranscript transcript)
{
    for (TranscriptSegment& segment : transcript.segments)
        if (segment.heard)
            segment.words = *std::exchange(segment.heard, std::nullopt);
    return transcript;
}

struct Recalled {
    std::vector<Word> heard;
    // Of its written words, those that were heard so.
    std::size_t same = 0;
};

// Of the words that are heard while it is shown, those that it says. Others are its neighbours'.
Recalled recall(const EdlItem& item, const std::vector<TimedText>& spoken)
{
    constexpr std::int64_t AROUND = 250 * MILLISECOND;
    const TimeRange shown = {item.timeline.start_ns - AROUND, item.timeline.end_ns + AROUND};
    std::vector<TimedText> near;
    std::ranges::copy_if(spoken, std::back_inserter(near), [&](const TimedText& word) {
        return ranges::contains(shown, ranges::midpoint(word.time));
    });
    const auto heard = heard_words(near);
    const auto written = timeline::written_words(std::get<SubtitleItem>(item.kind).text);
    Recalled recalled;
    std::size_t first = heard.size();
    std::size_t end = 0;
    for (const spoken::Phrase& phrase : spoken::align(spoken::texts_of(heard), timeline::texts_of(written))) {
        if (phrase.written.size() == 0)
            continue;
        first = std::min(first, phrase.heard.first);
        end = std::max(end, phrase.heard.end);
        if (phrase.heard.size() == 1 && phrase.written.size() == 1 &&
            spoken::plain_letters(heard[phrase.heard.first].text) ==
                spoken::plain_letters(written[phrase.written.first].text))
            ++recalled.same;
    }
    if (recalled.same > 0 && 2 * recalled.same >= written.size())
        recalled.heard = {heard.begin() + static_cast<std::ptrdiff_t>(first),
                          heard.begin() + static_cast<std::ptrdiff_t>(end)};
    return recalled;
}

}

void recall_heard(EditDecisionList& edl, const TimecodedTranscript& transcript)
{
    // It may have been made before the text was corrected, or after.
    const std::vector<TimedText> spoken[] = {with_marks_joined(spoken_words(edl, transcript)),
                                             with_marks_joined(spoken_words(edl, as_recognised(transcript)))};
    for (EdlTrack& track : edl.tracks)
        for (EdlItem& item : track.items) {
            auto* const subtitle = std::get_if<SubtitleItem>(&item.kind);
            if (!subtitle || subtitle->heard)
                continue;
            Recalled now = recall(item, spoken[0]);
            Recalled before = recall(item, spoken[1]);
            Recalled& better = before.same > now.same ? before : now;
            if (!better.heard.empty())
                subtitle->heard = std::move(better.heard);
        }
}

void fill_subtitles(EditDecisionList& edl, const TimecodedTranscript& transcript, const SubtitleStyle& style)
{
    const auto track = std::ranges::find(edl.tracks, EdlTrackKind::SUBTITLES, &EdlTrack::kind);
    if (track == edl.tracks.end())
        throw AppError::invalid_input("La pieza no tiene pista de subtítulos.");
    std::erase_if(track->items, [](const EdlItem& item) {
        return !std::holds_alternative<SubtitleEmphasisItem>(item.kind);
    });
    for (const Cue& cue : make_cues(spoken_words(edl, transcript), style))
        if (cue.time.start_ns < edl.duration_ns)
            track->items.push_back(timeline::new_item(
                {cue.time.start_ns, std::min(cue.time.end_ns, edl.duration_ns)},
                SubtitleItem{.text = text::join({cue.lines.begin(), cue.lines.end()}, "\n"),
                             .heard = cue.heard}));
    timeline::sort_items(*track);
}

}
