#include "domain/subtitle_script/emphasis.h"

#include "core/text.h"
#include "domain/spanish/spoken/spoken_text.h"
#include "domain/subtitle_script/writing.h"
#include "domain/time_ranges.h"
#include "domain/timeline/reading.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::subtitle_script
{

std::vector<Phrase> folded_phrases(const std::vector<std::string>& phrases)
{
    std::vector<Phrase> folded;
    for (const std::string& phrase : phrases)
        if (Phrase words = spoken::plain_words(phrase); !words.empty())
            folded.push_back(std::move(words));
    return folded;
}

std::vector<Phrase> emphasised_phrases(const EditDecisionList& edl, const TimeRange& subtitle)
{
    std::vector<Phrase> phrases;
    for (const auto& [track, item, emphasis] : timeline::items<SubtitleEmphasisItem>(edl))
        if (ranges::overlap(item.timeline, subtitle))
            std::ranges::move(folded_phrases(emphasis.words), std::back_inserter(phrases));
    return phrases;
}

std::string emphasise(std::string_view text, const std::vector<Phrase>& phrases, std::string_view color)
{
    struct Word {
        std::string_view text;
        std::size_t line;
        bool marked = false;
    };

    std::vector<Word> words;
    // Those that a phrase can name. A "%" that stands alone is passed over, and marked with its neighbours.
    std::vector<std::size_t> places;
    std::vector<std::string> folded;
    const auto lines = text::split(text, '\n');
    for (std::size_t line = 0; line < lines.size(); ++line)
        for (const std::string_view word : text::split(lines[line], ' ')) {
            if (word.empty())
                continue;
            if (std::string fold = spoken::plain_letters(word); !fold.empty()) {
                places.push_back(words.size());
                folded.push_back(std::move(fold));
            }
            words.push_back({word, line});
        }
    for (const Phrase& phrase : phrases)
        for (auto from = folded.begin();; ++from) {
            from = std::search(from, folded.end(), phrase.begin(), phrase.end());
            if (from == folded.end())
                break;
            const auto first = static_cast<std::size_t>(from - folded.begin());
            for (std::size_t word = places[first]; word <= places[first + phrase.size() - 1]; ++word)
                words[word].marked = true;
        }

    std::string script;
    for (std::size_t index = 0; index < words.size(); ++index) {
        const Word& word = words[index];
        const bool begins_line = index == 0 || words[index - 1].line != word.line;
        const bool ends_line = index + 1 == words.size() || words[index + 1].line != word.line;
        if (index > 0)
            script += begins_line ? "\\N" : " ";
        if (word.marked && (begins_line || !words[index - 1].marked))
            script += fmt::format("{{\\1c{}&\\b1}}", inline_color(color));
        script += escape(word.text);
        if (word.marked && (ends_line || !words[index + 1].marked))
            script += "{\\r}";
    }
    return script;
}

}
