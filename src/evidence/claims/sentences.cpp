/*
 * Decides when two sentences are the same, or near enough to share evidence. sentence_key gives
 * the strict answer, while ComparedSentence takes a sentence apart once and compares the parts.
 * Different numbers, negations or opposite words part two sentences before their likeness counts
 * for anything.
 */
#include "evidence/claims/sentences.h"

#include "core/text.h"
#include "domain/spanish/figures/figures.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <fmt/format.h>

#include <algorithm>

namespace vellamor::evidence
{

namespace
{

bool is_number_word(std::string_view folded)
{
    constexpr std::string_view SHORT_NUMBERS[] = {"once", "doce", "trece", "mil", "cero"};
    return spoken::is_number(folded) || spoken::is_one_of(folded, spoken::NUMBER_WORDS) ||
           spoken::is_one_of(folded, SHORT_NUMBERS);
}

}

std::string sentence_key(std::string_view text)
{
    const std::string small = text::lower(text::without_marks(text));
    return text::join(text::split_white_space(small), " ");
}

ComparedSentence::ComparedSentence(std::string_view text)
    : in_order(spoken::plain_words(text)), words(words_of_title(text))
{
    for (const Figure& figure : find_figures(text, false))
        numbers.push_back(fmt::format("{}{}", figure.value, figure.percent ? "%" : ""));
    // Words with digits are left out of the numbers here, because find_figures has dealt with
    // figures above. The lists are compared as they stand, so the order of the numbers matters
    // too.
    for (std::string& word : spoken::plain_words(text))
        if (word.find_first_of("0123456789") == word.npos && is_number_word(word))
            numbers.push_back(std::move(word));
        else if (spoken::is_one_of(word, spoken::NEGATIONS))
            negations.push_back(std::move(word));
}

float ComparedSentence::likeness(const ComparedSentence& other) const
{
    constexpr float LEAST = 0.8F;
    if (numbers != other.numbers || negations != other.negations)
        return 0;
    const float share = similarity(words, other.words);
    return share < LEAST || contradicts(other) ? 0 : share;
}

bool ComparedSentence::is_reworded(const ComparedSentence& other) const
{
    constexpr std::ptrdiff_t MOST_CHANGED = 2;
    constexpr std::ptrdiff_t LEAST_KEPT = 3;
    if (numbers != other.numbers || negations != other.negations || contradicts(other))
        return false;
    // Counts the words kept at the beginning, then those at the end. The second search stops where
    // the first one did, so that no word counts twice. For "a b c d" against "a x c d" that is 1 +
    // 2 = 3 kept and 4 - 3 = 1 changed, which passes; two changes far apart leave too few kept.
    const auto first = std::ranges::mismatch(in_order, other.in_order);
    const auto last = std::mismatch(in_order.rbegin(), std::reverse_iterator(first.in1),
                                    other.in_order.rbegin(), std::reverse_iterator(first.in2));
    const std::ptrdiff_t kept = (first.in1 - in_order.begin()) + (last.first - in_order.rbegin());
    return kept >= LEAST_KEPT &&
           std::max(std::ssize(in_order), std::ssize(other.in_order)) - kept <= MOST_CHANGED;
}

bool ComparedSentence::contradicts(const ComparedSentence& other) const
{
    std::vector<std::string_view> own;
    std::vector<std::string_view> others;
    // set_difference needs both word lists sorted. Words that both sentences have drop out, so an
    // opposite counts only between words that one of them lacks.
    std::ranges::set_difference(words, other.words, std::back_inserter(own));
    std::ranges::set_difference(other.words, words, std::back_inserter(others));
    return std::ranges::any_of(own, [&](std::string_view word) {
        return std::ranges::any_of(
            others, [&](std::string_view against) { return spoken::are_opposites(word, against); });
    });
}

}
