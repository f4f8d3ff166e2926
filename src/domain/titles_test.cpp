#include "domain/titles.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(Titles, TellWhatSomebodyHasCalledIt)
{
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"  La sal y la tensión ", "La sal y la tensión"},
        {"Hilo: La sal (copia) (copia)", "La sal"},
        {"Sesión del 2 de enero, 10:15", ""},
        {"Sesión: Sesión del 2 de enero, 10:15", ""},
        {"Guion sin título", ""},
        {"VID_20260103_101500", ""},
        {"COVID-19", "COVID-19"},
        {"Gripe 2026", "Gripe 2026"}};
    for (const auto& [title, own] : cases)
        EXPECT_EQ(own_title(title), own);
}

TEST(Titles, AreMadeOfHowATextBegins)
{
    EXPECT_EQ(opening_title("Dormir poco engorda. Y cansa.", 60), "Dormir poco engorda");
    EXPECT_EQ(opening_title("¿Sube la sal la tensión de los mayores?", 25), "¿Sube la sal la tensión…");
    EXPECT_EQ(opening_title(" ", 60), "");
}

}
