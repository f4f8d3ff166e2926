/*
 * Checks, with whole Spanish sentences, how an opening is scored, which ones count as misleading,
 * which ones are proposed for a topic, and when a conflict of interest must be stated. Results are
 * first flattened into one short string, so that a single comparison covers number, flag and
 * reasons together. The exact texts are part of the expectations: a new wording of a reason or a
 * template has to be changed here too.
 */
#include "editorial/language/openings.h"

#include "editorial/language/conflicts.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <gtest/gtest.h>

namespace vellamor::editorial
{

namespace
{

// Puts a "!" behind the number when the hook misleads, so "45!: ..." is a clarity of 45 and
// misleading, while "49: ..." is merely a poor score.
std::string judged(std::string_view hook)
{
    const HookScore score = score_hook(hook, "user");
    return fmt::format("{}{}: {}", score.clarity, score.misleading ? "!" : "", fmt::join(score.reasons, " "));
}

TEST(Openings, ScoreTellsItsReasons)
{
    // Signs and spaces without a word count as empty, and then this is the only reason given.
    EXPECT_EQ(judged(" ¿? "), "0: Está vacío.");
    EXPECT_EQ(judged("Menos sal y más vida para ti y los que van contigo"),
              "88: Longitud adecuada para decirlo de una vez (12 palabras). Vocabulario llano.");
    // The phrases are listed with "los médicos odian" first although "El secreto" opens the
    // sentence: the order is that of the lists, as in promises_of, and not that of the text.
    EXPECT_EQ(
        judged("El secreto que los médicos odian"),
        "45!: Longitud adecuada para decirlo de una vez (6 palabras). Vocabulario llano. Fórmulas de cebo "
        "(los médicos odian, el secreto): prometen más de lo que la evidencia permite.");
    EXPECT_EQ(judged("EL AZÚCAR ENGORDA"),
              "49: Demasiado corto para anunciar de qué va la pieza. Vocabulario llano. Todo en "
              "mayúsculas: se lee como un grito.");
}

TEST(Openings, OnlyPromisesMislead)
{
    // The origin is left empty here, as only the flag is looked at. The question with "¿Sabías
    // que...?" belongs to this group because it takes its claim for granted.
    for (const char* hook : {"Funciona siempre, nunca falla", "Los antibióticos curan la gripe",
                             "La miel cura la tos", "¿Sabías que los antibióticos curan la gripe?",
                             "Este jarabe elimina la tos", "Una vacuna sin riesgos",
                             "«Esta crema elimina las arrugas»", "La dieta milagro que te quita diez kilos"})
        EXPECT_TRUE(score_hook(hook, "").misleading) << hook;
    // What is asked, denied, refuted, made a condition or advised promises nothing.
    for (const char* hook :
         {"La vitamina C no cura el resfriado", "Ningún antibiótico cura la gripe",
          "No está demostrado que ayude a nadie mayor", "Tómalo siempre que tu médico lo indique",
          "No mezcles nunca ibuprofeno y Sintrom", "¿Te han dicho que el ibuprofeno cura la gripe? Es falso.",
          "Dicen que el limón cura el cáncer. No.", "Mito: los antibióticos curan la gripe.",
          "No hay dietas milagro", "La gripe se cura sola", "Todos tenemos un cajón lleno de pastillas",
          "La penicilina cura a nueve de cada diez"})
        EXPECT_FALSE(score_hook(hook, "").misleading) << hook;
}

TEST(Openings, TemplatesTakeTopicVoiceAndThesis)
{
    BrandVoice voice;
    voice.grammatical_person = GrammaticalPerson::THIRD;
    voice.allowed_hooks = {"Tres mitos sobre {tema}", "Sin marca"};
    // The topic comes with spaces and a final period, which must be gone inside a template: "Tres
    // mitos sobre VIH y embarazo". Of the thesis, only the first sentence is expected as a hook.
    const auto hooks =
        propose_hooks(" VIH y embarazo. ", {"Una frase con cinco palabras. Otra."}, Audience::PRESS, voice);
    std::vector<std::string> texts;
    for (const HookScore& hook : hooks)
        texts.push_back(hook.text);
    // The number is exact, so another template that fits this topic, audience and voice changes
    // it.
    EXPECT_EQ(texts.size(), 6);
    for (const char* text : {"Tres mitos sobre VIH y embarazo", "Una frase con cinco palabras.",
                             "Si vas a informar sobre esto, esto te interesa: VIH y embarazo."})
        EXPECT_NE(std::ranges::find(texts, text), texts.end()) << text;
    // A topic of nothing but periods gives no hooks at all, even when there is a thesis to quote.
    EXPECT_TRUE(propose_hooks("...", {"Una tesis que nadie usa."}, Audience::PRESS, voice).empty());

    const auto proposed = [&](std::string_view title, std::string_view wanted) {
        const auto found = propose_hooks(title, {}, Audience::PATIENTS, voice);
        return std::ranges::find(found, wanted, &HookScore::text) != found.end();
    };
    // A topic that is already a question stays whole and is followed by a statement; it must not
    // be put inside a second question.
    EXPECT_TRUE(
        proposed("¿Sirve la vitamina D?", "¿Sirve la vitamina D? Lo que sabemos y lo que todavía no."));
    EXPECT_FALSE(proposed("¿Sirve la vitamina D?", "¿Sirve la vitamina D: ¿qué sabemos de verdad?"));
    EXPECT_TRUE(proposed("El café no deshidrata", "El café no deshidrata."));
    // Of a topic with a colon, the part before it can be asked about alone: "Sal: cuánta es
    // demasiada" becomes "Sal: ¿qué sabemos de verdad?".
    EXPECT_TRUE(proposed("Sal: cuánta es demasiada", "Sal: ¿qué sabemos de verdad?"));
    EXPECT_TRUE(proposed("Interacciones: ¿qué no mezclar?", "Interacciones: ¿qué no mezclar?"));
    EXPECT_TRUE(proposed("Interacciones: ¿qué no mezclar?", "Interacciones: lo que sabemos y lo que todavía "
                                                            "no."));
}

TEST(Conflicts, WholeTermsWithinTheirPeriodMustBeStated)
{
    // The topic of a single space must match nothing, or the counts below would be higher.
    const std::vector<ConflictDisclosure> disclosures = {{.entity = "Lab",
                                                          .products = {"ensayo clínico"},
                                                          .topics = {" "},
                                                          .period_end = "2024-03-01",
                                                          .statement = "Cobro de Lab.",
                                                          .sponsored_content = true}};
    // Gives matches and statements as "1 0", and checks on each call that a text is sponsored
    // exactly when something has to be stated.
    const auto statements = [&](std::string_view text, std::string_view day) {
        const auto result = match_terms(disclosures, text, day);
        EXPECT_EQ(result.sponsored, !result.statements.empty());
        return fmt::format("{} {}", result.matches.size(), result.statements.size());
    };
    // The day is still within the period, so the zeros come from "Lab" being just a part of a
    // longer word.
    EXPECT_EQ(statements("Laboratorio", "2024-03-01"), "0 0");
    // The last day of the period counts, and capitals make no difference.
    EXPECT_EQ(statements("El LAB, ayer", "2024-03-01"), "1 1");
    // One day later the term is still found, without its accent too, but there is nothing left to
    // state.
    EXPECT_EQ(statements("Un Ensayo Clinico.", "2024-03-02"), "1 0");
}

}

}
