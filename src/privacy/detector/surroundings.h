#pragma once

#include "core/pattern.h"

#include <span>

// What stands around a match decides what it means. Widths are bytes; a character that the edge would cut is
// taken whole.
namespace vellamor::privacy
{

std::string_view before(std::string_view text, std::size_t position, std::size_t width);
std::string_view after(std::string_view text, std::size_t position, std::size_t width);
std::string lower_before(std::string_view text, std::size_t position, std::size_t width);
std::string lower_after(std::string_view text, std::size_t position, std::size_t width);

// The matches of a slow pattern that can only stand within so many bytes before and after those of a quick
// one.
std::vector<Match> find_around(std::string_view text, const Pattern& pattern, const std::vector<Match>& marks,
                               std::size_t width_before, std::size_t width_after);

// The byte there, or 0 outside the text.
char byte_before(std::string_view text, std::size_t position);
char byte_at(std::string_view text, std::size_t position);

// Or of any other character beyond ASCII.
inline bool is_letter_byte(char byte)
{
    return (byte & 0x80) != 0 || ('a' <= (byte | 0x20) && (byte | 0x20) <= 'z');
}

bool touches_digit(std::string_view text, const Span& span);
bool contains_any(std::string_view text, std::span<const std::string_view> words);

// "vecino de Alcalá", "vivimos en la calle…", "Domicilio: …"
bool is_home(std::string_view text, const Span& place);

// Decimal ASCII digits that fit the number; anything else is none.
std::optional<std::uint32_t> to_number(std::string_view digits);

}
