/*
 * Checks how numbers are read from running text, and which of them are confidence levels and not
 * results. Both tests go through find_figures, so the second also depends on the first one's
 * subject working.
 */
#include "domain/spanish/figures/figures.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>

namespace vellamor
{

TEST(Figures, AreReadAsTheyAreMeant)
{
    // Each figure is expected as value/decimals, with "%" behind a percentage: "0·70" gives
    // "0.7/2", as both written decimals count. Eleven decimals are told as nine, the cap, while
    // the value keeps them all.
    const std::tuple<bool, std::string, std::string> cases[] = {
        {false, "3,5 y 1.234 y 1.234,5 y 3.5", "3.5/1 1234/0 1234.5/1 3.5/1"},
        {false, "1.2.3, HR 0.875", "0.875/3"},
        {false, "10\u00A0000 personas, 1 299 más", "10000/0 1299/0"},
        // A year is no thousand.
        {false, "En 2019 450 personas", "2019/0 450/0"},
        {true, "1,234.5 and 3,5 and 0·70 and 0∙5", "1234.5/1 3.5/1 0.7/2 0.5/1"},
        {false, "45 %, 45% y 45 por ciento", "45/0% 45/0% 45/0%"},
        {true, "45 percent and 5 per cent of 12 people", "45/0% 5/0% 12/0"},
        {false, "COVID-19, B12, IL-6 y ñ3", ""},
        {false, "10-20 y -5", "10/0 20/0 5/0"},
        {false, "0,12345678901", "0.12345678901/9"},
        {false, "sin cifras", ""},
    };
    for (const auto& [point_decimal, text, expected] : cases) {
        std::string found;
        for (const Figure& figure : find_figures(text, point_decimal)) {
            found += fmt::format("{}{}/{}{}", found.empty() ? "" : " ", figure.value, figure.decimals,
                                 figure.percent ? "%" : "");
            // The places must cut exactly the written number out of the text, also behind
            // characters of several bytes.
            EXPECT_EQ(text.substr(figure.start, figure.end - figure.start), figure.text);
        }
        EXPECT_EQ(found, expected) << text;
    }
}

TEST(Figures, TellResultsFromHowSureTheyAre)
{
    // In "Un 95 % (IC 90-97)" the 90 stands behind "IC" too, but the 95 before it keeps it from
    // counting as a level.
    const std::pair<std::string, bool> cases[] = {
        {"La vacuna es un 95 % eficaz", false}, {"Un 95 % (IC 90-97) de los casos", false},
        {"Sube 2,8 (IC 95 %: 1,1-4,5)", true},  {"con un intervalo de confianza al 95 %", true},
        {"un 95 % de confianza", true},         {"0.70 (95% CI, 0.5 to 0.9)", true},
        {"95% confidence interval", true},      {"95 patients received aspirin", false},
    };
    for (const auto& [text, is_level] : cases) {
        const auto figures = find_figures(text, true);
        // A row expecting false demands that no figure in it is a level, not just the first.
        EXPECT_EQ(std::ranges::any_of(
                      figures, [&](const Figure& figure) { return is_confidence_level(text, figure); }),
                  is_level)
            << text;
    }
}

}
