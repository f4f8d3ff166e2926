#pragma once

#include "core/pattern.h"

// The words of an address, one by one, with what each may be.
namespace vellamor::privacy
{

// What a word may be in an address. One may be several things.
enum AddressRole : std::uint16_t {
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
};

struct AddressToken {
    enum class Kind { WORD, NUMBER, ORDINAL_SIGN, MARK, LINE_END };

    Kind kind{};
    Span span;
    char mark = 0;
    bool is_capitalised = false;
    std::uint16_t roles = 0;
};

std::vector<AddressToken> read_address_tokens(std::string_view text);

}
