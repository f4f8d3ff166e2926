#pragma once

#include "evidence/claims/coverage.h"
#include "evidence/claims/effects.h"

namespace vellamor::evidence
{

// What a study has found, without what it only expected.
struct StudyResults {
    struct Result {
        SaidEffect said;
        Passage outcome;
        // The sentence that tells it, in the words of the source, and as it is compared.
        std::string quote;
        Passage told;
    };

    struct Comparison {
        int winner = 0;
        bool is_judged = false;
        Passage first;
        Passage second;
        Passage told;
        std::string quote;
    };

    StudyResults() = default;
    // Of an abstract, or of a passage of it.
    explicit StudyResults(std::string_view text);

    std::vector<Result> effects;
    std::vector<Comparison> comparisons;
};

}
