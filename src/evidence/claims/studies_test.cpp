/*
 * Checks how a study is described from its own text: design_of has to tell the design from a
 * folded abstract, and condition_of the people from a sentence as it was written. The rows pair
 * texts that should match with near misses, where the same words speak of other trials or limit
 * nobody.
 */
#include "domain/spanish/claims/phrases.h"
#include "evidence/claims/studies.h"

#include <gtest/gtest.h>

namespace vellamor::evidence
{

TEST(Studies, TellTheirDesignThemselves)
{
    using enum EvidenceType;
    // "Randomised trials are needed" stands beside a cohort, so the word alone must not make a
    // trial of it.
    const std::pair<std::string, EvidenceType> cases[] = {
        {"We randomised 300 adults with asthma to a drug or placebo.", RANDOMIZED_TRIAL},
        {"Se asignó al azar a 90 adultos a ejercicio o a lista de espera.", RANDOMIZED_TRIAL},
        {"We followed 300 adults for six years. Randomised trials are needed.", OBSERVATIONAL},
        {"In this mendelian randomisation study, genes were associated with height.", OBSERVATIONAL},
        {"We searched three databases and included 12 randomised trials.", SYSTEMATIC_REVIEW},
        {"We pooled individual participant data of 12 randomised trials.", META_ANALYSIS},
        {"This narrative review discusses previous randomised trials.", UNKNOWN},
        {"", UNKNOWN},
    };
    // design_of takes folded text, so "asignó" reaches it as "asigno".
    for (const auto& [abstract_text, design] : cases)
        EXPECT_EQ(design_of(SourceRecord(), claims::lower_without_marks(abstract_text)), design)
            << abstract_text;
    // The service knows better.
    EXPECT_EQ(design_of({.evidence_type = CASE_REPORT}, "we randomised 300 adults"), CASE_REPORT);
}

TEST(Studies, TellWhomTheyWereLimitedTo)
{
    // "With or without diabetes" limits nobody, so nothing is expected.
    const std::pair<std::string, std::string> cases[] = {
        {"We enrolled 40 patients with type 2 diabetes to test it.", "patients with type 2 diabetes"},
        {"Se incluyó a adultos con asma grave.", "adultos con asma grave"},
        {"It fell in patients with or without diabetes.", ""},
        {"We enrolled 40 healthy adults.", ""},
    };
    for (const auto& [sentence, condition] : cases)
        EXPECT_EQ(condition_of(sentence), condition) << sentence;
}

}
