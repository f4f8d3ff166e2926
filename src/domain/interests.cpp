/*
 * Looks for the terms of a declared interest in a text. Search splits the text into words once,
 * each kept as written and in forms without accents. A term is split the same way, and its words
 * have to stand side by side in the text. named_terms asks has for the entity, the products and
 * the topics, has compares word by word through are_alike, and concerns is true as soon as one
 * term is found. is_in_period needs no text and compares days.
 */
#include "domain/interests.h"

#include "core/text.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/word_forms.h"

#include <algorithm>

namespace vellamor::interests
{

namespace
{

// "uña" is no "una".
std::string without_accents(std::string_view word)
{
    // Vowels lose their accents while ñ can still be seen. A word with ñ stops at that, so "uñas"
    // doesn't become "unas".
    std::string plain = prose::lower_plain_vowels(text::visible(word));
    return plain.find("ñ") == plain.npos ? claims::lower_without_marks(plain) : plain;
}

// "vacuna" in "vacunación" and "vacunarse", but not "salud" in "saludos".
bool goes_on(std::string_view word, std::string_view wanted)
{
    constexpr std::size_t SHORTEST = 6;
    return wanted.size() >= SHORTEST && word.starts_with(wanted);
}

// "vacunación" in "vacunas". Words with an accent before that are others: "médica" is no "medicación".
bool is_done_by(std::string_view written, std::string_view wanted)
{
    // "vacunacion" loses these four letters and leaves "vacuna", which has just the six that
    // goes_on asks for.
    constexpr std::string_view ENDING = "cion";
    return wanted.ends_with("acion") && goes_on(written, wanted.substr(0, wanted.size() - ENDING.size()));
}

// What makes a more special matter of another: "hipertensión", "coronavirus".
std::string_view without_element(std::string_view word)
{
    // The first that fits is cut off, so "post" has to stand before "pos".
    constexpr std::string_view ELEMENTS[] = {"anti",  "auto",  "corona", "hiper",    "hipo", "inmuno",
                                             "micro", "multi", "neuro",  "papiloma", "post", "pos",
                                             "pre",   "rino",  "sobre",  "super"};
    for (const std::string_view element : ELEMENTS)
        if (word.starts_with(element))
            return word.substr(element.size());
    return {};
}

}

Search::Word::Word(std::string_view word)
    : written(text::lower(text::visible(word))), forms(word_forms::singulars(without_accents(word)))
{
}

Search::Search(std::string_view text) : words(read(text)) {}

std::vector<Search::Word> Search::read(std::string_view text)
{
    std::vector<Word> read;
    for (const std::string_view word : prose::words(text))
        read.emplace_back(word);
    return read;
}

bool Search::are_alike(const Word& word, const Word& wanted, Term term)
{
    const auto is_one = [&](std::string_view form) {
        return std::ranges::find(wanted.forms, form) != wanted.forms.end();
    };
    if (std::ranges::any_of(word.forms, is_one))
        return true;
    // A name has to share a whole form. By the looser rules below, "Sanita" would be found in
    // "sanitario".
    if (term == Term::NAME)
        return false;
    return std::ranges::any_of(wanted.forms, [&](const std::string& matter) {
        return goes_on(word.forms.front(), matter) || is_done_by(word.written, matter) ||
               std::ranges::any_of(word.forms, [&](const std::string& form) {
                   return word_forms::differ_in_gender(form, matter) || without_element(form) == matter;
               });
    });
}

bool Search::has(std::string_view wanted, Term term) const
{
    // Counted in characters. A single word below this is compared with its accents and without its
    // other forms.
    constexpr std::size_t SHORTEST = 3;
    const std::vector<Word> phrase = read(wanted);
    if (phrase.empty())
        return false;
    // "té" isn't meant by "te".
    if (phrase.size() == 1 && text::length(phrase.front().written) < SHORTEST)
        return std::ranges::find(words, phrase.front().written, &Word::written) != words.end();
    return !std::ranges::search(words, phrase, [term](const Word& word, const Word& part) {
                return are_alike(word, part, term);
            }).empty();
}

// The entity comes first, then products, then topics, whatever their order in the text.
std::vector<std::string> Search::named_terms(const ConflictDisclosure& interest) const
{
    std::vector<std::string> terms;
    if (has(interest.entity, Term::NAME))
        terms.push_back(interest.entity);
    for (const auto* matters : {&interest.products, &interest.topics})
        std::ranges::copy_if(*matters, std::back_inserter(terms),
                             [this](const std::string& matter) { return has(matter, Term::MATTER); });
    return terms;
}

bool Search::concerns(const ConflictDisclosure& interest) const
{
    return !named_terms(interest).empty();
}

// Days written year first, with leading zeros, sort as text in the order of time. Both ends belong
// to the period, and a missing one leaves it open on that side.
bool is_in_period(const ConflictDisclosure& interest, std::string_view day)
{
    return (!interest.period_start || *interest.period_start <= day) &&
           (!interest.period_end || day <= *interest.period_end);
}

}
