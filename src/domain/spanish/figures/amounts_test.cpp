/*
 * Checks how figures in Spanish and English texts are read, compared and reported as unsupported.
 * Each test walks a table of sentences and hands them to the reader as raw text. Two small helpers
 * turn the results into something a row can state: one flattens the amounts into a string of kinds
 * and texts, the other reduces a comparison to yes or no. The last test calls the public function
 * directly and compares whole lists, so both the order and the removal of repeats count.
 */
#include "domain/spanish/figures/amounts.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>

namespace vellamor
{

namespace
{

using enum TextLanguage;

std::string_view name_of(AmountKind kind)
{
    // The names are looked up by the enumerator's number, so they must stand in the order of
    // AmountKind. A kind added in the middle without its name here would shift the later ones, and
    // the last would read past the array.
    constexpr std::string_view NAMES[] = {"count",  "measure", "percentage", "share",
                                          "change", "age",     "label"};
    return NAMES[static_cast<std::size_t>(kind)];
}

// Gives one "kind text" pair per amount, parted by commas, in the order they were read. Loose
// amounts are left out, which is why "Una fruta en las dos manos un día" is expected to give an
// empty string.
std::string read(std::string_view text, TextLanguage language)
{
    std::string found;
    for (const Amount& amount : read_amounts(text, language))
        if (!amount.is_loose)
            found += fmt::format("{}{} {}", found.empty() ? "" : ", ", name_of(amount.kind), amount.text);
    return found;
}

// Asks in one direction only: the original is the reference, and what it says but the text leaves
// out goes unnoticed. Swapping the two changes the answer, as the rows with 29,7 % and 30 % show.
// Both are read as Spanish, by the default of read_amounts.
bool says_the_same(std::string_view original, std::string_view text)
{
    return amounts_missing_from(read_amounts(original), read_amounts(text)).empty();
}

}

// The same figure changes its kind with the words around it: "40 %" is a share after "Evitan el
// infarto al" and a change after "Reduce el riesgo de infarto un". In a range the first number
// takes the kind of the second but not its unit, so "50 a 70 años" gives "age 50, age 70 años".
TEST(Amounts, AreReadWithWhatTheyCount)
{
    const std::tuple<TextLanguage, std::string, std::string> cases[] = {
        {SPANISH, "Camina diez minutos, o media hora.", "measure diez minutos, measure media hora"},
        {SPANISH, "Una fruta en las dos manos un día", ""},
        {SPANISH, "COVID-19, covid 19, B12, IL‑6, VPH 16 y 18, vitamina B 12, 400 de VPH 30",
         "count 400, count 30"},
        {SPANISH,
         "Un 5 % (doi:10.1000/123, https://a.es/v?t=7, www.24h.es, a.es/la-mitad-de-las-2, @7dias) en 2024",
         "percentage 5 %, label 2024"},
        {SPANISH, "Toma 400 mg cada 8 horas", "measure 400 mg, measure cada 8 horas"},
        {SPANISH, "Uno de cada tres, un tercio y la mitad de los pacientes",
         "share Uno de cada tres, share un tercio, share mitad"},
        {SPANISH, "El 26 % de las mujeres tendrá cáncer", "share 26 %"},
        {SPANISH, "Evitan el infarto al 40 %", "share 40 %"},
        {SPANISH, "Reduce el riesgo de infarto un 40 %", "change 40 %"},
        {SPANISH, "Reduce el riesgo un 14 % en personas mayores", "change 14 %"},
        {SPANISH, "Nueve de cada diez mayores lo dejaron", "share Nueve de cada diez"},
        {SPANISH, "Cada diez minutos de pantalla", "measure diez minutos"},
        {SPANISH, "Es un 26 % más frecuente y el doble de grave", "change 26 %, change doble"},
        {SPANISH, "Ensayo con 500 adultos sanos", "count 500 adultos"},
        {SPANISH, "Mujeres de 50 a 70 años, mayores de 65 años", "age 50, age 70 años, age 65 años"},
        {SPANISH, "Llama al 112 o al 91 123 45 67, de lunes a viernes de 9 a 14 h",
         "label 112, label 91 123 45 67, label 9, label 14 h"},
        {SPANISH, "El 3 de mayo de 2024 a las 10:30", "label 3 de mayo, label 2024, label 10:30"},
        {SPANISH, "La diabetes tipo 2 dura años", "label 2"},
        {SPANISH, "1/ La triple vírica, hacia la mitad del embarazo. 2/ El cuarto de baño.",
         "label 1, label 2"},
        {SPANISH, "De lunes a viernes. Tarda de dos a cuatro semanas.",
         "measure dos, measure cuatro semanas"},
        {SPANISH, "Desde los 65, dos dosis, a 60 por minuto", "count 65, measure dos dosis, count 60"},
        {ENGLISH, "A 26% higher risk in 1,200 older adults over 12 weeks",
         "change 26%, count 1,200, measure 12 weeks"},
        {ENGLISH, "It occurred in 26% of women, one in four", "share 26%, share one in four"},
        {ENGLISH, "400 or 800 mg twice daily in a double-blind trial",
         "measure 400, measure 800 mg, measure twice"},
        {ENGLISH, "HR 0.70 (95% CI, 0.5 to 0.9)", "count 0.70, label 95%, count 0.5, count 0.9"},
    };
    // EXPECT_EQ goes on after a failure, so one run shows all rows that broke, each with its
    // sentence.
    for (const auto& [language, text, expected] : cases)
        EXPECT_EQ(read(text, language), expected) << text;
}

TEST(Amounts, AreComparedByWhatTheyMean)
{
    // Some pairs are equal only within rounding: twelve weeks are 84 days and three months about
    // 91, and one in three is 33.3 % against 33 %. Others need the rate worked out: every 8 hours
    // is 24 / 8 = 3 times a day. The rows expecting false keep the number close and alter its
    // unit, period, precision or kind.
    const std::tuple<std::string, std::string, bool> cases[] = {
        {"diez minutos", "10 minutos", true},
        {"un año", "12 meses", true},
        {"doce semanas", "3 meses", true},
        {"400 microgramos", "0,4 mg", true},
        {"uno de cada tres pacientes", "el 33 % de los pacientes", true},
        {"1.200 personas", "1200 personas", true},
        {"un 29,7 % menos", "un 30 % menos", true},
        {"cada 8 horas", "tres veces al día", true},
        {"hora y media", "90 minutos", true},
        {"dos manos", "2 manos", true},
        {"unos 6 casos por cada 10.000 mujeres al año", "seis de cada diez mil mujeres cada año", true},
        {"Una de cada tres personas mayores de 65 años", "El 33 % de los mayores de 65", true},
        {"cada año", "cada doce meses", true},
        {"al año no hay diferencia", "Pasado un año", true},
        {"dos veces por semana", "Dos días de fuerza a la semana", true},
        {"la mitad de los infartos", "la mitad de infartos", false},
        {"un 30 % menos", "un 29,7 % menos", false},
        {"400 unidades", "400 mg", false},
        {"500 adultos", "500 mg", false},
        {"6 meses", "6 semanas", false},
        {"400 mg al día", "400 mg por semana", false},
        {"un 26 % más frecuente", "el 26 % de las mujeres", false},
        {"30 pacientes", "el 30 %", false},
    };
    for (const auto& [original, text, expected] : cases)
        EXPECT_EQ(says_the_same(original, text), expected) << original << " / " << text;
}

// What an AI adds to a text is seen however it is written, and nothing else.
TEST(Amounts, AreUnsupportedWhereNobodyGaveThem)
{
    // Each row holds the reference, the text and what must be reported. In the third, 33 % bears
    // out "una de cada tres" and 2024 is given, so 2023 alone is left. The telephone number is
    // compared whole: sharing "91" and "45 67" with the known one doesn't help it.
    const std::tuple<std::string, std::string, std::vector<std::string>> cases[] = {
        {"La COVID-19 cansa.", "Cansa al 20 %.", {"20 %"}},
        {"Cansa.", "La COVID-19 cansa a una de cada tres personas, y mucho.", {"una de cada tres"}},
        {"Cansa al 33 % en 2024.", "Cansa a una de cada tres personas. Lo vi en 2024 y en 2023.", {"2023"}},
        {"Llama al 91 123 45 67.", "Llama al 91 123 45 67 o al 91 555 45 67.", {"91 555 45 67"}},
        {"Camina diez minutos.", "Camina 10 minutos. Camina 10 minutos.", {}},
        {"Camina.", "Camina 10 minutos. Camina 10 minutos.", {"10 minutos"}},
    };
    // The function takes the text first and the reference second, the other way round from the
    // rows.
    for (const auto& [reference, text, expected] : cases)
        EXPECT_EQ(unsupported_figures(text, reference), expected) << text;
}

}
