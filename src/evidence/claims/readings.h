#pragma once

#include "domain/claims/phrases.h"
#include "domain/figures/amounts.h"
#include "domain/records/claims.h"
#include "evidence/claims/coverage.h"
#include "evidence/claims/denials.h"
#include "evidence/claims/effects.h"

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
    const std::vector<SaidComparison> comparisons;
    const bool is_hedged;
    const std::vector<Amount> amounts;
    // Of its numbers, those that a source has to tell too.
    const std::vector<Figure> figures;
};

// Both are remembered: the next review of a piece finds mostly the same sentences, and to read them takes
// longer than to judge them.
std::shared_ptr<const Reading> read_claim(const std::string& text);
std::optional<ClaimKind> kind_of(const std::string& sentence);

}
