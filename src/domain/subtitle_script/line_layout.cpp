#include "domain/subtitle_script/line_layout.h"

#include "core/text.h"

#include <algorithm>
#include <set>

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
                                     (is_weak_word(words[split - 1]) ? 12 : 0) -
                                     (ends_with_pause(lines[0]) ? 6 : 0);
        if (!best || score < best_score) {
            best = std::move(lines);
            best_score = score;
        }
    }
    return best;
}

}

bool is_weak_word(std::string_view word)
{
    static const std::set<std::string, std::less<>> weak = {
        "a",  "al",  "ante", "con", "de",   "del",  "desde", "e",   "el", "en",  "la", "las",
        "lo", "los", "mi",   "ni",  "o",    "para", "por",   "que", "se", "sin", "su", "sus",
        "tu", "u",   "un",   "una", "unas", "unos", "y",     "no",  "es", "más", "muy"};
    return weak.contains(text::lower(text::join(text::words(word), "")));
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
        if (auto lines = layout_lines(text::split_white_space(paragraph), longest, MOST_WRAPPED))
            wrapped.insert(wrapped.end(), lines->begin(), lines->end());
        else
            wrapped.emplace_back(paragraph);
    }
    return text::join({wrapped.begin(), wrapped.end()}, "\n");
}

}
