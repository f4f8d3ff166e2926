#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

// The phrases by which spoken Spanish is judged: clips, cuts and the editing assistant all ask here. Texts
// are expected as spoken::normalize gives them, and the tables hold them in that form.
namespace vellamor::spoken
{

using Phrases = std::span<const std::string_view>;

// Whole words only.
std::size_t count_phrases(std::string_view normalized, Phrases phrases);
bool contains_phrase(std::string_view normalized, Phrases phrases);
// The first of the table with which the text begins.
std::optional<std::string_view> opening_phrase(std::string_view normalized, Phrases phrases);
bool is_one_of(std::string_view folded, Phrases phrases);

extern const Phrases NEGATIONS;
extern const Phrases CONDITIONS;
// Of a condition, the single words that carry it.
extern const Phrases CONDITION_WORDS;
extern const Phrases NUMBER_WORDS;
extern const Phrases NUANCE_OPENINGS;
extern const Phrases REFERENCE_OPENINGS;
extern const Phrases CONCLUSION_OPENINGS;
extern const Phrases RELATIVE_EFFECTS;
extern const Phrases ABSOLUTE_DATA;

bool has_digit(std::string_view text);
// A number that tells of a risk or a share: "el 30 %", "tres de cada diez". Takes the text as it stands.
bool tells_quantity(std::string_view text, std::string_view normalized);

}
