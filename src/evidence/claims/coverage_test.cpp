#include "evidence/claims/coverage.h"

#include "domain/spanish/claims/phrases.h"
#include "evidence/sources/texts.h"

#include <gtest/gtest.h>

namespace vellamor::evidence
{

using namespace claims;

TEST(Coverage, FindsSpanishWordsInAnEnglishText)
{
    EXPECT_EQ(stem_key("hipertension"), stem_key("hypertension"));
    EXPECT_EQ(stem_key("estudio"), stem_key("study"));
    EXPECT_EQ(stem_key("terapia"), stem_key("therapy"));
    const std::tuple<std::string, std::string, std::size_t, std::size_t> cases[] = {
        {"El corazón late", "The heart beats", 1, 1},
        {"La hipertensión daña los riñones", "Hypertension and renal failure", 2, 2},
        {"Los pacientes de hoy", "anything", 0, 0},
        {"El paracetamol", "Ibuprofen", 0, 1},
        {"La presión y el seguimiento", "Blood pressure at follow-up", 2, 2},
    };
    for (const auto& [claim, passage, matched, total] : cases) {
        const auto terms = terms_of(claim);
        EXPECT_EQ(Passage(only_words(lower_without_marks(passage))).count(terms), matched) << claim;
        EXPECT_EQ(terms.size(), total) << claim;
    }
}

}
