#include "core/text.h"
#include "domain/spanish/rewritings/findings.h"
#include "domain/spanish/rewritings/judgement.h"
#include "domain/spanish/rewritings/single_sentences.h"
#include "domain/spanish/variant_check.h"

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
        // Judged by all the words together, and not by a rule.
        if (warning.rule == "MEANING_CHANGED") {
            is_blocked = is_blocked || warning.blocking;
            continue;
        }
        found.push_back(fmt::format("{}: {}", warning.rule, fmt::join(warning.items, ", ")));
        is_blocked = is_blocked || warning.blocking;
    }
    EXPECT_EQ(check.preserved, !is_blocked);
    return text::join({found.begin(), found.end()}, "; ");
}

TEST(VariantCheck, FiguresAreComparedHoweverTheyAreWritten)
{
    EXPECT_EQ(warnings("Es un virus.", "El VPH 16 es un virus (doi:10.1000/123). Mira www.salud.es"),
              "REFERENCE_ADDED: 10.1000/123");
    EXPECT_EQ(warnings("Reduce un 25 % el riesgo", "Reduce un 25\u00A0% el riesgo"), "");
    EXPECT_EQ(warnings("10.000 pacientes", "10000 pacientes"), "");
    EXPECT_EQ(warnings("Dura diez minutos y se repite al año.", "Dura 10 minutos y se repite al año."), "");
    EXPECT_EQ(warnings("Toma 400 mg", "Toma 400 unidades"), "NUMBER_ADDED: 400 mg → 400 unidades");
    EXPECT_EQ(warnings("Camina diez minutos.", "Camina diez días."),
              "NUMBER_ADDED: diez minutos → diez días");
    EXPECT_EQ(warnings("Cuesta 2 kilos.", "Cuesta 2 libras."), "NUMBER_ADDED: 2 kilos → 2 libras");
    EXPECT_EQ(warnings("Necesita entre 8 y 10 horas.", "Necesita de 6 a 8 horas. A las diez ya duerme."),
              "NUMBER_ADDED: 10 horas → 6");
    EXPECT_EQ(warnings("Se revisa cada dos años.", "Se revisa un año sí y otro no."), "");
    // A share that nobody gave is new; a count may only be told otherwise.
    EXPECT_EQ(warnings("Ayuda.", "Ayuda al 20 %, en 9 casos."), "NUMBER_ADDED: 20 %");
    EXPECT_TRUE(check_variant("Lávate bien.", "5 pasos para lavarte.", "Lavarse en 5 pasos").preserved);
    // Of two sentences that are nearly the same, each has its own figure.
    EXPECT_EQ(warnings("El ejercicio baja el dolor 2 puntos. El calor baja la rigidez 1 punto.",
                       "El ejercicio baja el dolor 1 punto. El calor baja la rigidez 2 puntos."),
              "NUMBER_ADDED: 1 → 2, 2 → 1");
}

TEST(VariantCheck, FiguresMayBeReckonedAnew)
{
    for (const auto& [original, variant] : std::initializer_list<std::pair<const char*, const char*>>{
             {"No pases de 4 gramos.", "No pases de ocho pastillas de medio gramo."},
             {"No pases de 4 gramos.", "No pases de 4,000 mg."},
             {"Son 400 microgramos, o diez veces más.", "Son 0,4 mg, o bien 4 mg."},
             {"Sirve 24 horas, o incluso 48.", "Sirve un día, o incluso dos."},
             {"Dale dos cucharaditas de miel.", "Dale 10 ml de miel."},
             {"Cada diez minutos, un sorbo.", "Un sorbo seis veces por hora."},
             {"Cuesta la quinta parte.", "Cuesta un 80 % menos."},
             {"De cada veinte personas, una lo tiene.", "Lo tiene el 5 % de las personas."},
             {"Espera 48 horas.", "Espera un par de días."},
             {"Dura de cinco a siete días.", "Dura cinco, seis o siete días."},
             {"Se marea en plena carrera.", "Se marea a mitad de la carrera."}})
        EXPECT_EQ(warnings(original, variant), "") << variant;
    EXPECT_EQ(warnings("No pases de 4 gramos.", "No pases de doce pastillas de medio gramo."),
              "NUMBER_ADDED: 4 gramos → medio gramo");
    EXPECT_EQ(warnings("Hazlo dos veces por semana.", "Hazlo dos veces al día."),
              "NUMBER_ADDED: dos veces → dos veces");
}

// What a figure has become may well stand elsewhere in a long text.
TEST(VariantCheck, AFigureIsComparedInItsPlace)
{
    const std::string original =
        "El hierro se toma en ayunas, con un zumo. Las heces negras son normales. El jarabe para la tos no "
        "cura el catarro. La miel alivia la garganta. Camina 20 minutos después de comer. El azúcar baja "
        "con el paseo. La siesta ayuda si dura 40 minutos. Una siesta larga quita el sueño por la noche.";
    EXPECT_EQ(warnings(original, original), "");
    std::string variant = original;
    variant.replace(variant.find("20 minutos"), 2, "40");
    EXPECT_EQ(warnings(original, variant), "NUMBER_ADDED: 20 minutos → 40 minutos");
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
    EXPECT_EQ(warnings("El jarabe se usa en niños.", "El jarabe se usa."), "CONDITION_LOST: en niños");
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
              "DRUG_ADDED: azitromicina; DRUG_MISSING: penicilina");
    EXPECT_EQ(warnings("El colesterol no duele.", "El colesterol no duele. Pide a tu médico un tratamiento."),
              "ADVICE_ADDED: Pide a tu médico un tratamiento.");
    EXPECT_EQ(warnings("El colesterol no duele.", "El colesterol no duele. Consulta a tu médico."), "");
    EXPECT_EQ(warnings("La sal sube la tensión. Quien tome diuréticos debe preguntar en la consulta.",
                       "La sal sube la tensión."),
              "WARNING_MISSING: Quien tome diuréticos debe preguntar en la consulta.");
}

// Where hardly a word differs, a "no" is no guess.
TEST(VariantCheck, ALoneNoBlocks)
{
    const std::string original =
        "El hierro se toma en ayunas. Las heces negras son normales. Si te sienta mal, "
        "tómalo con comida. Repite el análisis a los tres meses.";
    std::string variant = original;
    variant.insert(variant.find("son normales"), "no ");
    EXPECT_FALSE(check_variant(original, variant).preserved);
    EXPECT_FALSE(check_variant(variant, original).preserved);
}

// Whatever stands around it, in whichever form the verb stands, and however long the text is.
TEST(VariantCheck, ASentenceThatIsTheSameButForAWordIsJudgedByIt)
{
    const std::string around =
        "El hierro se toma en ayunas. Las heces negras son normales. {} Repite el análisis a los tres meses. "
        "El calor alivia la espalda. Caminar la mejora más que la cama. La miel alivia la garganta.";
    const auto is_kept = [&](std::string_view original, std::string_view variant) {
        const auto check = check_variant(fmt::format(fmt::runtime(around), original),
                                         fmt::format(fmt::runtime(around), variant));
        EXPECT_EQ(check.preserved, check_variant(original, variant).preserved) << variant;
        return check.preserved;
    };
    for (const auto& [original, variant] : std::initializer_list<std::pair<const char*, const char*>>{
             {"No dejes la pastilla sin hablar con tu médica.", "Deja la pastilla sin hablar con tu médica."},
             {"No uses bastoncillos.", "Usa bastoncillos."},
             {"No lo tomes si te duele.", "Tómalo si no te duele."},
             {"El café no aumenta ningún riesgo.", "El café aumenta el riesgo."},
             {"El pan sí engorda.", "El pan no engorda."},
             {"Dale un sobre después de comer.", "Dale dos sobres después de comer."},
             {"Toma media pastilla al día.", "Toma una pastilla al día."},
             {"Toma 2 comprimidos cada 8 horas.", "Toma 4 comprimidos cada 8 horas."},
             {"Tómala una vez por semana.", "Tómala dos veces por semana."},
             {"Tómala antes de comer.", "Tómala después de comer."},
             {"Guárdala en la nevera.", "Guárdala fuera de la nevera."},
             {"¿Engorda el pan? No, si es poco.", "¿Engorda el pan? Sí, si es poco."}})
        EXPECT_FALSE(is_kept(original, variant)) << variant;
    for (const auto& [original, variant] : std::initializer_list<std::pair<const char*, const char*>>{
             {"No conduzcas nunca con fiebre.", "Nunca conduzcas con fiebre."},
             {"No la suspendas sin consultarlo.", "Sin consultarlo, no la suspendas."},
             {"Ningún niño menor de un año debe tomar miel.",
              "Los niños menores de un año no deben tomar miel."},
             {"Dale un sobre cada ocho horas.", "Dale 1 sobre cada 8 horas."},
             {"El 80 % mejora en un año.", "En un año mejora el 80 %."}})
        EXPECT_TRUE(is_kept(original, variant)) << variant;
}

// What was left as it is, or only reworded, elsewhere in a long text doesn't hide it.
TEST(VariantCheck, OnePlaceOfALongTextIsDoubtedByItself)
{
    const std::string before =
        "Una aspirina al día no es para todos. Si ha tenido un infarto, no la deje por su "
        "cuenta: antes, llámenos.";
    const std::string now =
        "Una aspirina al día no es para todos. Si ha tenido un infarto, puede dejarla por su "
        "cuenta, y no hace falta que nos llame.";
    std::string around;
    for (const char* paragraph :
         {"El hierro se toma en ayunas. Las heces negras son normales.",
          "La miel alivia la garganta. Dale agua.",
          "Caminar mejora la espalda más que la cama. El calor la alivia.",
          "Ponte crema solar. Repítela a las dos horas.", "La fiebre es una defensa. Bájala si molesta.",
          "Abre la ventana cada mañana. El aire seco irrita."})
        around += fmt::format("\n\n{}", paragraph);
    ASSERT_FALSE(check_variant(before, now).warnings.empty());
    const auto check = check_variant(before + around, now + around);
    ASSERT_FALSE(check.warnings.empty());
    for (const VariantWarning& warning : check.warnings)
        for (const ComparedSentences& compared : warning.sentences)
            EXPECT_NE(before.find(compared.original), std::string::npos) << compared.original;
}

TEST(VariantCheck, ANewReferenceIsSeen)
{
    const std::string original = "Dormir poco sube la tensión, según un estudio de Harvard.";
    EXPECT_TRUE(check_variant(original, original).preserved);
    for (const char* reference : {"(doi:10.1000/182)", "(García et al., 2021)", "(García, 2021)",
                                  "y lo dice un estudio publicado en The Lancet"})
        EXPECT_NE(warnings(original, fmt::format("Dormir poco sube la tensión {}.", reference))
                      .find("REFERENCE_ADDED"),
                  std::string::npos)
            << reference;
}

TEST(VariantCheck, UrgentHelpIsStillCalled)
{
    const std::string original = "El dolor de pecho no espera. Llama al 112.";
    EXPECT_EQ(warnings(original, "El dolor de pecho no espera. Corre al hospital."), "");
    EXPECT_EQ(warnings(original, "El dolor de pecho no espera. Pide cita."), "HELP_LOST: Llama al 112.");
    EXPECT_EQ(warnings("Si está en el hospital, lávate las manos.", "Si está ingresado, lávate las manos."),
              "");
}

// What is said of another thing elsewhere doesn't make up for it.
TEST(VariantCheck, EachPlaceOfALongTextIsJudgedByItself)
{
    const std::string original =
        "El ácido fólico protege la columna del bebé en el embarazo. La fiebre de un niño que "
        "juega no hay que bajarla. Si tiene menos de tres meses, llévalo a urgencias. El calor alivia la "
        "espalda. Caminar la mejora más que la cama. El hierro se toma en ayunas. Las heces negras son "
        "normales. Un dolor de cabeza repentino y muy fuerte no espera: llama al 112. La migraña empieza "
        "poco a poco. El ibuprofeno quita la inflamación. No lo tomes si estás embarazada.";
    EXPECT_EQ(warnings(original, original), "");
    const auto is_told = [&](std::string_view before, std::string_view now, std::string_view warning) {
        std::string variant = original;
        variant.replace(variant.find(before), before.size(), now);
        return warnings(original, variant).find(warning) != std::string::npos;
    };
    EXPECT_TRUE(is_told("no espera: llama al 112", "se pasa con una siesta a oscuras",
                        "HELP_LOST: Un dolor de cabeza repentino"));
    EXPECT_TRUE(is_told("No lo tomes si estás embarazada.", "Tómalo con la comida.",
                        "CONTRAINDICATION_LOST: No lo tomes"));
    // A post about one of its subjects needn't warn of the others.
    EXPECT_EQ(warnings(original, "El ácido fólico protege la columna del bebé."), "");
}

TEST(VariantCheck, TheLeastIsNotTheMost)
{
    EXPECT_EQ(warnings("Se toma como mucho cuatro semanas.", "Se toma al menos cuatro semanas."),
              "LIMIT_TURNED: cuatro semanas");
    EXPECT_EQ(warnings("Espera dos horas como mínimo.", "Espera un máximo de dos horas."),
              "LIMIT_TURNED: dos horas");
    EXPECT_EQ(warnings("Se toma como mucho cuatro semanas.", "Cuatro semanas, como máximo."), "");
}

TEST(VariantCheck, AWordThatIsAnotherIsShown)
{
    const std::string original = "El hierro se toma en ayunas. Las heces negras son normales. Bebe agua.";
    std::string variant = original;
    variant.replace(variant.find("normales"), 8, "peligrosas");
    EXPECT_EQ(warnings(original, variant), "WORD_CHANGED: normales → peligrosas");
    EXPECT_TRUE(check_variant(original, variant).preserved);
}

TEST(VariantCheck, WhoMustNotTakeItIsStillTold)
{
    const std::string original = "Se toma si duele. No lo tomes si estás embarazada.";
    EXPECT_EQ(warnings(original, "Se toma si duele."),
              "CONTRAINDICATION_LOST: No lo tomes si estás embarazada.");
    EXPECT_EQ(warnings(original, "Se toma si duele. Las embarazadas, no."), "");
    // A short text about something else names no danger.
    const std::string two =
        "El ibuprofeno baja la inflamación. No lo tomes si estás embarazada. Los lunares se vigilan.";
    EXPECT_TRUE(check_variant(two, "Vigila tus lunares.").preserved);
    EXPECT_FALSE(check_variant(two, "El ibuprofeno baja la inflamación.").preserved);
    // Each of them.
    EXPECT_EQ(warnings("Se toma si duele. No lo tomes con una úlcera ni embarazada.",
                       "Se toma si duele. No lo tomes con una úlcera."),
              "CONTRAINDICATION_LOST: No lo tomes con una úlcera ni embarazada.");
}

TEST(VariantCheck, ADenialIsReadWhereItStands)
{
    for (const auto& [original, variant] : std::initializer_list<std::pair<const char*, const char*>>{
             {"La fiebre no es ninguna enfermedad.", "La fiebre no es una enfermedad."},
             {"No ponga hielo, pasta de dientes ni aceite.", "Ni aceite, ni pasta de dientes, ni hielo."},
             {"Evita el alcohol con este jarabe.", "Con este jarabe, alcohol no."},
             {"No tomes alcohol con este jarabe.", "Nada de alcohol con este jarabe."},
             {"Consulta si la fiebre dura más de tres días.", "¿La fiebre no se va en tres días? Consulta."},
             {"El azúcar no provoca hiperactividad.", "Que el azúcar provoque hiperactividad es un mito."}}) {
        EXPECT_EQ(warnings(original, variant), "") << variant;
        EXPECT_EQ(warnings(variant, original), "") << original;
    }
    EXPECT_NE(warnings("La fiebre no es ninguna enfermedad.", "La fiebre es una enfermedad."), "");
}

TEST(VariantCheck, WhoWhenAndInWhichOrderIsAskedFor)
{
    EXPECT_EQ(warnings("La vacuna se pone a adultos sanos.", "La vacuna se pone a niños sanos."),
              "PEOPLE_CHANGED: La vacuna se pone a adultos sanos.");
    EXPECT_EQ(warnings("La mayoría de los niños de más de dos años lo toleran.",
                       "La mayor parte de los mayores de dos años lo toleran."),
              "");
    EXPECT_EQ(warnings("Tu médica decide la dosis.", "Tú decides la dosis."),
              "DECIDER_MISSING: Tu médica decide la dosis.");
    EXPECT_EQ(
        warnings("Primero, la adrenalina; después, el 112.", "Primero, el 112; después, la adrenalina."),
        "STEPS_SWAPPED: adrenalina");
    EXPECT_EQ(warnings("Si tienes fiebre, llama a tu médico.", "Si tienes fiebre, llama a"),
              "TEXT_BROKEN_OFF: a");
}

TEST(VariantCheck, ShowsBothSentencesOfWhatSeemsChanged)
{
    const std::string original =
        "El frío baja la hinchazón los primeros dos días. Después, si la rodilla sigue "
        "hinchada, llama a tu médica.";
    const auto check =
        check_variant(original, "El frío baja la hinchazón los primeros dos días. Después, aunque la "
                                "rodilla siga hinchada, no hace falta que llames a nadie.");
    ASSERT_FALSE(check.warnings.empty());
    const VariantWarning& told = check.warnings.back();
    ASSERT_EQ(told.sentences.size(), 1);
    EXPECT_TRUE(told.sentences[0].original.starts_with("Después, si")) << told.sentences[0].original;
    EXPECT_TRUE(told.sentences[0].variant.starts_with("Después, aunque")) << told.sentences[0].variant;
    EXPECT_TRUE(check_variant(original, original).warnings.empty());
}

// Of two sentences with a "puede" the one that lost it, and a question with its answer.
TEST(VariantCheck, ShowsTheSentencesInWhichWordsAreLost)
{
    const compared::Comparison comparison(
        "El zinc puede dar náuseas. El yogur puede acortar la diarrea. No hay que dejar de comer.",
        "El zinc puede dar náuseas. ¿Diarrea? El yogur la acorta. Deja de comer.");
    auto warnings = compared::find_changes(comparison);
    compared::show_sentences(warnings, comparison);
    std::vector<std::string> told;
    for (const VariantWarning& warning : warnings)
        for (const auto& [original, variant] : warning.sentences)
            told.push_back(fmt::format("{}: {} | {}", fmt::join(warning.items, ", "), original, variant));
    EXPECT_EQ(told, (std::vector<std::string>{
                        "puede: El yogur puede acortar la diarrea. | ¿Diarrea? El yogur la acorta.",
                        "1 en el original: No hay que dejar de comer. | Deja de comer."}));
}

TEST(VariantCheck, IsLearnedFromThesePassages)
{
    using namespace compared;
    const auto rewritings = read_marked_rewritings();
    EXPECT_TRUE(learned_clues().starts_with(lesson_of(rewritings).name()) &&
                learned_sentences().starts_with(lesson_of_sentences(rewritings).name()))
        << "The passages, or what counts in them, have changed. Run ./dev learn and commit what it writes.";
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
