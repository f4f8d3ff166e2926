#pragma once

#include <string_view>

// Fonts whose letters are none: what was typed as "m" is read as "µ".
namespace vellamor::editorial
{

enum class FontKind {
    LETTERS,
    // Greek letters and signs, as in "125 µg" and "≥ 65".
    SYMBOLS,
    // Arrows, ticks and telephones.
    PICTURES,
};

FontKind kind_of_font(std::string_view name);

// Stands for what has no other character.
inline constexpr char32_t UNKNOWN_SYMBOL = U'□';

// What the Symbol font shows for a code from 0x00 to 0xFF.
char32_t shown_symbol(char32_t code);

// Where such fonts have their characters when they are told apart from letters: 0xF0 and the code.
constexpr bool is_private_symbol(char32_t character)
{
    return character >= 0xF000 && character <= 0xF0FF;
}

}
