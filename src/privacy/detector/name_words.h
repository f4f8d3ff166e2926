#pragma once

#include "core/pattern.h"

#include <vector>

namespace vellamor::privacy
{

// What the word lists say of a word.
struct KnownWord {
    bool is_given_name : 1 = false;
    bool is_surname : 1 = false;
    // A name that is an everyday word or a place as well: "Rosa", "Dolores", "Torres". It needs company.
    bool is_everyday : 1 = false;
    // What no name begins or goes on with: "Hospital", "Edad", "Según".
    bool is_no_name : 1 = false;
    // An everyday word, whatever else it is: "Sin", "Consulta", but also "Pilar".
    bool is_ordinary : 1 = false;

    bool is_name() const { return is_given_name || is_surname; }

    bool is_sure_name() const { return is_name() && !is_everyday; }
};

KnownWord known_word(std::string_view word);

// "sobreactuaba", "contestarlas", "Decidle": forms of words that the list of ordinary ones lacks.
bool is_inflected(std::string_view folded);

// Whom everybody knows by this name: scientists of the past, athletes, writers.
bool is_public_person(std::string_view name);

// A word that may belong to a name: "García", "GARCÍA", "J".
struct NameWord {
    // SMALL: "carmen" and "garcía", as people write in a hurry.
    enum class Shape : std::uint8_t { CAPITALISED, CAPITALS, INITIAL, SMALL };
    // What stands between it and the one before.
    enum class Link : std::uint8_t {
        NONE,
        BLANK,
        // "de la", "van", whatever the case.
        PARTICLE,
        // "y", "i"
        AND,
        COMMA,
        LINE,
        // Two cells of a table.
        CELL,
    };

    Span span;
    Shape shape{};
    Link link{};
    KnownWord known;
};

// All of a text, in order.
std::vector<NameWord> name_words(std::string_view text);

}
