#pragma once

#include <cstdint>
#include <set>
#include <string_view>

// The everyday words by which Spanish speaks of health, and what they are called in English abstracts. Words
// are folded.
namespace vellamor::claims
{

using Meanings = std::set<std::uint16_t>;

// Empty for a word that the table doesn't know. One of up to four letters is meant as it stands, or in the
// plural: "sal" is no part of "salud".
Meanings meanings_of(std::string_view spanish_word);

// Of a body, a complaint, a treatment or a habit, but not of people and places.
bool is_about_health(std::string_view spanish_word);
// The same without parts of the body, which many matters have in common.
bool is_health_matter(std::string_view spanish_word);

// Of a text in either language, which has blanks around its words, and of the same words each once.
Meanings meanings_in(std::string_view text, std::string_view words);

}
