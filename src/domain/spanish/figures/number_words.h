#pragma once

#include "domain/spanish/figures/figures.h"

// Numbers as people write them, in digits or in words. Words are expected as spoken::plain_letters gives
// them.
namespace vellamor
{

enum class TextLanguage { SPANISH, ENGLISH };

// A word, a number in digits, or a sign.
struct FigureToken {
    std::string word;
    std::size_t start = 0;
    std::size_t end = 0;
    std::optional<Figure> figure;
};

std::vector<FigureToken> figure_tokens(std::string_view text, TextLanguage language);

struct ReadNumber {
    double value = 0;
    // The half of its last digit: what it may have been rounded by.
    double rounding = 0;
    // How many tokens it takes.
    std::size_t length = 0;
    bool in_words = false;
};

// "3,5", "treinta y cinco", "dos mil", "1,2 millones". An article is a number only if it says so: "uno".
std::optional<ReadNumber> number_at(const std::vector<FigureToken>& tokens, std::size_t at,
                                    TextLanguage language);

}
