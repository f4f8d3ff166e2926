#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

// What counts as a word, a sentence, a syllable and a phrase in written Spanish. Every figure that the
// program tells of a text depends on these rules. Places count the characters of the text as it was given;
// the end is exclusive.
namespace vellamor::prose
{

// Small letters, without the accents that Spanish vowels have: "Árbol" becomes "arbol". What else has a mark
// keeps it, as "ñ" does.
std::string lower_plain_vowels(std::string_view text);

// A list of terms or short texts, as somebody typed it. Blank ones go, and those that say the same as one
// before them.
void clean_list(std::vector<std::string>& texts);

// Letters and digits. "3,5", "1.000.000" and "l'hospital" are one word each, "COVID-19" is two.
std::vector<std::string_view> words(std::string_view text);

struct Place {
    std::size_t start = 0;
    std::size_t end = 0;

    bool operator==(const Place&) const = default;
};

struct Sentence {
    std::string text;
    Place place;
};

// A line always ends one; the stop of "Dr.", "EE. UU." or "3.5" never does, nor does a mark inside an
// address. The number of a list's item belongs to it, and that of a note to what it stands behind.
std::vector<Sentence> sentences(std::string_view text);

// The same, as parts of the text of which claims are made. What goes on in small letters behind a stop is
// said anew, since it is claimed by itself, and the number of a list's item is left out. Confirmations are
// stored with these texts.
std::vector<std::string_view> statements(std::string_view text);

// At least one in every word that has a letter; each digit counts as one.
std::size_t syllables(std::string_view word);

// A text in which many phrases are looked up. Only whole words are found, in whatever case and with or
// without accents.
class PhraseSearch
{
public:
    explicit PhraseSearch(std::string_view text);

    // In the order of the text; none overlaps another.
    std::vector<Place> find(std::string_view phrase) const;
    std::string excerpt(const Place& place) const;

private:
    std::u32string characters;
    // For each folded character the place of its original. Empty where they are the same.
    std::vector<std::size_t> origins;
    std::u32string folded;
};

}
