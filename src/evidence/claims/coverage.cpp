#include "evidence/claims/coverage.h"

#include "core/text.h"
#include "domain/spanish/claims/drugs.h"
#include "domain/spanish/claims/phrases.h"
#include "evidence/sources/texts.h"

#include <algorithm>

namespace vellamor::evidence
{

using namespace claims;

std::string stem_key(std::string_view folded_word)
{
    constexpr std::size_t LONGEST = 5;
    std::string key = spelled_alike(folded_word);
    if (key.starts_with('h'))
        key.erase(0, 1);
    // "especial" and "special".
    if (key.size() > 2 && key.starts_with("es") &&
        std::string_view("ptc").find(key[2]) != std::string_view::npos)
        key.erase(0, 1);
    return std::string(text::first_characters(key, LONGEST));
}

// "TSH", "HbA1c", "LDL": short, and yet they name something.
static bool is_abbreviation(std::string_view folded_word)
{
    constexpr std::size_t SHORTEST = 3;
    return folded_word.size() >= SHORTEST && text::is_letter(static_cast<unsigned char>(folded_word[0])) &&
           (folded_word.find_first_of("0123456789") != folded_word.npos ||
            folded_word.find_first_of("aeiouy") == folded_word.npos);
}

std::vector<Term> terms_of(std::string_view claim)
{
    constexpr std::size_t SHORTEST = 5;
    const std::string text = lower_without_marks(claim);
    const auto long_words = key_terms(text);
    std::vector<Term> terms;
    for (const std::string_view word : text::runs_of(text, text::is_letter)) {
        Meanings meanings = meanings_of(word);
        const bool says_something = std::ranges::find(long_words, word) != long_words.end() ||
                                    (word.size() < SHORTEST && !meanings.empty());
        if (says_something && std::ranges::find(terms, word, &Term::word) == terms.end())
            terms.push_back(
                {std::string(word), stem_key(word), std::move(meanings), claims::is_health_matter(word)});
    }
    for (const std::string_view word : text::words(text))
        if (is_abbreviation(word) && std::ranges::find(terms, word, &Term::word) == terms.end())
            terms.push_back({std::string(word), std::string(word), {}, false});
    return terms;
}

std::string_view written_in(std::string_view claim, const Term& term)
{
    const auto words = text::words(claim);
    const auto word = std::ranges::find_if(
        words, [&](std::string_view word) { return lower_without_marks(word) == term.word; });
    return word == words.end() ? std::string_view(term.word) : *word;
}

Passage::Passage(std::string_view text)
{
    std::unordered_set<std::string_view> known;
    for (const std::string_view word : text::split(text, ' '))
        if (known.insert(word).second)
            words.append(word).append(1, ' ');
    meanings = meanings_in(text, words);
    for (const std::string& term : key_terms(words))
        keys.insert(stem_key(term));
}

bool Passage::mentions(const Term& term) const
{
    return keys.contains(term.key) ||
           std::ranges::any_of(term.meanings,
                               [&](std::uint16_t meaning) { return meanings.contains(meaning); }) ||
           words.find(term.word) != words.npos;
}

std::size_t Passage::count(const std::vector<Term>& terms) const
{
    return static_cast<std::size_t>(
        std::ranges::count_if(terms, [&](const Term& term) { return mentions(term); }));
}

}
