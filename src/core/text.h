#pragma once

#include <charconv>
#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Text is UTF-8; a character is a Unicode code point.
//
// Texts are compared in several forms on purpose: stored keys and thresholds depend on each. The function
// that makes one stands beside its use, and a text in such a form is called folded:
//
//                                 "¿COVID-19, año 2.0?"        "São Tomé"
//   prose::lower_plain_vowels     "¿covid-19, año 2.0?"        "são tome"
//   claims::lower_without_marks   "¿covid-19, ano 2.0?"        "sao tome"
//   claims::only_words, of that   "   covid 19  ano 2 0  "     " sao tome "
//   privacy::plain_latin          "¿covid-19, ano 2.0?"        "são tome"
//   library::lower_words          "covid 19 año 2 0"           "são tome"
//   spoken::plain_sentence        "covid19 ano 20"             "são tome"
//   spoken::plain_letters         "covid19ano20"               "sãotome"
//
// Phrases are looked for by
//
//   text::has_phrase           whole words of a text whose words are parted by one blank
//   prose::PhraseSearch        whole words of a text as it was written, and where they stand
//   claims::FoldedSentence     beginnings of words, or any part of the sentence
//   evidence::InterestSearch   short names as whole words or plurals, long ones within words too
namespace vellamor::text
{

bool is_white_space(char32_t character);
bool is_letter(char32_t character);
bool is_upper_case(char32_t character);
// A letter, digit or other number: what words are made of.
bool is_word_character(char32_t character);
// An accent that is a character of its own, behind its letter.
bool is_mark(char32_t character);

// Of a digit or sign, the one that stands higher: "10" with a raised "9" is 10⁹, and never 109.
char32_t raised(char32_t character);

// These know ASCII only.
constexpr bool is_digit(char32_t character)
{
    return character >= U'0' && character <= U'9';
}

constexpr bool is_plain_letter_or_digit(char character)
{
    return (character >= '0' && character <= '9') || (character >= 'A' && character <= 'Z') ||
           (character >= 'a' && character <= 'z');
}

// Not empty, and nothing but letters, digits and the given marks.
bool is_plain_name(std::string_view text, std::string_view marks);

// Bad bytes come out as U+FFFD.
std::u32string to_characters(std::string_view text);
std::string from_characters(std::u32string_view characters);
std::string valid_utf8(std::string_view bytes);

std::size_t length(std::string_view text);
std::string_view first_characters(std::string_view text, std::size_t count);
// U+0000 when there is none.
char32_t first_character(std::string_view text);

std::string_view trim(std::string_view text);
std::vector<std::string_view> split_white_space(std::string_view text);
std::vector<std::string_view> split(std::string_view text, char separator);
std::string join(const std::vector<std::string_view>& parts, std::string_view separator);
// Whether the phrase stands in the text as whole words. Both have one blank between their words.
bool has_phrase(std::string_view text, std::string_view phrase);
// Runs of word characters.
std::vector<std::string_view> words(std::string_view text);
std::vector<std::string_view> runs_of(std::string_view text, const std::function<bool(char32_t)>& belongs);

std::string lower(std::string_view text);
std::string upper(std::string_view text);
// Canonical decomposition with the marks dropped: "Óptico" becomes "Optico".
std::string without_marks(std::string_view text);
// What nobody sees: marks that say how letters join, or where a word may be divided.
bool is_invisible(char32_t character);
std::string visible(std::string_view text);

// Nothing unless the whole text is one.
template <class Number>
std::optional<Number> to_number(std::string_view text)
{
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

}
