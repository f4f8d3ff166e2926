#include "privacy/detector/surroundings.h"

#include "core/text.h"

#include <algorithm>
#include <charconv>

namespace vellamor::privacy
{

namespace
{

bool continues_character(char byte)
{
    return (static_cast<unsigned char>(byte) & 0xC0) == 0x80;
}

}

std::string_view before(std::string_view text, std::size_t position, std::size_t width)
{
    std::size_t start = position - std::min(position, width);
    while (start > 0 && continues_character(text[start]))
        --start;
    return text.substr(start, position - start);
}

std::string_view after(std::string_view text, std::size_t position, std::size_t width)
{
    std::size_t end = std::min(text.size(), position + width);
    while (end < text.size() && continues_character(text[end]))
        ++end;
    return text.substr(position, end - position);
}

std::vector<Match> find_around(std::string_view text, const Pattern& pattern, const std::vector<Match>& marks,
                               std::size_t width_before, std::size_t width_after)
{
    std::vector<Match> found;
    for (std::size_t mark = 0; mark < marks.size();) {
        // From a blank on, so that no part of a word seems to be one.
        std::string_view window = before(text, marks[mark][0].start, width_before);
        if (window.size() < marks[mark][0].start)
            window.remove_prefix(std::min(window.find_first_of(" \n"), window.size()));
        const std::size_t start = marks[mark][0].start - window.size();
        // The first mark is always within reach, though a parted character makes its window wider.
        std::size_t end = marks[mark][0].start;
        for (; mark < marks.size() && marks[mark][0].start <= end + width_before; ++mark)
            end = marks[mark][0].end + after(text, marks[mark][0].end, width_after).size();
        for (Match& match : pattern.find_all(text.substr(start, end - start))) {
            for (Span& span : match)
                span = {span.start + start, span.end + start};
            found.push_back(match);
        }
    }
    return found;
}

std::string lower_before(std::string_view text, std::size_t position, std::size_t width)
{
    return text::lower(before(text, position, width));
}

std::string lower_after(std::string_view text, std::size_t position, std::size_t width)
{
    return text::lower(after(text, position, width));
}

char byte_before(std::string_view text, std::size_t position)
{
    return position > 0 ? text[position - 1] : '\0';
}

char byte_at(std::string_view text, std::size_t position)
{
    return position < text.size() ? text[position] : '\0';
}

bool touches_digit(std::string_view text, const Span& span)
{
    return text::is_digit(byte_before(text, span.start)) || text::is_digit(byte_at(text, span.end));
}

bool contains_any(std::string_view text, std::span<const std::string_view> words)
{
    return std::ranges::any_of(
        words, [&](std::string_view word) { return text.find(word) != std::string_view::npos; });
}

bool is_home(std::string_view text, const Span& place)
{
    static const Pattern home(R"( (?i) \b (?: (?: vecin[oa] | natural | procedente | oriund[oa] ) \s de
        | (?: nacid[oa] | viv(?: e | o | en | imos | ía ) | resid\p{L}* | domiciliad[oa] ) \s en (?: \s (?: la
            | el ) )?
        | domicilio (?: \s? : )? | (?: recogida | direcci[oó]n | dir\. | señas )
        (?: \s \p{L}+ ){0,3} \s? : ) \s $ )");
    return home.occurs_in(before(text, place.start, 32));
}

std::optional<std::uint32_t> to_number(std::string_view digits)
{
    std::uint32_t number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (error != std::errc() || end != digits.data() + digits.size())
        return std::nullopt;
    return number;
}

}
