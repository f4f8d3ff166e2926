#pragma once

#include "core/pattern.h"

#include <algorithm>

// The words of an address, one by one, with what each may be.
namespace vellamor::privacy
{

// What a word may be in an address. One may be several things.
enum AddressRole : std::uint32_t {
    STREET = 1,
    // Mostly no street: "me cuesta dormir", "en el camino". It needs a name with a capital letter.
    PERHAPS_STREET = 2,
    // "portal", "lote"
    UNIT = 4,
    // "izquierda"
    SIDE = 8,
    // "tercero"
    ORDINAL = 16,
    // "catorce"
    NUMERAL = 32,
    // "bajo", "ático": a floor without a number
    LONE_FLOOR = 64,
    PARTICLE = 128,
    // "casi", "esquina"
    CROSSING = 256,
    // "norte", "bis"
    SUFFIX = 512,
    // "metros", "cuadras"
    DISTANCE = 1024,
    // "frente", "detrás"
    BESIDE = 2048,
    // "Dr.", "Sta."
    SHORT_TITLE = 4096,
    // "casa", "caserío", "azotea"
    DWELLING = 8192,
    // "vive", "duerme"
    LIVING = 16384,
    // "encima", "pasando"
    NEAR = 32768,
    // With what something else begins where no comma parts it: "ella", "pero"
    ELSE = 65536,
};

struct AddressToken {
    enum class Kind { WORD, NUMBER, ORDINAL_SIGN, MARK, LINE_END };

    Kind kind{};
    Span span;
    char mark = 0;
    bool is_capitalised = false;
    std::uint32_t roles = 0;
};

std::vector<AddressToken> read_address_tokens(std::string_view text);

// What those who read them ask. Behind the last one there are line ends only.
class AddressWords
{
public:
    AddressWords(std::string_view text, const std::vector<AddressToken>& tokens) : text(text), tokens(tokens)
    {
    }

protected:
    const AddressToken& token(std::size_t at) const
    {
        static constexpr AddressToken NONE{.kind = AddressToken::Kind::LINE_END};
        return at < tokens.size() ? tokens[at] : NONE;
    }

    bool is_mark(std::size_t at, char mark) const
    {
        return token(at).kind == AddressToken::Kind::MARK && token(at).mark == mark;
    }

    bool has_role(std::size_t at, int roles) const { return (token(at).roles & roles) != 0; }

    bool is_word(std::size_t at, std::string_view word) const
    {
        const Span& span = token(at).span;
        return span.size() == word.size() && (text[span.start] | 0x20) == (word[0] | 0x20) &&
               is_same(span, word);
    }

    bool is_one_of(std::size_t at, std::initializer_list<std::string_view> words) const
    {
        return std::ranges::any_of(words, [&](std::string_view word) { return is_word(at, word); });
    }

    std::size_t past(std::size_t at, char mark) const { return is_mark(at, mark) ? at + 1 : at; }

    const std::string_view text;
    const std::vector<AddressToken>& tokens;

private:
    // Whatever its capitals
    bool is_same(const Span& span, std::string_view word) const;
};

}
