#pragma once

#include "domain/spanish/claims/health_words.h"

#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

// What a Spanish claim has in common with a passage, which may be in English.
namespace vellamor::evidence
{

// By which words of both languages are compared: "hipertension" and "hypertension" have the same.
std::string stem_key(std::string_view folded_word);

// A word that says what a claim is about.
struct Term {
    std::string word;
    std::string key;
    // What it may be called in English.
    claims::Meanings meanings;
    // A complaint, a treatment or a habit, and not what many matters have in common.
    bool is_health_matter = false;
};

// Each once.
std::vector<Term> terms_of(std::string_view claim);
// As the claim writes it: "riñones".
std::string_view written_in(std::string_view claim, const Term& term);

class Passage
{
public:
    Passage() = default;
    // Takes what only_words() gives.
    explicit Passage(std::string_view text);

    // Whether the term has a counterpart here.
    bool mentions(const Term& term) const;
    std::size_t count(const std::vector<Term>& terms) const;

    // Whether the dictionary knows any of its words. Of others, nobody can tell that a claim lacks them.
    bool has_known_words() const { return !meanings.empty(); }

private:
    // Each once: a term never reaches beyond a word.
    std::string words;
    std::unordered_set<std::string> keys;
    claims::Meanings meanings;
};

}
