#pragma once

#include "domain/spanish/reserves.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>

// The phrases by which spoken Spanish is judged: clips, cuts and the editing assistant all ask here. Texts
// are expected as spoken::plain_sentence gives them, and the tables hold them in that form.
namespace vellamor::spoken
{

using reserves::Phrases;

// Whole words only.
std::size_t count_phrases(std::string_view plain, Phrases phrases);
bool contains_phrase(std::string_view plain, Phrases phrases);
// The first of the table with which the text begins.
std::optional<std::string_view> opening_phrase(std::string_view plain, Phrases phrases);
bool is_one_of(std::string_view folded, Phrases phrases);

using reserves::CONDITIONS;
using reserves::NEGATIONS;
// Of a condition, the single words that carry it.
extern const Phrases CONDITION_WORDS;
// What makes "all" of "some", or "always" of "sometimes", once it is gone. Doubts do so too.
extern const Phrases LIMITS;
extern const Phrases NUMBER_WORDS;
extern const Phrases NUANCE_OPENINGS;
extern const Phrases REFERENCE_OPENINGS;
extern const Phrases CONCLUSION_OPENINGS;
// With which a sentence denies the one before it, and with which it may.
extern const Phrases REFUTATIONS;
extern const Phrases DENIAL_OPENINGS;
// "La gente cree que…": what follows may be the contrary.
extern const Phrases REPORTED_SPEECH;
extern const Phrases RELATIVE_EFFECTS;
extern const Phrases ABSOLUTE_DATA;

// "Es un mito." takes back what was told before it, unless that was a denial itself. So does "Pues eso es
// mentira."
bool refutes(std::string_view plain, std::string_view plain_before);
// "Cómo", and not "como": takes the word as it was written.
bool is_question_word(std::string_view word);
bool has_digit(std::string_view text);
// Whether a sentence only says of whom or of what the next ones speak: "En los mayores la cosa cambia."
bool announces(std::string_view plain);
// "Llama al 911", "marca el ciento doce": whatever the number is where the speaker lives.
bool tells_whom_to_call(std::string_view plain);
// "Id a urgencias", and whom to call.
bool sends_for_help(std::string_view plain);
// "Si tomas anticoagulantes", "y no si tenéis úlcera".
bool concerns_some(std::string_view plain);
// Whether a sentence says what to be careful with, or when to ask for help.
bool warns(std::string_view plain);
// A number that tells of a risk or a share: "el 30 %", "tres de cada diez". Takes the text as it stands.
bool tells_quantity(std::string_view text, std::string_view plain);

}
