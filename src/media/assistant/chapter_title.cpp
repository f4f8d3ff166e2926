#include "core/text.h"
#include "domain/records/transcripts.h"
#include "domain/spanish/spoken/fillers.h"
#include "domain/spanish/spoken/pauses.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "media/assistant/rule_proposals.h"

#include <algorithm>

namespace vellamor::media
{

namespace
{

constexpr std::string_view OPENINGS[] = {"en este video vamos a hablar de",
                                         "en este video vamos a ver",
                                         "hoy vamos a hablar de",
                                         "hoy hablamos de",
                                         "hoy vamos a ver",
                                         "ahora vamos a hablar de",
                                         "vamos a hablar ahora de",
                                         "vamos a hablar de",
                                         "vamos a empezar por",
                                         "vamos a empezar con",
                                         "vamos a pasar a",
                                         "vamos a ver",
                                         "vamos con",
                                         "os voy a hablar de",
                                         "te voy a hablar de",
                                         "voy a hablar de",
                                         "quiero hablar de",
                                         "quiero hablaros de",
                                         "hablemos ahora de",
                                         "hablemos de",
                                         "pasemos a",
                                         "por otro lado",
                                         "por otra parte",
                                         "dicho esto",
                                         "en este video",
                                         "ademas",
                                         "entonces",
                                         "ahora bien",
                                         "ahora",
                                         "pero",
                                         "y"};
using Words = std::vector<std::string_view>;

std::size_t fillers_at_start(const Words& words)
{
    // They are found by the pauses between them, too: here there are none.
    constexpr std::int64_t WORD = 300'000'000;
    TimecodedTranscript spoken;
    TranscriptSegment& segment = spoken.segments.emplace_back();
    for (const std::string_view word : words) {
        const auto start = static_cast<std::int64_t>(segment.words.size()) * WORD;
        segment.words.push_back({std::string(word), start, start + WORD, {}});
    }
    std::int64_t end = 0;
    for (const CutSuggestion& filler : spoken::find_fillers(spoken)) {
        if (filler.range.start_ns != end)
            break;
        end = filler.range.end_ns;
    }
    return static_cast<std::size_t>(end / WORD);
}

std::size_t opening_at_start(const Words& words)
{
    std::vector<std::string> folded;
    for (const std::string_view word : words)
        folded.push_back(spoken::plain_letters(word));
    for (const std::string_view opening : OPENINGS) {
        const auto phrase = text::split(opening, ' ');
        if (phrase.size() <= folded.size() && std::equal(phrase.begin(), phrase.end(), folded.begin()))
            return phrase.size();
    }
    return 0;
}

// What fits into a title, up to the first mark that ends a thought.
Words first_words(const Words& words)
{
    constexpr std::size_t LONGEST = 47;
    Words taken;
    std::size_t length = 0;
    for (const std::string_view word : words) {
        length += text::length(word) + (taken.empty() ? 0 : 1);
        if (!taken.empty() && length > LONGEST)
            break;
        taken.push_back(word);
        if (taken.size() >= 4 && std::string_view(",.:;?!").find(word.back()) != std::string_view::npos)
            break;
    }
    return taken;
}

bool ends_weakly(std::string_view word, bool was_shortened)
{
    return spoken::leads_on(word) ||
           (was_shortened && std::ranges::all_of(spoken::plain_letters(word), [](char character) {
                return text::is_digit(static_cast<unsigned char>(character));
            }));
}

std::string without_marks_around(std::string_view title)
{
    const auto drop_end = [&](std::initializer_list<std::string_view> marks) {
        for (bool dropped = true; dropped;) {
            dropped = false;
            for (const std::string_view mark : marks)
                if (title.ends_with(mark)) {
                    title.remove_suffix(mark.size());
                    dropped = true;
                }
        }
    };
    drop_end({",", ".", ":", ";", "…"});
    while (title.starts_with("¿") || title.starts_with("¡"))
        title.remove_prefix(std::string_view("¿").size());
    drop_end({"?", "!"});
    return std::string(title);
}

}

std::string chapter_title(std::string_view sentence)
{
    Words words = text::split_white_space(sentence);
    while (true) {
        std::size_t dropped = fillers_at_start(words);
        if (dropped == 0)
            dropped = opening_at_start(words);
        if (dropped == 0 || words.size() < dropped + 2)
            break;
        words.erase(words.begin(), words.begin() + static_cast<std::ptrdiff_t>(dropped));
    }
    Words taken = first_words(words);
    const bool was_shortened = taken.size() < words.size();
    while (taken.size() >= 3 && ends_weakly(taken.back(), was_shortened))
        taken.pop_back();
    const std::string title = without_marks_around(text::join(taken, " "));
    const std::string_view first = text::first_characters(title, 1);
    return text::upper(first) + title.substr(first.size());
}

}
