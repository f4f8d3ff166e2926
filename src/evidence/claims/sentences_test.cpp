/*
 * Checks that sentence_key ignores how a sentence is written but not its punctuation, that
 * likeness refuses sentences which differ in what they assert, and that extract_structure finds
 * the parts of a claim about a study.
 */
#include "evidence/claims/sentences.h"

#include "evidence/claims/new_claim.h"

#include <gtest/gtest.h>

namespace vellamor::evidence
{

TEST(ClaimSentences, AreTheSameHoweverTheyAreWritten)
{
    EXPECT_EQ(sentence_key(" El  ÁCIDO\u00A0fólico. "), sentence_key("el acido folico."));
    EXPECT_NE(sentence_key("El ácido, fólico."), sentence_key("El ácido fólico."));
    // The joiner inside the emoji has to stay, while the variation selector goes like an accent.
    // Keys are stored, so a change here would lose what hangs on them.
    EXPECT_EQ(sentence_key("\U0001F469\u200D\u2695\uFE0F Más"), "\U0001F469\u200D\u2695 mas");
}

TEST(ClaimSentences, ShareEvidenceOnlyIfTheySayTheSame)
{
    const std::string_view written = "Caminar cada día reduce un 30 % el riesgo de infarto en adultos sanos";
    // The first case differs in a comma and in the space before the percent sign, neither of which
    // may part the two. The last one has no figure, so it already fails on its numbers, before any
    // share of words is worked out.
    const std::pair<std::string_view, bool> cases[] = {
        {"Caminar cada día, reduce un 30% el riesgo de infarto en adultos sanos.", true},
        {"Caminar cada día no reduce un 30 % el riesgo de infarto en adultos sanos", false},
        {"Caminar cada día reduce un 3 % el riesgo de infarto en adultos sanos", false},
        {"Caminar cada día aumenta un 30 % el riesgo de infarto en adultos sanos", false},
        {"Caminar es bueno", false},
    };
    for (const auto& [said, is_same] : cases)
        EXPECT_EQ(ComparedSentence(said).likeness(ComparedSentence(written)) > 0, is_same) << said;
}

TEST(ClaimSentences, TellWhoWasStudiedAndHowLong)
{
    // Several figures compete here: the effect must be 2,8 mm Hg, and neither the 12 months nor
    // the bounds of the interval.
    const ClaimStructure structure = extract_structure(
        "En mujeres mayores, el fármaco redujo a los 12 meses 2,8 mm Hg más que el placebo, frente a la "
        "dieta (IC 95 %: 1,1-4,5).");
    EXPECT_EQ(structure.population, "En mujeres mayores");
    EXPECT_EQ(structure.comparator, "frente a la dieta");
    EXPECT_EQ(structure.absolute_effect, "2,8 mm Hg");
    EXPECT_EQ(structure.timeframe, "a los 12 meses");
    EXPECT_EQ(structure.uncertainty, "IC 95 %: 1,1-4,5");
}

}
