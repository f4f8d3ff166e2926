#include "domain/subtitle_script/line_layout.h"

#include "core/text.h"
#include "domain/spanish/spoken/pauses.h"

#include <algorithm>

namespace vellamor::subtitle_script
{

namespace
{

constexpr std::size_t MOST_WRAPPED = 6;

std::string join(const std::vector<std::string_view>& words, std::size_t first, std::size_t last)
{
    return text::join({words.begin() + static_cast<std::ptrdiff_t>(first),
                       words.begin() + static_cast<std::ptrdiff_t>(last)},
                      " ");
}

bool ends_with_pause(std::string_view line)
{
    return line.ends_with("…") ||
           (!line.empty() && std::string_view(",:;.!?").find(line.back()) != std::string_view::npos);
}

std::optional<Lines> two_lines(const std::vector<std::string_view>& words, std::size_t longest)
{
    std::optional<Lines> best;
    std::ptrdiff_t best_score = 0;
    for (std::size_t split = 1; split < words.size(); ++split) {
        Lines lines = {join(words, 0, split), join(words, split, words.size())};
        const auto first = static_cast<std::ptrdiff_t>(text::length(lines[0]));
        const auto second = static_cast<std::ptrdiff_t>(text::length(lines[1]));
        if (std::max(first, second) > static_cast<std::ptrdiff_t>(longest))
            continue;
        const std::ptrdiff_t score = std::max(first, second) - std::min(first, second) +
                                     (spoken::leads_on(words[split - 1]) ? 12 : 0) -
                                     (ends_with_pause(lines[0]) ? 6 : 0);
        if (!best || score < best_score) {
            best = std::move(lines);
            best_score = score;
        }
    }
    return best;
}

// A word that is longer than a line goes on in the next.
Lines with_broken_words(const std::vector<std::string_view>& words, std::size_t longest)
{
    Lines lines;
    for (std::string_view word : words) {
        if (!lines.empty() && text::length(lines.back()) + 1 + text::length(word) <= longest) {
            lines.back().append(" ").append(word);
            continue;
        }
        const bool is_address = word.find_first_of("/@.") < word.size() - 1;
        while (text::length(word) > longest) {
            const auto part = text::first_characters(word, is_address ? longest : longest - 1);
            lines.push_back(std::string(part) + (is_address ? "" : "-"));
            word.remove_prefix(part.size());
        }
        lines.emplace_back(word);
    }
    return lines;
}

}

std::optional<Lines> layout_lines(const std::vector<std::string_view>& words, std::size_t longest,
                                  std::size_t most)
{
    if (words.empty())
        return Lines();
    if (std::string line = join(words, 0, words.size()); text::length(line) <= longest)
        return Lines{std::move(line)};
    if (most <= 1)
        return {};
    if (most == 2)
        return two_lines(words, longest);
    Lines lines;
    std::size_t length = 0;
    for (const std::string_view word : words) {
        const std::size_t word_length = text::length(word);
        if (lines.empty() || length + 1 + word_length > longest) {
            lines.emplace_back(word);
            length = word_length;
        } else {
            lines.back().append(" ").append(word);
            length += 1 + word_length;
        }
        if (length > longest || lines.size() > most)
            return {};
    }
    return lines;
}

std::string wrap(std::string_view text, std::size_t longest)
{
    std::vector<std::string> wrapped;
    for (const std::string_view paragraph : text::split(text, '\n')) {
        const auto words = text::split_white_space(paragraph);
        auto lines = layout_lines(words, longest, MOST_WRAPPED);
        if (!lines)
            lines = with_broken_words(words, longest);
        wrapped.insert(wrapped.end(), lines->begin(), lines->end());
    }
    return text::join({wrapped.begin(), wrapped.end()}, "\n");
}

}
