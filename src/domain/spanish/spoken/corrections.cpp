/*
 * Finds what differs between a heard text and a written one, carries such changes over to titles,
 * and tells which times of a sentence are decided. changed_phrases is the base: rewritten_in,
 * rewritten_title and settled_words use its spans, which are places in the two word lists it was
 * given. It compares words with their capitals and marks, while a place in a title is looked for
 * with are_same_words, which leaves out capitals and outer marks. in_place_of then words what goes
 * there. is_settled looks up a word in the list that settled_words has made.
 */
#include "domain/spanish/spoken/corrections.h"

#include "core/text.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/time_ranges.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

std::string text_of(const std::vector<std::string_view>& words, const WordSpan& span)
{
    return text::join({words.begin() + static_cast<std::ptrdiff_t>(span.first),
                       words.begin() + static_cast<std::ptrdiff_t>(span.end)},
                      " ");
}

// "¿", "Cura" and "?".
struct MarkedWords {
    std::string_view before;
    std::string_view words;
    std::string_view after;
};

// The parts are views into the text, cut by pointer distance, so the text must outlive them. A
// text without words goes into the first part as a whole.
MarkedWords parted(std::string_view text)
{
    const auto words = text::words(text);
    if (words.empty())
        return {.before = text, .words = {}, .after = {}};
    const auto first = static_cast<std::size_t>(words.front().data() - text.data());
    const auto end = static_cast<std::size_t>(words.back().data() - text.data()) + words.back().size();
    return {text.substr(0, first), text.substr(first, end - first), text.substr(end)};
}

bool has_capital(std::string_view words)
{
    // A character, not a byte: "É" takes more than one. A digit is its own lower case and so
    // counts as no capital.
    const std::string_view letter = text::first_characters(words, 1);
    return text::lower(letter) != letter;
}

// "No" stands everywhere.
bool is_found_again(const std::vector<std::string_view>& words, const WordSpan& span)
{
    // One telling word is enough. An empty span has none, so rewritten_in widens a mere insertion
    // too.
    for (std::size_t word = span.first; word < span.end; ++word)
        if (const std::string folded = plain_letters(words[word]); !folded.empty() && !is_stop_word(folded))
            return true;
    return false;
}

}

std::string in_place_of(std::string_view written, std::string_view heard, std::string_view now)
{
    const MarkedWords old = parted(heard);
    const MarkedWords there = parted(written);
    const MarkedWords anew = parted(now);
    const std::string_view letter = text::first_characters(anew.words, 1);
    // Heard "cura", written "Cura." and now "ayuda" give "Ayuda.": the capital and the full stop
    // weren't heard, so they stay. Marks that are still as heard give way to the new ones.
    const bool is_raised = has_capital(there.words) && !has_capital(old.words);
    return fmt::format("{}{}{}{}", there.before == old.before ? anew.before : there.before,
                       is_raised ? text::upper(letter) : std::string(letter),
                       anew.words.substr(letter.size()), there.after == old.after ? anew.after : there.after);
}

bool are_same_words(std::string_view one, std::string_view other)
{
    // Marks between two words still count. Two texts without words are the same.
    return text::lower(parted(one).words) == text::lower(parted(other).words);
}

std::vector<Phrase> changed_phrases(const std::vector<std::string_view>& heard,
                                    const std::vector<std::string_view>& written)
{
    std::vector<Phrase> changed;
    bool goes_on = false;
    for (const Phrase& phrase : align(heard, written)) {
        const bool is_same = text_of(heard, phrase.heard) == text_of(written, phrase.written);
        // Changed phrases in a row become one by moving its ends on, which needs them in order:
        // 1–2 and 2–3 become 1–3. An unchanged phrase between them keeps them apart.
        if (!is_same && goes_on) {
            changed.back().heard.end = phrase.heard.end;
            changed.back().written.end = phrase.written.end;
        } else if (!is_same) {
            changed.push_back(phrase);
        }
        goes_on = !is_same;
    }
    return changed;
}

std::vector<Rewritten> rewritten_in(std::string_view before, std::string_view now)
{
    const auto old = text::split_white_space(before);
    const auto anew = text::split_white_space(now);
    std::vector<Rewritten> found;
    for (Phrase phrase : changed_phrases(old, anew)) {
        // Both sides grow by one word at a time, to the right if both have one there, else to the
        // left. If "no ayuda mucho" has become "ayuda mucho", "no" alone is too common, so "no
        // ayuda" becomes "ayuda".
        while (!is_found_again(old, phrase.heard)) {
            const bool has_before = phrase.heard.first > 0 && phrase.written.first > 0;
            const bool has_after = phrase.heard.end < old.size() && phrase.written.end < anew.size();
            if (!has_before && !has_after)
                break;
            if (has_after) {
                ++phrase.heard.end;
                ++phrase.written.end;
            } else {
                --phrase.heard.first;
                --phrase.written.first;
            }
        }
        // An empty "before" would match at each place in with_rewritten, which would go on
        // inserting without end.
        if (phrase.heard.size() > 0)
            found.push_back({text_of(old, phrase.heard), text_of(anew, phrase.written)});
    }
    return found;
}

namespace
{

// Wherever they stand in it.
std::string with_rewritten(std::string_view title, const std::vector<Rewritten>& changes)
{
    std::vector<std::string> words;
    for (const std::string_view word : text::split_white_space(title))
        words.emplace_back(word);
    for (const auto& [before, now] : changes) {
        const std::size_t size = text::split_white_space(before).size();
        for (std::size_t first = 0; first + size <= words.size(); ++first) {
            const std::vector<std::string_view> there(words.begin() + static_cast<std::ptrdiff_t>(first),
                                                      words.begin() +
                                                          static_cast<std::ptrdiff_t>(first + size));
            const std::string written = text::join(there, " ");
            if (!are_same_words(written, before))
                continue;
            std::string changed = in_place_of(written, before, now);
            words.erase(words.begin() + static_cast<std::ptrdiff_t>(first),
                        words.begin() + static_cast<std::ptrdiff_t>(first + size));
            // Several new words go in as one element, so a later change of a single word isn't
            // found inside them.
            if (!text::trim(changed).empty())
                words.insert(words.begin() + static_cast<std::ptrdiff_t>(first), std::move(changed));
        }
    }
    return text::join({words.begin(), words.end()}, " ");
}

}

std::string rewritten_title(std::string_view title, std::string_view before, std::string_view now)
{
    const auto words = text::split_white_space(title);
    const auto old = text::split_white_space(before);
    const auto anew = text::split_white_space(now);
    // Once the title is found as an unbroken run in the old sentence, changes go by place instead
    // of by wording.
    const auto place = std::ranges::search(old, words, are_same_words);
    if (words.empty() || place.empty()) {
        auto changes = rewritten_in(before, now);
        // Here a change is found by its words alone. If they stand in the old sentence a second
        // time, nothing tells which of them the title took, so the change is dropped.
        std::erase_if(changes, [&](const Rewritten& change) {
            const auto phrase = text::split_white_space(change.before);
            const auto first = std::ranges::search(old, phrase, are_same_words);
            return !std::ranges::search(first.end(), old.end(), phrase.begin(), phrase.end(), are_same_words)
                        .empty();
        });
        return with_rewritten(title, changes);
    }
    const auto start = static_cast<std::size_t>(place.begin() - old.begin());
    const std::size_t end = start + words.size();
    std::vector<std::string> result;
    std::size_t next = start;
    // Copies from the title, not from the sentence, so that its own capitals and marks stay.
    const auto keep_until = [&](std::size_t word) {
        for (; next < word; ++next)
            result.emplace_back(words[next - start]);
    };
    for (const Phrase& phrase : changed_phrases(old, anew)) {
        const std::size_t first = std::max(phrase.heard.first, start);
        const std::size_t last = std::min(phrase.heard.end, end);
        // An insertion starts where it ends, so it is passed over at either edge of the title and
        // kept inside it.
        if (phrase.heard.first >= end || phrase.heard.end <= start)
            continue;
        keep_until(first);
        // A title with start 2 and end 5 and a phrase 4–6 give first 4 and last 5: title words 0
        // and 1 are kept, and word 2 gives way to the whole new phrase, though the old one reaches
        // beyond the title.
        const std::string written = text_of(words, {first - start, last - start});
        std::string changed = in_place_of(written, text_of(old, phrase.heard), text_of(anew, phrase.written));
        if (!text::trim(changed).empty())
            result.push_back(std::move(changed));
        next = last;
    }
    keep_until(end);
    return text::join({result.begin(), result.end()}, " ");
}

std::vector<Settled> settled_words(const TranscriptSegment& sentence)
{
    std::vector<Settled> settled;
    for (const TimeRange& time : sentence.settled.value_or(std::vector<TimeRange>()))
        settled.push_back({.time = time, .is_as_heard = true});
    // What was left as heard counts without an edit too. If an edit has no heard words to compare
    // with, one range for the whole sentence replaces the list.
    if (!sentence.edited)
        return settled;
    // Of an older one nobody knows what was heard.
    if (!sentence.heard || sentence.heard->empty() || sentence.words.empty())
        return {{.time = {sentence.start_ns, sentence.end_ns + 1}}};
    const auto heard = single_words(*sentence.heard);
    const auto written = single_words(sentence.words);
    for (const Phrase& phrase : changed_phrases(texts_of(heard), texts_of(written))) {
        std::vector<Word> words(heard.begin() + static_cast<std::ptrdiff_t>(phrase.heard.first),
                                heard.begin() + static_cast<std::ptrdiff_t>(phrase.heard.end));
        words.insert(words.end(), written.begin() + static_cast<std::ptrdiff_t>(phrase.written.first),
                     written.begin() + static_cast<std::ptrdiff_t>(phrase.written.end));
        // A changed phrase has words on at least one side, or its texts would be equal, so min and
        // max have something to read. The list isn't in order of time: heard words at 100–200 and
        // written ones at 150–250 give 100–250.
        settled.push_back({.time = {std::ranges::min(words, {}, &Word::start_ns).start_ns,
                                    std::ranges::max(words, {}, &Word::end_ns).end_ns},
                           .is_added = phrase.heard.size() == 0});
    }
    return settled;
}

bool is_settled(const std::vector<Settled>& settled, const Word& word)
{
    // A word that merely reaches into a settled time isn't settled: 100–200 has its middle at 150,
    // outside 160–300.
    const std::int64_t middle = ranges::midpoint({word.start_ns, word.end_ns});
    return std::ranges::any_of(settled,
                               [&](const Settled& words) { return ranges::contains(words.time, middle); });
}

}
