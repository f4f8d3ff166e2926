#include "core/spoken/overlap.h"

#include "core/spoken_text.h"

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

std::vector<std::string> telling_words(std::string_view text)
{
    auto words = folded_words(text);
    std::erase_if(words, is_stop_word);
    return words;
}

}

double share_said_in(std::string_view text, std::string_view other)
{
    const auto words = telling_words(text);
    const auto others = telling_words(other);
    const auto found = std::ranges::count_if(words, [&](const std::string& word) {
        return std::ranges::any_of(others,
                                   [&](const std::string& said) { return similar_words(word, said); });
    });
    return words.empty() ? 0 : static_cast<double>(found) / static_cast<double>(words.size());
}

}
