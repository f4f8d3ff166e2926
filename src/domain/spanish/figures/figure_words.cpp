/*
 * Splits a text into tokens once and answers questions about them by index, with word lookups
 * going through operator[], so that callers may look past either end.
 */
#include "domain/spanish/figures/figure_words.h"

namespace vellamor
{

// Only a view of the text is kept, so its string must outlive this object.
FigureWords::FigureWords(std::string_view text, TextLanguage language)
    : text(text), language(language), tokens(figure_tokens(text, language))
{
}

std::string_view FigureWords::operator[](std::size_t at) const
{
    return at < tokens.size() ? std::string_view(tokens[at].word) : std::string_view();
}

std::string_view FigureWords::before(std::size_t at, std::size_t distance) const
{
    // Without this check the unsigned index would wrap below zero.
    return at >= distance ? (*this)[at - distance] : std::string_view();
}

std::optional<ReadNumber> FigureWords::number(std::size_t at) const
{
    return number_at(tokens, at, language);
}

std::optional<Unit> FigureWords::unit(std::size_t at) const
{
    return unit_at({(*this)[at], (*this)[at + 1]});
}

bool FigureWords::is_year(std::size_t at) const
{
    // A unit behind the number means that it measures something and is no year.
    return at < tokens.size() && tokens[at].figure && vellamor::is_year(*tokens[at].figure) && !unit(at + 1);
}

std::optional<Unit> FigureWords::people_near(std::size_t at) const
{
    // Looks at three words at most, and gives up at one of two bytes or fewer, which includes the
    // empty word behind the end.
    for (std::size_t next = at; next < at + 3 && (*this)[next].size() > 2; ++next)
        if (is_people((*this)[next]))
            return Unit{UnitKind::PEOPLE, "persona"};
        else if (is_one_of((*this)[next], FEW_PASSED))
            break;
    return std::nullopt;
}

}
