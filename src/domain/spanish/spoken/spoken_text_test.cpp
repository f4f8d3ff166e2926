/*
 * Pins down how words are folded and compared, with many pairs chosen where one rule gives way to
 * another: characters against bytes, likeness against numbers and contraries. The tests share no
 * state.
 */
#include "domain/spanish/spoken/spoken_text.h"

#include <gtest/gtest.h>

namespace vellamor
{

TEST(SpokenText, FoldsToPlainSmallLettersAndDigits)
{
    // "ã" stays because it isn't in the list of accented letters, while a combining accent after
    // "e" is dropped. The comma of "10,5" goes too, so it reads as 105.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"¿Qué?", "que"},
        {"PINGÜINO", "pinguino"},
        {"Ñandú", "nandu"},
        {"l'hôpital", "lhopital"},
        {"COVID-19", "covid19"},
        {"10,5", "105"},
        {"São", "são"},
        {"e\u0301l", "el"},
        {"1.ª", "1ª"},
        {"m²", "m²"},
        {"—", ""},
    };
    for (const auto& [text, folded] : cases)
        EXPECT_EQ(spoken::plain_letters(text), folded);
    EXPECT_EQ(spoken::plain_sentence("  ¿Qué   TAL, — María?…"), "que tal maria");
}

TEST(SpokenText, StopWordsAreFoldedAndShortOnesCount)
{
    for (const std::string_view word : {"de", "él", "aun", "entonces", "x"})
        EXPECT_TRUE(spoken::is_stop_word(word)) << word;
    // "Aun" would be a stop word if it were folded; this holds that the function doesn't fold it
    // itself.
    for (const std::string_view word : {"Aun", "paciente", "tos."})
        EXPECT_FALSE(spoken::is_stop_word(word)) << word;
}

TEST(SpokenText, CountsTheEditsBetweenTwoWords)
{
    EXPECT_FALSE(spoken::within_edit_distance("", "abc", 2));
    EXPECT_TRUE(spoken::within_edit_distance("", "ab", 2));
    EXPECT_FALSE(spoken::within_edit_distance("casa", "caso", 0));
    // One character replaced, though "ñ" has one byte more than "n".
    EXPECT_TRUE(spoken::within_edit_distance("niño", "nino", 1));
    // "u", "i", "l" and "l" come in before the last "a": four differences.
    EXPECT_TRUE(spoken::within_edit_distance("jeringa", "jeringuilla", 4));
    EXPECT_FALSE(spoken::within_edit_distance("jeringa", "jeringuilla", 3));
}

TEST(SpokenText, SimilarWordsNeverMeanTheContrary)
{
    // "de" passes because both are equal, being too short otherwise. "electrocardiograma" loses a
    // "c" and gains an "s", the two differences a long word may have.
    const std::pair<std::string_view, std::string_view> alike[] = {
        {"de", "de"},
        {"médico", "medico"},
        {"paciente", "pacientes"},
        {"electrocardiograma", "eletrocardiogramas"},
        {"veintidós", "veintidos"},
        {"hipertensión", "hipertension"},
    };
    for (const auto& [a, b] : alike)
        EXPECT_TRUE(spoken::similar_words(a, b)) << a << " " << b;
    // "gato" is too short, "sesenta" is one letter from "setenta" but a number, and "Hipoglucemia"
    // is already three edits away, as its capital counts as one.
    const std::pair<std::string_view, std::string_view> different[] = {
        {"gato", "pato"},
        {"hipertensión", "hipotensión"},
        {"hiperglucemia", "Hipoglucemia"},
        {"sistólica", "diastólica"},
        {"intracelular", "extracelular"},
        {"intramuscular", "intermuscular"},
        {"macroscópico", "microscópico"},
        {"sintomático", "asintomático"},
        {"dependiente", "independiente"},
        {"sesenta", "setenta"},
        {"dieciséis", "diecisiete"},
        {"seiscientos", "setecientos"},
        {"10000", "20000"},
    };
    for (const auto& [a, b] : different) {
        EXPECT_FALSE(spoken::similar_words(a, b)) << a << " " << b;
        EXPECT_FALSE(spoken::similar_words(b, a)) << b << " " << a;
    }
}

TEST(SpokenText, KnowsWordsThatSayTheContrary)
{
    for (const auto& [a, b] :
         std::vector<std::pair<std::string, std::string>>{{"hipertension", "hipotension"},
                                                          {"aumenta", "disminuye"},
                                                          {"mas", "menos"},
                                                          {"normal", "anormal"}}) {
        EXPECT_TRUE(spoken::are_opposites(a, b)) << a << " " << b;
        EXPECT_TRUE(spoken::are_opposites(b, a)) << b << " " << a;
    }
    // "hora" is a letter short of the length a stem needs, and "empeora" and "peor" stand in
    // different families beside "mejor".
    for (const auto& [a, b] : std::vector<std::pair<std::string, std::string>>{
             {"reduce", "disminuye"}, {"hora", "ahora"}, {"masa", "menos"}, {"empeora", "peor"}})
        EXPECT_FALSE(spoken::are_opposites(a, b)) << a << " " << b;
}

TEST(SpokenText, AnEllipsisLeavesTheSentenceOpen)
{
    // Two dots aren't an ellipsis, so ".." ends a sentence.
    for (const std::string_view text : {"¡Hola!", "Fin.)", "¿Sí?\u201D ", "Fin.»", ".."})
        EXPECT_TRUE(spoken::ends_sentence(text)) << text;
    for (const std::string_view text : {"Bueno...", "Pues…", "Fin.\n", "coma,", "", " \""})
        EXPECT_FALSE(spoken::ends_sentence(text)) << text;
}

}
