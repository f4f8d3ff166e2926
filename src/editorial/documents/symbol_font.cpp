#include "editorial/documents/symbol_font.h"

#include <algorithm>

namespace vellamor::editorial
{

namespace
{

// For the codes from 0x20 on, and for those from 0xA0 on. A blank stands for the parts of large brackets,
// which mean nothing alone.
constexpr std::u32string_view SYMBOLS =
    U" !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_ αβχδεφγηιϕκλµνοπθρστυϖωξψζ{|}∼";
constexpr std::u32string_view MORE_SYMBOLS =
    U"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…  ↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊〈®©™∑";
static_assert(SYMBOLS.size() == 0x7F - 0x20);
static_assert(MORE_SYMBOLS.size() == 0xE6 - 0xA0);

}

FontKind kind_of_font(std::string_view name)
{
    const auto is_one_of = [&](std::initializer_list<std::string_view> beginnings) {
        return std::ranges::any_of(beginnings,
                                   [&](std::string_view start) { return name.starts_with(start); });
    };
    // "Segoe UI Symbol" and "Symbola" have Unicode's own places.
    if (name == "Symbol" || is_one_of({"Symbol ", "SymbolMT", "SymbolPS", "Standard Symbols"}))
        return FontKind::SYMBOLS;
    if (name == "Wingdings")
        return FontKind::ARROWS;
    return is_one_of({"Wingdings", "Webdings", "MT Extra", "Marlett", "ZapfDingbats", "Monotype Sorts"})
               ? FontKind::PICTURES
               : FontKind::LETTERS;
}

static char32_t shown_arrow(char32_t code)
{
    constexpr std::pair<char32_t, char32_t> ARROWS[] = {{0xDF, U'←'}, {0xE0, U'→'}, {0xE1, U'↑'},
                                                        {0xE2, U'↓'}, {0xEF, U'⇐'}, {0xF0, U'⇒'},
                                                        {0xFB, U'✗'}, {0xFC, U'✓'}};
    const auto found = std::ranges::find(ARROWS, code, &std::pair<char32_t, char32_t>::first);
    return found == std::end(ARROWS) ? UNKNOWN_SYMBOL : found->second;
}

char32_t shown_symbol(char32_t code, FontKind font)
{
    if (font != FontKind::SYMBOLS)
        return font == FontKind::ARROWS ? shown_arrow(code) : UNKNOWN_SYMBOL;
    const char32_t found = code >= 0x20 && code < 0x20 + SYMBOLS.size()        ? SYMBOLS[code - 0x20]
                           : code >= 0xA0 && code < 0xA0 + MORE_SYMBOLS.size() ? MORE_SYMBOLS[code - 0xA0]
                                                                               : U' ';
    return found == U' ' && code != 0x20 ? UNKNOWN_SYMBOL : found;
}

}
