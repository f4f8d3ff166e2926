#include "library/matching.h"

#include <gtest/gtest.h>

namespace vellamor::library
{

TEST(Matching, TextsAreComparedBySmallWordsWithoutAccents)
{
    const std::pair<std::string_view, std::string_view> cases[] = {
        {" ¡Hola, MUNDO!  Ñandú ", "hola mundo ñandu"},
        {"«PINGÜINO»·ÀÊÌÔÙ", "pinguino aeiou"},
        {"3×4÷2", "3 4 2"},
        {"Ça, São Åse; Straße", "ça são åse straße"},
        {"β-CAROTENO, Ωmega-3 1ª", "β caroteno ωmega 3 1ª"},
        {"¿COVID-19, año 2.0?", "covid 19 año 2 0"},
        {"São Tomé", "são tome"},
        {"…", ""},
    };
    for (const auto& [text, normal] : cases)
        EXPECT_EQ(lower_words(text), normal) << text;
}

}
