#pragma once

#include <string_view>

// Fonts whose letters are none: what was typed as "m" is read as "µ". The page reads them in the same way
// when somebody pastes them (ui/src/features/writing/symbolFont.ts; symbol_cases.json holds both to it).
namespace vellamor::editorial
{

enum class FontKind {
    LETTERS,
    // Greek letters and signs, as in "125 µg" and "≥ 65".
    SYMBOLS,
    // Those of them that matter have a character: "10 mg → 20 mg".
    ARROWS,
    // Ticks and telephones.
    PICTURES,
};

FontKind kind_of_font(std::string_view name);

// Stands for what has no other character.
inline constexpr char32_t UNKNOWN_SYMBOL = U'□';

// What such a font shows for a code from 0x00 to 0xFF.
char32_t shown_symbol(char32_t code, FontKind font);

// Where such fonts have their characters when they are told apart from letters: 0xF0 and the code.
constexpr bool is_private_symbol(char32_t character)
{
    return character >= 0xF000 && character <= 0xF0FF;
}

}
