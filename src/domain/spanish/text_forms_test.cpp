/*
 * Runs two texts through five ways of folding Spanish and compares the exact results, so that a
 * change to one of them shows.
 */
#include "domain/spanish/claims/phrases.h"
#include "domain/spanish/prose.h"
#include "domain/spanish/spoken/spoken_text.h"

#include <gtest/gtest.h>

namespace vellamor
{

// The table of core/text.h, as far as it stands here. Stored keys and thresholds depend on each form.
TEST(TextForms, EachFunctionKeepsItsOwn)
{
    // Without a capture it converts to the function pointer that cases holds.
    const auto only_words = [](std::string_view text) {
        return claims::only_words(claims::lower_without_marks(text));
    };

    // "ñ" and "ã" tell the forms apart, and so does "2.0", which stays or becomes "2 0" or "20".
    const struct {
        std::string (*form)(std::string_view);
        std::string_view covid;
        std::string_view sao_tome;
    } cases[] = {
        {prose::lower_plain_vowels, "¿covid-19, año 2.0?", "são tome"},
        {claims::lower_without_marks, "¿covid-19, ano 2.0?", "sao tome"},
        {only_words, "   covid 19  ano 2 0  ", " sao tome "},
        {spoken::plain_sentence, "covid19 ano 20", "são tome"},
        {spoken::plain_letters, "covid19ano20", "sãotome"},
    };

    for (const auto& [form, covid, sao_tome] : cases) {
        EXPECT_EQ(form("¿COVID-19, año 2.0?"), covid);
        EXPECT_EQ(form("São Tomé"), sao_tome);
    }
}

}
