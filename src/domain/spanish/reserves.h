#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

// What keeps a sentence from saying something outright: its doubts, denials and conditions, for all who judge
// Spanish. They are written as spoken::plain_sentence writes a text, in small letters without accents.
namespace vellamor::reserves
{

using Phrases = std::span<const std::string_view>;

// By how little is said for sure, the least first.
enum class Doubt {
    // It may be so: "quizá", "probablemente"
    GUESS,
    // It isn't known: "no está claro"
    UNKNOWN,
    // It can happen: "puede", "se asocia"
    POSSIBLE,
    // It is so of some, or at times: "algunos", "a veces"
    SOME,
    // It mostly is so, or roughly: "suele", "casi"
    MOSTLY,
};

// From guesses up to and including those.
Phrases doubts(Doubt last);

// Those that doubt where they stand, in a sentence of such words. "Ya puede volver" allows, and "se parece a"
// compares.
std::vector<std::string_view> find_doubts(const std::vector<std::string>& words, Doubt last);

// Single words that deny. "Apenas" and "es mentira" deny in another way; who looks for them names them.
extern const Phrases NEGATIONS;

// They say when the rest holds. Of whom it holds ("en niños"), each reader asks by himself.
extern const Phrases CONDITIONS;

}
