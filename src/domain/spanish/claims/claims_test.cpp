/*
 * Holds the reading of drug names and the sorting of sentences to examples, and the learned clues
 * to the texts from which they were learned. The last test fails when those texts or the clues in
 * a sentence change and nobody has learned anew, even if the sentences are still sorted rightly.
 */
#include "domain/spanish/claims/detection.h"
#include "domain/spanish/claims/drugs.h"
#include "domain/spanish/claims/marked_texts.h"
#include "domain/spanish/claims/sentence_clues.h"

#include <gtest/gtest.h>

namespace vellamor::claims
{

TEST(Claims, NameDrugsAlikeInBothLanguages)
{
    EXPECT_EQ(drugs_in("la amoxicilina y el omeprazol"), drugs_in("amoxicillin and omeprazole"));
    // Near misses: "colesterol" ends almost like "meterol" and "abril" almost like "pril".
    EXPECT_EQ(drugs_in("el colesterol sube en abril"), std::set<std::string>());
    const std::set<std::string> known = drugs_in("atorvastatin 10 mg");
    // A class takes in its members, but one member isn't another. "estatin" loses its "e" and then
    // ends "atorvastatin"; "pravastatin" doesn't.
    for (const auto& [said, is_it] : {std::pair("las estatinas", true), {"la pravastatina", false}})
        EXPECT_EQ(is_among(*drugs_in(said).begin(), known), is_it) << said;
}

TEST(Claims, AreSentencesThatNeedEvidence)
{
    using enum ClaimKind;
    // No kind means that no evidence is needed. "Reduce el riesgo." has three words and drops out
    // for its length, while "Debe tomarse con agua." just reaches the four that are asked for.
    // "¿verdad?" is cut off, but a question as a whole is no claim.
    const std::pair<std::string_view, std::optional<ClaimKind>> cases[] = {
        {"Creo que el ejercicio reduce el riesgo.", OPINION},
        {"Se recomienda caminar a diario.", RECOMMENDATION},
        {"Debe tomarse con agua.", RECOMMENDATION},
        {"El ejercicio reduce la mortalidad un 30 %.", FACTUAL},
        {"Esto podría reducir el dolor de espalda.", INTERPRETATION},
        {"En 2020 el ejercicio mejoró mucho.", FACTUAL},
        {"La píldora no engorda.", FACTUAL},
        {"los antibióticos no sirven para el resfriado", FACTUAL},
        {"Es más frecuente en mujeres que en hombres.", FACTUAL},
        {"Un tercio de los pacientes abandona el tratamiento.", FACTUAL},
        {"El café la sube un rato.", FACTUAL},
        {"Cinco gramos de bicarbonato al día curan el cáncer.", FACTUAL},
        {"La vacuna provoca autismo, ¿vale?", FACTUAL},
        {"La vacuna provoca autismo, ¿verdad?", FACTUAL},
        {"No suspendas el anticoagulante.", RECOMMENDATION},
        {"Riesgo relativo y absoluto", std::nullopt},
        {"¿El café reduce el riesgo de diabetes?", std::nullopt},
        {"En 2020 hablamos de ello.", std::nullopt},
        {"Reduce el riesgo.", std::nullopt},
        {"Hoy hablamos de tu corazón.", std::nullopt},
        {"Señales de alarma en los niños", std::nullopt},
        {"Llama al 91 123 45 67, de lunes a viernes de 9 a 14 h.", std::nullopt},
        {"El páncreas es una glándula que está detrás del estómago.", std::nullopt},
        {"Muchas gracias a todos por vuestra ayuda.", std::nullopt},
        {"Sube los brazos y baja despacio.", std::nullopt},
    };
    for (const auto& [sentence, kind] : cases)
        EXPECT_EQ(classify_sentence(sentence), kind) << sentence;
}

TEST(Claims, AreFoundByWhatWasLearnedFromTheseTexts)
{
    // The lesson is built anew from the texts, and its name has to be what the stored clues begin
    // with. Nothing is learned here, and the clues themselves aren't compared.
    EXPECT_TRUE(learned_clues().starts_with(lesson_of(read_marked_texts()).name()))
        << "The texts, or what counts in a sentence, have changed. Run ./dev learn and commit what it "
           "writes.";
}

}
