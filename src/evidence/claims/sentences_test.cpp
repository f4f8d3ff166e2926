#include "evidence/claims/sentences.h"

#include "evidence/claims/detection.h"

#include <gtest/gtest.h>

namespace vellamor::evidence
{

TEST(ClaimSentences, EndWhereTheyAreSaid)
{
    using Sentences = std::vector<std::string_view>;
    const std::pair<std::string_view, Sentences> cases[] = {
        {"El Dr. Pérez lo dijo. Luego calló.", {"El Dr. Pérez lo dijo.", "Luego calló."}},
        {"Subió un 3.5 por ciento. pero bajó", {"Subió un 3.5 por ciento.", "pero bajó"}},
        {"Lo firmó J. García", {"Lo firmó J. García"}},
        {"Dijo \"basta.\" Y se fue…", {"Dijo \"basta.\"", "Y se fue…"}},
        {"(En EE. UU.) sí.\nA.\n¿Seguro? «Sí.»", {"(En EE. UU.) sí.", "¿Seguro?", "«Sí.»"}},
        {"Toma 5 mg. Luego, agua.", {"Toma 5 mg.", "Luego, agua."}},
        {" \n ", {}},
    };
    for (const auto& [text, sentences] : cases)
        EXPECT_EQ(split_sentences(text), sentences) << text;
    EXPECT_EQ(sentence_key(" El  ÁCIDO\u00A0fólico. "), sentence_key("el acido folico."));
    EXPECT_NE(sentence_key("El ácido, fólico."), sentence_key("El ácido fólico."));
    EXPECT_EQ(sentence_key("\U0001F469\u200D\u2695\uFE0F Más"), "\U0001F469\u200D\u2695 mas");
}

TEST(ClaimSentences, ShareEvidenceOnlyIfTheySayTheSame)
{
    const std::string_view written = "Caminar cada día reduce un 30 % el riesgo de infarto en adultos sanos";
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

TEST(ClaimSentences, AreClaimsIfTheyNeedEvidence)
{
    using enum ClaimKind;
    const std::pair<std::string_view, std::optional<ClaimKind>> cases[] = {
        {"Creo que el ejercicio reduce el riesgo.", OPINION},
        {"Se recomienda caminar a diario.", RECOMMENDATION},
        {"Debe tomarse con agua.", RECOMMENDATION},
        {"El ejercicio reduce la mortalidad un 30 %.", FACTUAL},
        {"Esto podría reducir el dolor de espalda.", INTERPRETATION},
        {"¿El café reduce el riesgo de diabetes?", std::nullopt},
        {"En 2020 el ejercicio mejoró mucho.", FACTUAL},
        {"En 2020 hablamos de ello.", std::nullopt},
        {"Reduce el riesgo.", std::nullopt},
        {"Hoy hablamos de tu corazón.", std::nullopt},
    };
    for (const auto& [sentence, kind] : cases)
        EXPECT_EQ(classify_sentence(sentence), kind) << sentence;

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
