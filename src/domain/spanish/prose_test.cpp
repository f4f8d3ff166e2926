/*
 * Pins down the rules for words, sentences, statements, syllables and phrases by examples. Most
 * tests run a table of texts with the expected result and print the text if a case fails, so a new
 * rule usually needs just one more row. Places are checked apart, with characters that take
 * several bytes, since they count characters and not bytes.
 */
#include "domain/spanish/prose.h"

#include <gtest/gtest.h>

namespace vellamor::prose
{

// A stop or comma holds a word together only behind a digit: "3,a" stays whole, while "e.g." falls
// into two. An apostrophe does so behind a begun word, so the quotes around "así" are left out.
TEST(Prose, WordsKeepWhatBelongsToANumberOrAnArticle)
{
    const std::pair<std::string_view, std::vector<std::string_view>> cases[] = {
        {"bien-estar, 3,5 mg", {"bien", "estar", "3,5", "mg"}},
        {"1.000.000 en 2024.", {"1.000.000", "en", "2024"}},
        {"l'hospital e.g. COVID-19 10%", {"l'hospital", "e", "g", "COVID", "19", "10"}},
        {"¡Vamos! 'así'", {"Vamos", "así"}},
        {"— … ", {}},
        {"3,a", {"3,a"}},
        // As copied from a page or a document.
        {"vita\u00admina, tensio\u0301n", {"vita\u00admina", "tensio\u0301n"}},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(words(text), expected) << text;
}

// Many rows come in pairs that pull against each other: the stop of "100 ml." ends before a
// capital, that of "5 mg." doesn't before a digit, and "Vitamina D." ends where "J. García" goes
// on. A change that helps one row may break its partner.
TEST(Prose, SentencesEndWhereAReaderStops)
{
    const std::pair<std::string_view, std::vector<std::string>> cases[] = {
        {"Dr. García llegó. Luego habló.", {"Dr. García llegó.", "Luego habló."}},
        {"El 3.5 % mejoró.", {"El 3.5 % mejoró."}},
        {"Ver p. ej. la fig. 2.", {"Ver p. ej. la fig. 2."}},
        {"¿Funciona? ¡Sí!", {"¿Funciona?", "¡Sí!"}},
        {"Es sano, ¿eh? , pero engorda.", {"Es sano, ¿eh? , pero engorda."}},
        {"Esperó... y siguió.", {"Esperó... y siguió."}},
        {"Vale… Pero no.", {"Vale…", "Pero no."}},
        {"Dijo «no». Después, calló.", {"Dijo «no».", "Después, calló."}},
        {"Son 100 ml. No lo guardes. Toma 5 mg. 3 veces al día, con agua, zumo, etc. Luego, nada.",
         {"Son 100 ml.", "No lo guardes.", "Toma 5 mg. 3 veces al día, con agua, zumo, etc.",
          "Luego, nada."}},
        {"Vitamina D. Luego, J. García, e.g. Ana", {"Vitamina D.", "Luego, J. García, e.g. Ana"}},
        {"Una línea\n—\notra", {"Una línea", "otra"}},
        {"Mira https://x.es/watch?v=Ab.C3 o WWW.HOSPITAL.CAT. Está en la planta 3.B.",
         {"Mira https://x.es/watch?v=Ab.C3 o WWW.HOSPITAL.CAT.", "Está en la planta 3.B."}},
        {"¿Duele?¿Dónde? Vale.👍 Luego", {"¿Duele?", "¿Dónde?", "Vale.👍", "Luego"}},
        {"Mejoró.12,13 Bajó».¹ Subió.[3] Hoy no.", {"Mejoró.12,13", "Bajó».¹", "Subió.[3]", "Hoy no."}},
        {"Es de EE. UU. y de las CC. AA. Grandes.", {"Es de EE. UU. y de las CC. AA.", "Grandes."}},
        {"1. Lávate. 2. Sécate.\n3.1. Sal.\na. Entra.",
         {"1. Lávate.", "2. Sécate.", "3.1. Sal.", "a. Entra."}},
    };
    for (const auto& [text, expected] : cases) {
        std::vector<std::string> found;
        // Only the texts are compared here; the places are checked below.
        for (const Sentence& sentence : sentences(text))
            found.push_back(sentence.text);
        EXPECT_EQ(found, expected) << text;
    }
    const auto two = sentences("😀 Hola.\n  Adiós ");
    // Stops the test here if the number is wrong, since both elements are read next.
    ASSERT_EQ(two.size(), 2);
    EXPECT_EQ(two[0].place, (Place{0, 7}));
    // The emoji counts as one character, so the first sentence ends at 7. The line break and two
    // blanks take 7 to 9, and the second begins at 10.
    EXPECT_EQ(two[1].place, (Place{10, 15}));
}

TEST(Prose, StatementsAreSaidEachByItself)
{
    using Texts = std::vector<std::string_view>;
    // "A." is missing from the result because one letter is too few, while "Sí" has two. "EE. UU.)
    // sí" stays whole although a small letter follows the stop, unlike "ciento. pero".
    const std::pair<std::string_view, Texts> cases[] = {
        {"El Dr. Pérez lo dijo. Luego calló.", {"El Dr. Pérez lo dijo.", "Luego calló."}},
        {"Subió un 3.5 por ciento. pero bajó… y subió",
         {"Subió un 3.5 por ciento.", "pero bajó…", "y subió"}},
        {"Dijo \"basta.\" Y se fue…", {"Dijo \"basta.\"", "Y se fue…"}},
        {"(En EE. UU.) sí.\nA.\n¿Seguro? «Sí.»", {"(En EE. UU.) sí.", "¿Seguro?", "«Sí.»"}},
        {"Daña la tensión arterial.12 Dormir poco aumenta el peso.👍 La miel no.",
         {"Daña la tensión arterial.12", "Dormir poco aumenta el peso.👍", "La miel no."}},
        {"1. Lávate. 2. Sécate.\na. Entra.", {"Lávate.", "Sécate.", "Entra."}},
        {" \n ", {}},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(statements(text), expected) << text;
}

TEST(Prose, Syllables)
{
    // "día" and "país" are parted by the accent, "buey" has one group of vowels, and "mg" gets the
    // least that a word can have. Digits count one each up to six.
    const std::pair<std::string_view, std::size_t> cases[] = {
        {"salud", 2},  {"paciente", 3}, {"día", 2},  {"país", 2},      {"poeta", 3}, {"buey", 1},
        {"guerra", 2}, {"pingüino", 3}, {"que", 1},  {"y", 1},         {"yodo", 2},  {"canción", 2},
        {"búho", 2},   {"mg", 1},       {"2024", 4}, {"123456789", 6}, {"—", 0},     {"", 0},
    };
    for (const auto& [word, expected] : cases)
        EXPECT_EQ(syllables(word), expected) << word;
}

TEST(Prose, PhrasesAreFoundAsWholeWordsInTheTextAsGiven)
{
    // The ellipsis is one character, so the word begins at 4. The blanks around the phrase don't
    // count.
    EXPECT_EQ(PhraseSearch("…el EFECTO, claro").find(" efecto "), (std::vector{Place{4, 10}}));
    EXPECT_TRUE(PhraseSearch("Sin efectos adversos").find("efecto").empty());
    // "ñ" is a letter of its own and isn't folded to "n".
    EXPECT_TRUE(PhraseSearch("un año").find("ano").empty());
    EXPECT_TRUE(PhraseSearch("texto").find("  ").empty());

    // A capital that becomes two characters moves nothing that stands behind it.
    const PhraseSearch search("İstanbul: CÁNCER y cáncer");
    const auto places = search.find("cancer");
    // In the folded text the first hit begins at 11, because "İ" takes two characters there;
    // origins lead it back to 10.
    EXPECT_EQ(places, (std::vector{Place{10, 16}, Place{19, 25}}));
    EXPECT_EQ(search.excerpt(places.at(0)), "CÁNCER");

    // What nobody sees hides nothing.
    const PhraseSearch copied("es segu\u00adro: 100\u00a0%, tensio\u0301n");
    // The hidden hyphen is part of the place, so six letters span seven characters.
    EXPECT_EQ(copied.find("seguro"), (std::vector{Place{3, 10}}));
    EXPECT_EQ(copied.find("100 %"), (std::vector{Place{12, 17}}));
    // The accent is a character of its own in this text, which makes the place eight long.
    EXPECT_EQ(copied.find("tensión"), (std::vector{Place{19, 27}}));
}

}
