/*
 * Finds out which texts say the words of another one, letting similar spellings pass for the same.
 * The constructor files every telling word under its length, with the indices of the texts that
 * hold it. Both public questions then use texts_with: shares counts the words found for each text,
 * unsaid_words keeps those found in none.
 */
#include "domain/spanish/spoken/overlap.h"

#include "core/text.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

std::vector<std::string> telling_words(std::string_view text)
{
    auto words = plain_words(text);
    std::erase_if(words, is_stop_word);
    return words;
}

}

SaidTexts::SaidTexts(const std::vector<std::string_view>& texts) : count(texts.size())
{
    for (std::size_t index = 0; index < texts.size(); ++index)
        for (const std::string& word : telling_words(texts[index])) {
            const std::size_t length = text::length(word);
            if (words.size() <= length)
                words.resize(length + 1);
            // Texts are read in rising order, so a look at the last index is enough to list a text
            // once, even if it repeats the word.
            auto& with_word = words[length][word];
            if (with_word.empty() || with_word.back() != index)
                with_word.push_back(index);
        }
}

std::vector<double> SaidTexts::shares(std::string_view text) const
{
    const auto telling = telling_words(text);
    std::vector<double> shares(count);
    for (const std::string& word : telling)
        for (const std::size_t index : texts_with(word))
            ++shares[index];
    // With two of four telling words found, a text gets 0.5.
    for (double& share : shares)
        share = telling.empty() ? 0 : share / static_cast<double>(telling.size());
    return shares;
}

std::vector<std::string> SaidTexts::unsaid_words(std::string_view text) const
{
    auto unsaid = telling_words(text);
    std::erase_if(unsaid, [&](const std::string& word) { return !texts_with(word).empty(); });
    return unsaid;
}

std::vector<std::size_t> SaidTexts::texts_with(std::string_view word) const
{
    constexpr std::size_t MOST_DIFFERENCE = 2;
    const std::size_t own_length = text::length(word);
    std::vector<std::size_t> found;
    // The lengths are unsigned, so the lower end stops at 0. A word of five letters is compared
    // with those of three to seven.
    for (std::size_t length = own_length - std::min(own_length, MOST_DIFFERENCE);
         length < std::min(words.size(), own_length + MOST_DIFFERENCE + 1); ++length)
        for (const auto& [said, texts] : words[length])
            if (similar_words(word, said))
                found.insert(found.end(), texts.begin(), texts.end());
    // Two similar words can lead to one text, which shares must count once, or it could exceed 1.
    std::ranges::sort(found);
    found.erase(std::ranges::unique(found).begin(), found.end());
    return found;
}

}
