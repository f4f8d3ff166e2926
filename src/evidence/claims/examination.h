#pragma once

#include "domain/spanish/claims/phrases.h"
#include "evidence/claims/readings.h"
#include "evidence/claims/rules.h"

// The rules by which claims are judged. Only apply_rules() asks here.
namespace vellamor::evidence
{

using claims::FoldedSentence;
using claims::Phrases;

struct Examination {
    const Claim& claim;
    const Evidence& evidence;
    const std::shared_ptr<const Reading> reading;
    const FoldedSentence& sentence;
    // Those of its sources that back it and exist, in the order of its links.
    std::vector<const KnownSource*> supporting;
    // Of these, those of which more than the title is known.
    std::vector<const KnownSource*> readable;
    // Every number of the claim stands in one of them.
    bool figures_confirmed = false;
    // So does what it says in words: "uno de cada tres".
    bool amounts_confirmed = false;
    // One of them speaks about what is claimed.
    bool shares_terms = false;
    std::vector<ReviewFinding> findings;

    Examination(const Claim& claim, const Evidence& evidence);

    void report(std::string_view rule, ReviewSeverity severity, std::string message,
                std::string_view suggestion = {}, const KnownSource* source = nullptr);
    bool has_fulltext() const;
};

bool backs(const ClaimLink& link);

void check_links(Examination& examination);
void check_figures(Examination& examination);
void check_quotations(Examination& examination);
void check_wording(Examination& examination);
// Against what the sources say.
void check_meaning(Examination& examination);
// Against whom and what the sources have studied, and how sure they are.
void check_study(Examination& examination);
void check_interests(Examination& examination);

}
