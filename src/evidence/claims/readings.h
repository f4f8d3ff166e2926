#pragma once

#include "domain/records/claims.h"
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/figures/amounts.h"
#include "evidence/claims/coverage.h"
#include "evidence/claims/denials.h"
#include "evidence/claims/effects.h"
#include "evidence/claims/results.h"

#include <memory>

namespace vellamor::evidence
{

struct ClaimedEffect {
    SaidEffect said;
    std::vector<Term> outcome;
};

// What a sentence says by itself, whatever speaks for it.
struct Reading {
    explicit Reading(const std::string& text);

    const std::string folded_text;
    const claims::FoldedSentence sentence;
    // What it is about, what it says of effects and how sure it is.
    const std::vector<Term> terms;
    const Assertions asserted;
    const std::vector<ClaimedEffect> effects;
    // Speaks of effects only to say that there are none.
    const bool denies_effects;
    const std::vector<SaidComparison> comparisons;
    const bool is_hedged;
    // What was seen, and not what holds for everybody.
    const bool tells_past;
    const std::vector<Amount> amounts;
    // Of its numbers, those that a source has to tell too.
    const std::vector<Figure> figures;
};

// What an abstract says of its study.
struct StudyReading {
    StudyReading(const std::string& title, const std::string& abstract_text, TextLanguage language);

    const StudyResults results;
    const Denials denials;
    // How it limits what it has found, in its own words: "pilot study". Empty if it doesn't.
    const std::string reservation;
    // Who alone was studied, in its own words: "patients with diabetes". Empty if it was anybody.
    const std::string condition;
    // The drugs that it names, as they are spelled in both languages.
    const std::set<std::string> drugs;
};

// All are remembered: the next review of a piece finds mostly the same sentences, and to read them takes
// longer than to judge them.
std::shared_ptr<const Reading> read_claim(const std::string& text);
std::optional<ClaimKind> kind_of(const std::string& sentence);
std::shared_ptr<const StudyReading> read_study(const std::string& title, const std::string& abstract_text,
                                               TextLanguage language);

}
