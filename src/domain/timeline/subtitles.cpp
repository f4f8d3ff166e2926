#include "domain/timeline/subtitles.h"

#include "core/id.h"
#include "core/text.h"
#include "domain/spanish/spoken/rewording.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"

#include <algorithm>

namespace vellamor::timeline
{

namespace
{

// Words that are new to what was heard go with those beside them.
std::vector<spoken::Phrase> heard_phrases(const std::vector<Word>& heard,
                                          const std::vector<WrittenWord>& written)
{
    std::vector<spoken::Phrase> phrases;
    std::size_t first_written = 0;
    for (const spoken::Phrase& phrase : spoken::align(spoken::texts_of(heard), texts_of(written))) {
        if (phrase.heard.size() > 0) {
            phrases.push_back({phrase.heard, {first_written, phrase.written.end}});
            first_written = phrase.written.end;
        } else if (!phrases.empty()) {
            phrases.back().written.end = first_written = phrase.written.end;
        }
    }
    return phrases;
}

class Following
{
public:
    Following(const EdlItem& subtitle, const std::vector<Stretch>& speech,
              const std::vector<Passage>& passages, const EdlItem* before)
        : subtitle(subtitle), before(before), content(std::get<SubtitleItem>(subtitle.kind)),
          heard(*content.heard), speech(speech), passages(passages), written(written_words(content.text))
    {
        std::ranges::transform(heard, std::back_inserter(places),
                               [this](const Word& word) { return place_of(word); });
    }

    // Whether all of it goes one way.
    std::optional<Passage> only_passage() const
    {
        const std::size_t first = passage_at(subtitle.timeline.start_ns);
        const auto is_there = [&](std::int64_t place) { return passage_at(place) == first; };
        const bool is_one = is_there(subtitle.timeline.end_ns - 1) && std::ranges::all_of(places, is_there);
        return is_one ? std::optional(passages[first]) : std::nullopt;
    }

    std::vector<EdlItem> parts()
    {
        const auto phrases = heard_phrases(heard, written);
        for (const spoken::Phrase& phrase : phrases)
            add(phrase, phrase.heard.first == 0, phrase.heard.end == heard.size());
        mend_text();
        std::vector<EdlItem> items;
        for (const Part& part : found)
            if (!part.written.empty())
                items.push_back(item_of(part, items.empty() ? subtitle.id : new_id()));
        return items;
    }

private:
    struct Part {
        std::vector<std::size_t> heard;
        std::vector<std::size_t> written;
        bool has_first = false;
        bool has_last = false;
        bool is_unsure = false;
    };

    // The middle of the word, where the piece plays it. Of several places the nearest counts.
    std::int64_t place_of(const Word& word) const
    {
        const std::int64_t middle = ranges::midpoint({word.start_ns, word.end_ns});
        const auto& [start, end] = subtitle.timeline;
        std::int64_t place = ranges::midpoint(subtitle.timeline);
        std::optional<std::int64_t> least;
        for (const Stretch& stretch : speech) {
            if (!ranges::contains(stretch.source, middle))
                continue;
            const std::int64_t at = middle - stretch.source.start_ns + stretch.timeline.start_ns;
            const std::int64_t distance = std::max({start - at, at - end, std::int64_t{0}});
            if (!least || distance < *least) {
                least = distance;
                place = at;
            }
        }
        return place;
    }

    std::size_t passage_at(std::int64_t time) const
    {
        const auto found = std::ranges::find_if(
            passages, [&](const Passage& passage) { return time < passage.range.end_ns; });
        return static_cast<std::size_t>(std::min(found, passages.end() - 1) - passages.begin());
    }

    bool follows_at_once(std::size_t passage, std::size_t next) const
    {
        if (passage == next)
            return true;
        const auto between = std::span(passages).subspan(passage + 1, next - passage - 1);
        return passages[passage].range.end_ns + *passages[passage].by ==
                   passages[next].range.start_ns + *passages[next].by &&
               std::ranges::none_of(between, [](const Passage& passage) { return passage.by.has_value(); });
    }

    void add(const spoken::Phrase& phrase, bool is_first, bool is_last)
    {
        std::vector<std::size_t> left;
        for (std::size_t word = phrase.heard.first; word < phrase.heard.end; ++word)
            if (passages[passage_at(places[word])].by)
                left.push_back(word);
        if (left.empty())
            return;
        const std::size_t passage = passage_at(places[left.front()]);
        const bool goes_on = !found.empty() && passage >= passage_at(places[found.back().heard.back()]) &&
                             follows_at_once(passage_at(places[found.back().heard.back()]), passage);
        if (!goes_on)
            found.emplace_back();
        Part& part = found.back();
        part.has_first = part.has_first || is_first;
        part.has_last = is_last;
        part.is_unsure = part.is_unsure || left.size() < phrase.heard.size();
        part.heard.insert(part.heard.end(), left.begin(), left.end());
        for (std::size_t word = phrase.written.first; word < phrase.written.end; ++word)
            part.written.push_back(word);
    }

    // The rest begins with a capital letter and has its last mark, if the whole had them.
    void mend_text()
    {
        std::vector<Word> words;
        for (const WrittenWord& word : written)
            words.push_back({word.text, 0, 0, {}});
        std::vector<bool> is_kept(words.size());
        std::vector<std::size_t> kept;
        for (const Part& part : found)
            for (const std::size_t word : part.written) {
                is_kept[word] = true;
                kept.push_back(word);
            }
        if (kept.empty() || kept.size() == words.size())
            return;
        const std::string rest = spoken::text_of_rest(
            words, [&](const Word& word) { return is_kept[static_cast<std::size_t>(&word - words.data())]; });
        auto mended = written_words(rest);
        if (mended.size() != kept.size())
            return;
        // The capital of a name that is gone began no sentence.
        if (std::string& first = written[kept.front()].text;
            goes_on_from_before() && text::lower(first) == text::lower(mended.front().text))
            mended.front().text = first;
        for (std::size_t index = 0; index < kept.size(); ++index)
            written[kept[index]].text = mended[index].text;
    }

    bool goes_on_from_before() const
    {
        const auto* const earlier = before ? std::get_if<SubtitleItem>(&before->kind) : nullptr;
        return earlier && !spoken::ends_sentence(earlier->text);
    }

    EdlItem item_of(const Part& part, std::string id) const
    {
        SubtitleItem kept = content;
        std::vector<WrittenWord> words;
        for (const std::size_t word : part.written)
            words.push_back(written[word]);
        if (words.size() < written.size())
            kept.text = in_lines(words, longest_line(content.text));
        kept.heard->clear();
        for (const std::size_t word : part.heard)
            kept.heard->push_back(heard[word]);
        if (part.is_unsure)
            kept.needs_manual_review = true;
        EdlItem item = subtitle;
        item.id = std::move(id);
        item.timeline = time_of(part);
        item.kind = std::move(kept);
        return item;
    }

    // Whoever has moved an edge of the subtitle finds it there, as far as its words go along.
    TimeRange time_of(const Part& part) const
    {
        const auto said = [&](std::size_t word) -> TimeRange {
            const std::int64_t half = ranges::length({heard[word].start_ns, heard[word].end_ns}) / 2;
            return {places[word] - half, places[word] + half};
        };
        const Passage& first = passages[passage_at(places[part.heard.front()])];
        const std::int64_t start =
            part.has_first ? subtitle.timeline.start_ns : said(part.heard.front()).start_ns;
        const std::size_t last = passage_at(places[part.heard.back()]);
        const std::int64_t end =
            part.has_last
                ? end_after(last)
                : std::min(said(part.heard.back()).end_ns, passages[last].range.end_ns) + *passages[last].by;
        const TimeRange shown = {std::max(start, first.range.start_ns) + *first.by, end};
        if (shown.start_ns < shown.end_ns)
            return shown;
        return {said(part.heard.front()).start_ns + *first.by,
                said(part.heard.back()).end_ns + *passages[last].by};
    }

    // Where the end of the subtitle comes to lie, if what follows its last word does so still.
    std::int64_t end_after(std::size_t passage) const
    {
        const std::size_t last = passage_at(subtitle.timeline.end_ns - 1);
        for (std::size_t next = passage + 1; next <= last; ++next)
            if (passages[next].by && follows_at_once(passage, next))
                passage = next;
        return std::min(subtitle.timeline.end_ns, passages[passage].range.end_ns) + *passages[passage].by;
    }

    const EdlItem& subtitle;
    const EdlItem* const before;
    const SubtitleItem& content;
    const std::vector<Word>& heard;
    const std::vector<Stretch>& speech;
    const std::vector<Passage>& passages;
    std::vector<WrittenWord> written;
    std::vector<std::int64_t> places;
    std::vector<Part> found;
};

}

std::vector<WrittenWord> written_words(std::string_view text)
{
    const auto belongs = [](char32_t character) {
        return character >= 0x80 || !text::is_white_space(character);
    };
    std::vector<WrittenWord> words;
    std::size_t line = 0;
    for (const std::string_view written : text::split(text, '\n')) {
        for (const std::string_view word : text::runs_of(written, belongs))
            words.push_back({std::string(word), line});
        ++line;
    }
    return words;
}

std::vector<std::string_view> texts_of(const std::vector<WrittenWord>& words)
{
    std::vector<std::string_view> texts;
    for (const WrittenWord& word : words)
        texts.emplace_back(word.text);
    return texts;
}

std::string in_lines(const std::vector<WrittenWord>& words)
{
    std::string text;
    for (std::size_t index = 0; index < words.size(); ++index) {
        if (index > 0)
            text += words[index].line == words[index - 1].line ? ' ' : '\n';
        text += words[index].text;
    }
    return text;
}

std::string in_lines(const std::vector<WrittenWord>& words, std::size_t longest)
{
    const auto texts = texts_of(words);
    std::string text = text::join(texts, " ");
    if (text::length(text) <= longest)
        return text;
    // Two lines about equally long.
    std::size_t best = longest + 1;
    for (auto next = texts.begin() + 1; next < texts.end(); ++next) {
        const std::string first = text::join({texts.begin(), next}, " ");
        const std::string second = text::join({next, texts.end()}, " ");
        if (const std::size_t length = std::max(text::length(first), text::length(second)); length < best) {
            best = length;
            text = first + "\n" + second;
        }
    }
    return best <= longest ? text : in_lines(words);
}

std::size_t longest_line(std::string_view text)
{
    std::size_t longest = 0;
    for (const std::string_view line : text::split(text, '\n'))
        longest = std::max(longest, text::length(line));
    return longest;
}

std::optional<std::vector<EdlItem>> follow_speech(const EdlItem& subtitle, const std::vector<Stretch>& speech,
                                                  const std::vector<Passage>& passages, const EdlItem* before)
{
    const auto* content = std::get_if<SubtitleItem>(&subtitle.kind);
    if (!content || !content->heard || content->heard->empty())
        return {};
    Following following(subtitle, speech, passages, before);
    const auto only = following.only_passage();
    if (!only)
        return following.parts();
    if (!only->by)
        return std::vector<EdlItem>();
    EdlItem moved = subtitle;
    moved.timeline.start_ns += *only->by;
    moved.timeline.end_ns += *only->by;
    return std::vector<EdlItem>{std::move(moved)};
}

}
