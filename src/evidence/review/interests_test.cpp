/*
 * Holds the earlier search to a table of terms and texts, trying each term both as a topic and as
 * an entity, and then checks the statement made of an interest that was found by its product.
 */
#include "evidence/review/interests.h"

#include <gtest/gtest.h>

namespace vellamor::evidence
{

TEST(Interests, AreStillFoundAsTheyWereWhenFirstSigned)
{
    const std::tuple<std::string, std::string, bool> cases[] = {
        {"ELA", "La relación con el médico", false},
        {"ELA", "Vivir con ELA.", true},
        {"sal", "Tu salud", false},
        {"asma", "El plasma y la miasma", false},
        {"asma", "ASMA", true},
        {"sal", "Las sales", false},
        {"aine", "Con los AINEs, menos", true},
        {"aine", "Ainesa", false},
        {" vacunación ", "VACUNACION", true},
        {"cardio", "Las cardiopatías", true},
        {"IA", "La IA", false},
    };
    for (const auto& [term, text, is_there] : cases) {
        // The entity "x" is too short to be found, so the topic alone decides.
        EXPECT_EQ(InterestSearch(text).concerns({.entity = "x", .topics = {term}}), is_there)
            << term << ": " << text;
        EXPECT_EQ(InterestSearch(text).concerns({.entity = term}), is_there) << term;
    }
    // "Otra" isn't in the text and drops out; the sponsored one gets its prefix.
    EXPECT_EQ(coi_statements(
                  interests_in({{.products = {"Dolorex"}, .statement = "Cobro.", .sponsored_content = true},
                                {.entity = "Otra", .statement = "No."}},
                               "Con dolorex", InterestForms::ALL)),
              std::vector<std::string>{"Contenido patrocinado. Cobro."});
}

}
