/*
 * Shows which words of a text count as a declared interest and which merely look like it. A table
 * runs single topics against short Spanish texts through Search::concerns. Three checks after it
 * cover names and what named_terms gives back.
 */
#include "domain/interests.h"

#include <gtest/gtest.h>

namespace vellamor::interests
{

TEST(Interests, AreFoundInEveryFormOfTheirWords)
{
    // The declared topic, the text, and whether the topic is in it.
    const std::tuple<std::string, std::string, bool> cases[] = {
        {"probiótico", "Probióticos: ¿para qué sirven?", true},
        {"Probióticos", "UN PROBIOTICO AL DÍA", true},
        {"probióticos", "Una bebida probiótica", true},
        {"probiótico", "Los antibióticos, con receta", false},
        {"vacuna", "La vacunación de los mayores", true},
        {"vacunación", "¿Te vacunas este otoño?", true},
        {"vacunaciones", "La vacuna de la gripe", true},
        {"ácido fólico", "Los ácidos fólicos", true},
        {"vacuna infantil", "Las vacunas\u00a0infantiles", true},
        {"vacuna infantil", "La vacuna, también la infantil", false},
        {"lápiz de adrenalina", "Los lápices de adrenalina", true},
        {"tensión", "La hipertensión no duele", true},
        {"AINE", "Con los AINEs, menos", true},
        {"AINEs", "Un AINE", true},
        {"ELA", "La relación con el médico", false},
        {"sal", "Las sales", true},
        {"sal", "Tu salud, en la sala", false},
        {"salud", "Un saludo", false},
        {"uñas", "Unas gotas en una taza", false},
        {"té", "¿Te sienta bien?", false},
        {"té", "Té verde", true},
        {"IA", "La IA en la consulta", true},
        {"medicación", "Lo explica una médica", false},
        {"medicación", "Tus medicamentos", true},
        {"diente", "Tienes pendiente una cita", false},
        {" ", "Texto", false},
    };
    // "Nadie" stands in none of the texts, so the topic alone decides.
    for (const auto& [term, text, is_there] : cases)
        EXPECT_EQ(Search(text).concerns({.entity = "Nadie", .topics = {term}}), is_there)
            << term << ": " << text;

    EXPECT_TRUE(Search("Hoy, con ALMIRA.").concerns({.entity = "Almira"}));
    // "sanitario" begins with the six letters of "Sanita", which would do for a topic but not for
    // a name.
    EXPECT_FALSE(Search("El personal sanitario").concerns({.entity = "Sanita"}));
    // The entity comes first though the text has it last, and "probiótico" comes back as declared,
    // not in the plural of the text.
    EXPECT_EQ(
        Search("Los probióticos de Lab").named_terms({.entity = "Lab", .products = {"Otro", "probiótico"}}),
        (std::vector<std::string>{"Lab", "probiótico"}));
}

}
