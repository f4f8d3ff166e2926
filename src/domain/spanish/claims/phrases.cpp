/*
 * Folds text to small letters without accents and looks for phrases in the folded form.
 * FoldedSentence folds its sentence once, on construction, and notes where each word begins;
 * contains then searches the whole text, while has only tries those beginnings. Phrases have to be
 * folded the same way beforehand, since nothing here folds them.
 */
#include "domain/spanish/claims/phrases.h"

#include "core/text.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstring>

namespace vellamor::claims
{

std::string lower_without_marks(std::string_view text)
{
    // As English is, and what was folded before.
    if (std::ranges::all_of(text, [](char byte) { return static_cast<unsigned char>(byte) < 0x80; })) {
        std::string small(text);
        for (char& letter : small)
            if (letter >= 'A' && letter <= 'Z')
                letter = static_cast<char>(letter + ('a' - 'A'));
        return small;
    }
    return text::lower(text::without_marks(text::visible(text)));
}

std::string only_words(std::string_view folded)
{
    // The blanks at both ends let a phrase like " dolor " match the first and the last word too.
    // Each mark is replaced by a blank of its own and none are merged: "dolor, fiebre" becomes "
    // dolor  fiebre ", with two blanks inside.
    std::string words = fmt::format(" {} ", folded);
    std::ranges::replace_if(
        words, [](char character) { return !text::is_plain_letter_or_digit(character); }, ' ');
    return words;
}

bool occurs_in(std::string_view text, std::string_view phrase)
{
    return memmem(text.data(), text.size(), phrase.data(), phrase.size()) != nullptr;
}

// Phrases are written with plain blanks, and "100 %" seldom is.
FoldedSentence::FoldedSentence(std::string_view sentence)
    : text(fmt::format(" {} ", text::join(text::split_white_space(lower_without_marks(sentence)), " ")))
{
    // Offsets rather than views, so that they still fit when the object is copied or moved and its
    // text with it.
    for (const std::string_view word : text::words(text))
        starts.push_back(static_cast<std::size_t>(word.data() - text.data()));
}

bool FoldedSentence::contains(Phrases phrases) const
{
    return std::ranges::any_of(phrases,
                               [&](std::string_view phrase) { return text.find(phrase) != text.npos; });
}

bool FoldedSentence::has(Phrases phrases) const
{
    return std::ranges::any_of(phrases, [&](std::string_view phrase) {
        return std::ranges::any_of(starts, [&](std::size_t start) {
            const std::string_view rest = std::string_view(text).substr(start);
            if (!phrase.ends_with(' '))
                return rest.starts_with(phrase);
            // A whole word may have a comma behind it.
            const std::size_t length = phrase.size() - 1;
            return rest.starts_with(phrase.substr(0, length)) &&
                   (rest.size() == length || !text::is_plain_letter_or_digit(rest[length]));
        });
    });
}

}
