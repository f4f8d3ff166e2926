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

TEST(VariantCheck, ShowsFiguresAsTheUserWritesThem)
{
    EXPECT_EQ(list_figures(extract_figures("Un 3,5%, 1.299 casos, 1.234,5 y 0,125")),
              "3,5 %, 1.299, 1.234,5, 0,125");
}

TEST(VariantCheck, FiguresAreComparedHoweverTheyAreWritten)
{
    EXPECT_EQ(extract_figures("Un 3,5 %, 1.000.000 en 2024. https://a.es/v?t=7 COVID-19 y 20%, 2,5-3"),
              (std::vector<std::string>{"3.5%", "1.000.000", "2024", "19", "20%", "2.5", "3"}));
    EXPECT_EQ(warnings("Reduce un 25 % el riesgo", "Reduce un 25\u00A0% el riesgo"), "");
    EXPECT_EQ(warnings("10.000 pacientes", "10000 pacientes"), "");
    EXPECT_EQ(warnings("Dura diez minutos y se repite al año.", "Dura 10 minutos y se repite al año."), "");
    EXPECT_EQ(warnings("Toma 400 mg", "Toma 400 unidades"), "NUMBER_ADDED: 400 mg → 400 unidades");
    EXPECT_EQ(warnings("Camina diez minutos.", "Camina diez días."),
              "NUMBER_ADDED: diez minutos → diez días");
    EXPECT_EQ(warnings("Cuesta 2 kilos.", "Cuesta 2 libras."), "NUMBER_ADDED: 2 kilos → 2 libras");
    EXPECT_EQ(warnings("Se revisa cada dos años.", "Se revisa un año sí y otro no."), "");
    // A share that nobody gave is new; a count may only be told otherwise.
    EXPECT_EQ(warnings("Ayuda.", "Ayuda al 20 %, en 9 casos."), "NUMBER_ADDED: 20 %");
    EXPECT_TRUE(check_variant("Lávate bien.", "5 pasos para lavarte.", "Lavarse en 5 pasos").preserved);
    // Of two sentences that are nearly the same, each has its own figure.
    EXPECT_EQ(warnings("El ejercicio baja el dolor 2 puntos. El calor baja la rigidez 1 punto.",
                       "El ejercicio baja el dolor 1 punto. El calor baja la rigidez 2 puntos."),
              "NUMBER_ADDED: 1, 2");
}

TEST(VariantCheck, DoubtsNegationsAndConditionsMustStay)
{
    EXPECT_EQ(warnings("Puede reducir el riesgo en algunos casos", "Reduce el riesgo"),
              "HEDGE_LOST: puede, algunos");
    EXPECT_EQ(warnings("Puede reducir el dolor", "A veces reduce el dolor"), "");
    EXPECT_EQ(warnings("Ya puede volver al colegio", "Ya va al colegio"), "");
    EXPECT_EQ(warnings("No elimina el riesgo", "Elimina el riesgo"), "NEGATION_LOST: 1 en el original");
    EXPECT_EQ(
        warnings("Los antibióticos no sirven para el resfriado.", "Los antibióticos curan el resfriado."),
        "NEGATION_LOST: 1 en el original");
    EXPECT_EQ(warnings("Si tienes diabetes, revisa tus pies", "Revisa tus pies"), "CONDITION_LOST: si");
    EXPECT_EQ(warnings("Si tomas anticoagulantes, pregunta", "¿Tomas anticoagulantes? Pregunta"), "");
    EXPECT_EQ(warnings("A veces funciona", "Siempre funciona"),
              "HEDGE_LOST: a veces; ABSOLUTE_ADDED: siempre");
}

TEST(VariantCheck, WhatTheOriginalNeverSaidIsSeen)
{
    EXPECT_EQ(warnings("La sal sube la tensión.", "La sal no sube la tensión."), "CONTRARY_ADDED: sube");
    EXPECT_EQ(warnings("La sal sube la tensión.", "La sal baja la tensión."), "CONTRARY_ADDED: baja");
    EXPECT_EQ(warnings("Es inútil contra el resfriado.", "No cura el resfriado."), "");
    EXPECT_EQ(warnings("Se vende en farmacias.", "No hace falta receta."), "");
    EXPECT_EQ(warnings("Se trata con penicilina.", "Se trata con azitromicina."),
              "DRUG_ADDED: azitromicin; DRUG_MISSING: penicilin");
    EXPECT_EQ(warnings("El colesterol no duele.", "El colesterol no duele. Pide a tu médico un tratamiento."),
              "ADVICE_ADDED: Pide a tu médico un tratamiento.");
    EXPECT_EQ(warnings("El colesterol no duele.", "El colesterol no duele. Consulta a tu médico."), "");
    EXPECT_EQ(warnings("La sal sube la tensión. Quien tome diuréticos debe preguntar en la consulta.",
                       "La sal sube la tensión."),
              "WARNING_MISSING: Quien tome diuréticos debe preguntar en la consulta.");
}

TEST(VariantCheck, WhatIsDeniedOrBoundAddsNoCertainty)
{
    for (const char* variant : {"No está demostrado que ayude", "Tómalo siempre que tu médico lo indique",
                                "La vitamina C no cura el resfriado", "No siempre lo cura", "No lo garantiza",
                                "Casi todos mejoran", "Lávate todas las noches"})
        EXPECT_EQ(warnings("", variant), "") << variant;
    EXPECT_EQ(warnings("", "No dudes: cura. Siempre que llueve, nunca falla"), "ABSOLUTE_ADDED: nunca, cura");
}

}

}
