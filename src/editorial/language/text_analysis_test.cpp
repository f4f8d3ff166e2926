/*
 * Pins down the formulas, limits and exceptions of readability_metrics and analyze_style. Most
 * limits are tested in pairs, one text just beyond the limit and one just short of it, so a
 * changed threshold shows up at once. The texts are short sentences or one filler word repeated
 * until the count is exact, which makes the numbers of repetitions part of the test.
 */
#include "editorial/language/readability.h"
#include "editorial/language/style.h"

#include <gtest/gtest.h>

#include <map>

namespace vellamor::editorial
{

namespace
{

// The count is a copy and runs down to zero; zero or less gives an empty string.
std::string repeated(std::string_view text, int times)
{
    std::string result;
    while (times-- > 0)
        result += text;
    return result;
}

// Keyed by rule so that a test can ask for one signal by name. Should a rule come twice, the later
// finding replaces the earlier.
std::map<std::string, StyleFinding> signals(const std::string& text,
                                            const std::vector<std::string>& forbidden = {})
{
    std::map<std::string, StyleFinding> found;
    for (const StyleFinding& finding : analyze_style(text, forbidden).findings)
        found[finding.rule] = finding;
    return found;
}

}

// With 6 words in 2 sentences there are 3 words per sentence. The first index is 206.84 - 110 -
// 3.06 = 93.78, the second 206.835 - 114.217 - 3 = about 89.62.
TEST(Readability, IndicesFollowSyllablesAndLengthOfSentences)
{
    // 6 words, 2 sentences, 11 syllables.
    const auto metrics = readability_metrics("La salud importa. Come bien cada.", {.pace_wpm = 150}, {});
    EXPECT_EQ(metrics.words, 6);
    EXPECT_EQ(metrics.syllables, 11);
    EXPECT_NEAR(*metrics.fernandez_huerta, 206.84 - 60 * 11 / 6.0 - 1.02 * 3, 1e-9);
    EXPECT_NEAR(*metrics.szigriszt_pazos, 206.835 - 62.3 * 11 / 6.0 - 3, 1e-9);
    EXPECT_EQ(metrics.inflesz_level, "Muy fácil");

    // A lone dash holds no words, so there is no index instead of a division by zero, and a pace
    // of 0 is raised to 80.
    const auto nothing = readability_metrics(" — ", {.pace_wpm = 0}, {});
    EXPECT_EQ(nothing.szigriszt_pazos, std::nullopt);
    EXPECT_EQ(nothing.pace_wpm, 80);
    // Without an audience a sentence of 25 words is still accepted; the 26th makes it long.
    EXPECT_EQ(readability_metrics(repeated("voz ", 25), {.pace_wpm = 150}, {}).long_sentences.size(), 0);
    EXPECT_EQ(readability_metrics(repeated("voz ", 26), {.pace_wpm = 150}, {}).long_sentences.size(), 1);
}

TEST(Readability, TechnicalTerms)
{
    // Joins each term to its count, so "H1N11 " below means H1N1 found once.
    const auto terms = [](std::string_view text, const std::vector<std::string>& glossary = {}) {
        std::string found;
        for (const auto& [term, count] :
             readability_metrics(text, {.pace_wpm = 150}, glossary).technical_terms)
            found += term + std::to_string(count) + " ";
        return found;
    };
    EXPECT_EQ(terms("La disnea, la sepsis y la warfarina; Disnea y EPOC. H1N1."),
              "disnea2 sepsis1 warfarina1 EPOC1 H1N11 ");
    // Everyday words, a shouted YA, a name, ADN, a number with its unit and a bare number must all
    // stay out of the terms.
    EXPECT_EQ(terms("Ya tienes los síntomas de la gripe. YA. El programa de fisioterapia de Zoila, en el "
                    "ADN, a 24h: información, 483920."),
              "");
    // A glossary term is found whatever its capitals, and is reported in lower case.
    EXPECT_EQ(terms("Un ictus, otro ICTUS", {"Ictus"}), "ictus2 ");
    // An expression of several words counts only as a whole, so the lone "fibrilacion" adds
    // nothing, and a glossary entry that doesn't occur isn't listed.
    EXPECT_EQ(
        terms("La fibrilación auricular no es otra fibrilacion", {"Fibrilación auricular", "Otra cosa"}),
        "fibrilación auricular1 ");
}

TEST(Readability, WhatATextIsAboutIsntHeldAgainstIt)
{
    const std::string text = repeated("La disnea cansa. Las disneas cansan, y la tensión. ", 5);
    const Topic topic("Disneas: ¿qué son?");
    // The two terms are the singular and the plural of the same word. The title has only the
    // plural, yet it takes both out and the density falls to 0.
    EXPECT_EQ(readability_metrics(text, {.pace_wpm = 150}, {}).technical_terms.size(), 2);
    EXPECT_EQ(readability_metrics(text, {.pace_wpm = 150}, {}, topic).term_density, 0);
    // The repetition of the topic word goes unmentioned, while "tensión", which the title lacks,
    // is still reported with its 5 occurrences.
    const auto finding = analyze_style(text, {}, topic).findings.at(0);
    EXPECT_EQ(finding.explanation.find("disnea"), std::string::npos);
    EXPECT_NE(finding.explanation.find("«tensión» (5)"), std::string::npos);
}

TEST(Style, PhrasesAreCountedAsTheyStand)
{
    const auto found = signals("Como es bien sabido, hoy en día…");
    ASSERT_TRUE(found.contains("HOLLOW"));
    EXPECT_EQ(found.at("HOLLOW").matches.size(), 3);
    // Three matches give 18, so each one weighs 6 here.
    EXPECT_EQ(found.at("HOLLOW").weight, 18);
    EXPECT_EQ(found.at("HOLLOW").matches[0].excerpt, "Como es bien sabido");
    // Phrases match whole words only, not a piece inside a longer one.
    EXPECT_EQ(signals("Un tapizado").size(), 0);
    EXPECT_TRUE(signals("Son las piedras angulares de unas terapias revolucionarias.").contains("CLICHE"));
    // The comma breaks the phrase, so the words on its two sides don't count as one expression.
    EXPECT_EQ(signals("Mejoran sin duda, alguna vez.").size(), 0);

    // The blank entry is ignored; the other three expressions add 10 each, which makes 30 and
    // already reaches this level.
    const auto marked = analyze_style("uno dos tres", {"uno", " ", "dos", "tres"});
    EXPECT_EQ(marked.score, 30);
    EXPECT_EQ(marked.level, "Muchas señales");
    EXPECT_EQ(analyze_style("", {}).level, "Sin señales");

    // Whoever avoids an expression avoids it in the plural too.
    for (const auto& [text, excerpt] : {std::pair("Hay remedios milagrosos.", "remedios milagrosos"),
                                        {"¿Un Remedio  milagroso?", "Remedio  milagroso"},
                                        {"Hay remedios y uno milagroso.", ""}}) {
        // An empty excerpt in the table stands for no finding. The excerpt is quoted as written,
        // with its capitals and its double space.
        const auto findings = analyze_style(text, {"remedio milagroso"}).findings;
        EXPECT_EQ(findings.empty() ? "" : findings.at(0).matches.at(0).excerpt, excerpt) << text;
    }
}

TEST(Style, SignalsFireBeyondTheirThresholdOnly)
{
    const std::string filler = "voz ";
    // Five among 124 words is just over 4 %; five among 125 is exactly 4 % and no longer fires.
    // The filler itself must never set off the signal.
    EXPECT_TRUE(signals(repeated("tensión ", 5) + repeated(filler, 119)).contains("REPETITION"));
    EXPECT_FALSE(signals(repeated("tensión ", 5) + repeated(filler, 120)).contains("REPETITION"));
    // Four dashes to 266 words are 15.04 per thousand, to 267 words 14.98, so the limit lies
    // between.
    EXPECT_TRUE(signals(repeated("— ", 4) + repeated(filler, 266)).contains("DASHES"));
    EXPECT_FALSE(signals(repeated("— ", 4) + repeated(filler, 267)).contains("DASHES"));

    // Three sentences with the same opening fire, whatever the capitals or the comma after it; two
    // don't.
    EXPECT_TRUE(signals("Además, va. Además va. ADEMÁS viene. Fin.").contains("REPEATED_OPENING"));
    EXPECT_FALSE(signals("Así va. Así viene. Fin.").contains("REPEATED_OPENING"));

    const std::string triad = "Mejora el sueño, el ánimo y la memoria. ";
    const std::string contrast = "No solo mejora el sueño, sino también el ánimo. ";
    // Both texts have four sentences; two built on a pattern are enough, one isn't.
    EXPECT_TRUE(signals(triad + contrast + "Uno va. Otro viene.").contains("PARALLELISM"));
    EXPECT_FALSE(signals(triad + "Uno va. Otro viene. Y ya.").contains("PARALLELISM"));

    // Two connectors in five sentences fire, one in five doesn't.
    EXPECT_TRUE(signals("Además va. Sin embargo no. Uno. Dos. Tres.").contains("CONNECTORS"));
    EXPECT_FALSE(signals("Además va. Uno. Dos. Tres. Cuatro.").contains("CONNECTORS"));

    // Each sentence has 1 + 8 + 1 = 10 words. Six of equal length are needed before the rhythm
    // counts as uniform.
    const std::string ten = "Voz " + repeated(filler, 8) + "fin. ";
    EXPECT_TRUE(signals(repeated(ten, 6)).contains("UNIFORM_RHYTHM"));
    EXPECT_FALSE(signals(repeated(ten, 5)).contains("UNIFORM_RHYTHM"));
}

}
