#pragma once

#include "domain/spanish/figures/amounts.h"
#include "evidence/claims/coverage.h"

#include <string>
#include <string_view>
#include <vector>

// What is named only to be denied: "Mood was not measured", "Body weight did not differ".
namespace vellamor::evidence
{

bool is_told(const Amount& time, const std::vector<Amount>& amounts);

// What a study names without having found anything about it.
class Denials
{
public:
    Denials() = default;
    Denials(std::string_view title, std::string_view abstract_text, TextLanguage language);

    // The sentence that denies it, in the words of the source. Nothing where the source has found more of it,
    // or, for who promises no effect, where its title names it.
    const std::string* of(const Term& term, bool is_promised = false) const;
    // The same of what was not looked at.
    const std::string* left_open(const Term& term) const;
    // The same of a time: "At six months there was no difference."
    const std::string* of(const Amount& time) const;

private:
    struct Denial {
        Passage named;
        std::vector<Amount> amounts;
        std::string quote;
        bool is_open = false;
    };

    std::vector<Denial> denials;
    Passage found;
    Passage titled;
    std::vector<Amount> other_amounts;
};

// What a claim in Spanish says something of: "Alivia el dolor y no da sueño" promises nothing about sleep.
struct Assertions {
    explicit Assertions(std::string_view claim);

    std::vector<Term> terms;
    // "No les sirve a las jóvenes": of them, but not of the benefit.
    std::vector<Term> denied;
    // How long it takes, and the age of people.
    std::vector<Amount> times;
};

}
