#include "core/text.h"
#include "domain/variant_check.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace vellamor
{

namespace
{

std::string warnings(std::string_view original, std::string_view variant)
{
    const VariantCheck check = check_variant(original, variant);
    std::vector<std::string> found;
    bool is_blocked = false;
    for (const VariantWarning& warning : check.warnings) {
        found.push_back(fmt::format("{}: {}", warning.rule, fmt::join(warning.items, ", ")));
        is_blocked = is_blocked || warning.blocking;
    }
    EXPECT_EQ(check.preserved, !is_blocked);
    return text::join({found.begin(), found.end()}, "; ");
}

TEST(VariantCheck, FiguresAreComparedHoweverTheyAreWritten)
{
    EXPECT_EQ(extract_figures("Un 3,5 %, 1.000.000 en 2024. COVID-19 y 20%, 2,5-3"),
              (std::vector<std::string>{"3.5%", "1.000.000", "2024", "19", "20%", "2.5", "3"}));
    EXPECT_EQ(warnings("Reduce un 25 % el riesgo", "Reduce un 25\u00A0% el riesgo"), "");
    EXPECT_EQ(warnings("10.000 pacientes", "10000 pacientes"), "NUMBER_ADDED: 10000; NUMBER_MISSING: 10.000");
    EXPECT_EQ(warnings("5 de cada 5", "Todo el grupo"), "NUMBER_MISSING: 5");
    EXPECT_EQ(warnings("", "9 y 10"), "NUMBER_ADDED: 10, 9");
}

TEST(VariantCheck, DoubtsNegationsAndConditionsMustStay)
{
    EXPECT_EQ(warnings("Puede reducir el riesgo en algunos casos", "Reduce el riesgo"),
              "HEDGE_LOST: puede, en algunos casos");
    EXPECT_EQ(warnings("Puede reducir el riesgo", "PODRÍA reducir el riesgo"), "");
    EXPECT_EQ(warnings("No elimina el riesgo", "Elimina el riesgo"), "NEGATION_LOST: 1 en el original");
    EXPECT_EQ(warnings("Si tienes diabetes, consulta", "Consulta"), "CONDITION_LOST: si");
    EXPECT_EQ(warnings("¿Si tienes diabetes?", "Consulta"), "");
    EXPECT_EQ(warnings("A veces funciona", "Siempre funciona"), "ABSOLUTE_ADDED: siempre");
}

TEST(VariantCheck, WhatIsDeniedOrBoundAddsNoCertainty)
{
    for (const char* variant :
         {"No está demostrado que ayude", "Tómalo siempre que tu médico lo indique",
          "La vitamina C no cura el resfriado", "No siempre lo cura", "No lo garantiza"})
        EXPECT_EQ(warnings("", variant), "") << variant;
    EXPECT_EQ(warnings("", "No dudes: cura. Siempre que llueve, nunca falla"), "ABSOLUTE_ADDED: nunca, cura");
}

}

}
