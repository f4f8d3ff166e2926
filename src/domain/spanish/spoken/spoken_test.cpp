/*
 * Pins down how spoken Spanish is judged: which clips and cuts are safe, where sentences and
 * topics begin, what is small talk or filler, and how corrections reach a title. The safety cases
 * write a talk as plain sentences, place clip and cuts by counting words, and compare the rules
 * that come back as one string, in which empty means no complaint. Neighbouring cases often differ
 * in one detail, and that detail is the border of a rule.
 */
#include "domain/spanish/spoken/corrections.h"
#include "domain/spanish/spoken/fillers.h"
#include "domain/spanish/spoken/neighbours.h"
#include "domain/spanish/spoken/overlap.h"
#include "domain/spanish/spoken/phrases.h"
#include "domain/spanish/spoken/safety.h"
#include "domain/spanish/spoken/sentences.h"
#include "domain/spanish/spoken/topics.h"
#include "domain/spanish/spoken/transcript_fixture.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

// Half a second, the unit in which the cases count time.
constexpr std::int64_t WORD = 500'000'000;

// Counts from zero and leaves out last: in "Son veinte no perdón veinticinco gotas", words(1, 4)
// is "veinte no perdón".
TimeRange words(std::int64_t first, std::int64_t last)
{
    return {first * WORD, last * WORD};
}

// The rules that speak up, those that block with a "!".
std::string issues(const std::vector<std::string>& sentences, const TimeRange& clip,
                   const std::vector<TimeRange>& removed = {})
{
    // Clip and cuts are given in the times that transcript_of hands out, so a change of its timing
    // would move what the cases below cut.
    const EditorialSafety safety = check_safety(transcript_of(sentences).segments, clip, removed);
    std::vector<std::string> rules;
    for (const SafetyIssue& issue : safety.issues)
        rules.push_back(issue.rule + (issue.blocking ? "!" : ""));
    // Checked on each call, so that passed can't drift from the list of issues: it has to be true
    // exactly when none of them blocks.
    EXPECT_EQ(safety.passed, std::ranges::none_of(safety.issues, &SafetyIssue::blocking));
    return text::join({rules.begin(), rules.end()}, " ");
}

TEST(EditorialSafety, AClipKeepsWhatItsSentencesNeed)
{
    const std::string first = "Dormir bien ayuda.";
    const std::string plain = "Camina media hora cada día.";
    // The clip lies far behind the five words spoken.
    EXPECT_EQ(issues({plain}, words(100, 200)), "EMPTY_CLIP");
    EXPECT_EQ(issues({plain}, words(0, 5)), "");
    // The same sentence without its last two words. What is lost is harmless, so this is reported
    // but doesn't block, unlike the next two cases, which lose "no cura nada" and "30 %".
    EXPECT_EQ(issues({plain}, words(0, 3)), "CUT_MID_SENTENCE");
    EXPECT_EQ(issues({"El azúcar no cura nada."}, words(0, 2)), "CUT_NEGATION!");
    EXPECT_EQ(issues({"Mejora el 30 % de los pacientes."}, words(0, 2)), "CUT_RISK_ESTIMATE!");
    // A bare count that is left behind the end is no estimate of a risk.
    EXPECT_EQ(issues({"Vinieron tres pacientes ayer."}, words(0, 2)), "CUT_MID_SENTENCE");
    EXPECT_EQ(issues({"Tómalo cuando tengas fiebre."}, words(0, 2)), "CUT_CONDITION!");
    EXPECT_EQ(
        issues({"Las embarazadas pueden volar.", "Pero solo hasta la semana treinta y seis."}, words(0, 4)),
        "CUT_CONDITION!");
    // What is missed may stand in the sentence after the clip or, as in the next case, in the one
    // before it.
    EXPECT_EQ(issues({"Reduce el riesgo.", "Pasa de dos a uno."}, words(0, 3)), "CUT_RISK_ESTIMATE!");
    EXPECT_EQ(issues({"Pasa de dos a uno.", "Reduce el riesgo."}, words(6, 10)), "CUT_RISK_ESTIMATE!");
    EXPECT_EQ(issues({"Camina cada día y entonces..."}, words(0, 5)), "UNFINISHED_ENDING");
    // "Por tanto" needs something to follow from. At the start of the talk nothing was left out;
    // in the next case the clip begins behind the sentence it concludes from.
    EXPECT_EQ(issues({"Por tanto, camina."}, words(0, 3)), "");
    EXPECT_EQ(issues({first, "Por tanto, camina."}, words(4, 8)), "ORPHAN_CONCLUSION!");
    EXPECT_EQ(issues({first, "Pero camina."}, words(4, 8)), "CUT_CONDITION!");
    // A reference that hangs in the air is reported but doesn't block, whereas a conclusion or a
    // "pero" without its first half does.
    EXPECT_EQ(issues({first, "Eso ayuda."}, words(4, 8)), "ORPHAN_REFERENCE");
    // A short question may open a clip if its answer comes with it. The clip may also end far
    // behind the last word.
    EXPECT_EQ(issues({"Vamos con la siguiente.", "¿Y la sal?",
                      "La sal sube la tensión, y casi toda viene en el pan y los embutidos."},
                     words(5, 40)),
              "");
    // The reverse: an answer whose question was left out.
    EXPECT_EQ(issues({"¿Duele mucho?", "Un poco al principio."}, words(3, 8)), "ORPHAN_REFERENCE");
    EXPECT_EQ(issues({"Dicen que adelgaza.", "Se ha probado en mil personas."}, words(0, 3)),
              "UNFINISHED_ENDING");
}

TEST(EditorialSafety, ASentenceThatGoesIsMissedByTheOneItSpeaksOf)
{
    // Cuts exactly the second of three sentences, while the clip takes in the whole talk. The
    // transcript is built here only to learn the times of that sentence; issues builds the same
    // one again.
    const auto without_second = [](const std::string& first, const std::string& second,
                                   const std::string& third = "Camina cada día.") {
        const TimecodedTranscript said = transcript_of({first, second, third});
        const TranscriptSegment& gone = said.segments[1];
        return issues({first, second, third}, words(0, 60), {{gone.start_ns, gone.end_ns}});
    };
    EXPECT_EQ(without_second("La pastilla se puede dejar.", "Pero solo con buenas cifras."),
              "CUT_CONDITION!");
    // Without the denial the rumour would stand as the speaker's own claim.
    EXPECT_EQ(without_second("Dicen que engorda.", "No es verdad."), "CUT_NEGATION!");
    EXPECT_EQ(without_second("¿Se puede beber con esta pastilla?", "No, nunca."), "CUT_NEGATION!");
    // The warning doesn't name the ibuprofen it is about, and a harmless sentence follows, yet it
    // must be missed.
    EXPECT_EQ(without_second("El ibuprofeno baja la fiebre.",
                             "Si estás embarazada, ni se te ocurra: consulta antes.", "Se toma con comida."),
              "CUT_CONDITION!");
    // Said of whom it harms: however harmless the rest looks.
    EXPECT_NE(without_second("Vale, sigo.", "No lo tomes si estás embarazada de más de veinte semanas.",
                             "En ese caso, el paracetamol suele ser mejor idea."),
              "");
    EXPECT_NE(without_second("También los que convivimos con ellos.",
                             "Pero si tienes fiebre alta ese día, espera a que se te pase.", "Otra cosa."),
              "");
    // To whomever the speaker talks.
    for (const std::string warning :
         {"No toméis ibuprofeno si tenéis una úlcera.", "Si está embarazada, pregunte antes.",
          "En esos casos id a urgencias el mismo día."})
        EXPECT_NE(without_second("La espalda duele a casi todos.", warning, "Camina cada día."), "")
            << warning;
    // An anecdote may go, for the sentence before it says the same without it.
    EXPECT_EQ(without_second("El asma se controla.", "Mi hermana corre maratones."), "");
    // The denial goes, but the next sentence repeats it in nearly the same words, so nothing is
    // lost.
    EXPECT_EQ(without_second("Es un virus.", "No se cura con pastillas.", "No se cura con las pastillas."),
              "");
}

TEST(EditorialSafety, WhomToCallAndOnWhichConditionIsMissed)
{
    // words(5, 8) is "llama al" with the number, so that the condition would stay without what to
    // do.
    for (const std::string number : {"112", "911", "061", "131"})
        EXPECT_EQ(issues({"Si te duele el pecho, llama al " + number + " y siéntate."}, words(0, 10),
                         {words(5, 8)}),
                  "CUT_CONDITION!")
            << number;
    // From here on it is the condition that goes and the advice that stays: "si tienes fiebre",
    // "pero no si tenéis una úlcera", "si te cuesta respirar". Any issue will do.
    EXPECT_NE(issues({"Toma paracetamol si tienes fiebre.", "Bebe agua."}, words(0, 7), {words(2, 5)}), "");
    EXPECT_NE(issues({"El ibuprofeno alivia, pero no si tenéis una úlcera.", "Bebe agua."}, words(0, 11),
                     {words(3, 9)}),
              "");
    EXPECT_NE(issues({"Ve a urgencias si te cuesta respirar.", "No esperes."}, words(0, 9), {words(3, 7)}),
              "");
}

TEST(EditorialSafety, AMythIsNotCutOffFromItsRefutation)
{
    const std::string myth = "La miel cura la tos.";
    for (const std::string refutation :
         {"Mentira.", "Es falso.", "Es un mito.", "Al contrario.", "Pues no.", "Eso decían.", "Qué va.",
          "Eso es un mito.", "Pues eso es mentira."}) {
        const auto said = transcript_of({myth, refutation, "Duerme bien."});
        const TranscriptSegment& gone = said.segments[1];
        // The myth has five words, so this clip ends just before its refutation. The next check
        // loses the same sentence to a cut in the middle, and both must block.
        EXPECT_EQ(issues({myth, refutation, "Duerme bien."}, words(0, 5)), "CUT_NEGATION!") << refutation;
        EXPECT_EQ(issues({myth, refutation, "Duerme bien."}, words(0, 60), {{gone.start_ns, gone.end_ns}}),
                  "CUT_NEGATION!")
            << refutation;
    }
    // With a sentence in between, the refutation is further off: still reported, but it no longer
    // blocks.
    EXPECT_EQ(issues({myth, "Lo cree todo el mundo.", "Y es mentira."}, words(0, 5)), "CUT_CONDITION");
    // However long the speaker lets his listeners wait.
    TimecodedTranscript slow = transcript_of({myth, "Mentira."});
    // The times of the segment and of its only word move together, so that they still agree. The
    // myth ends at 5 and the refutation begins at 20, which makes 7.5 seconds of silence.
    slow.segments[1].start_ns = slow.segments[1].words[0].start_ns = 20 * WORD;
    slow.segments[1].end_ns = slow.segments[1].words[0].end_ns = 21 * WORD;
    EXPECT_FALSE(check_safety(slow.segments, words(0, 5)).passed);
    // A sentence that merely goes on to something else refutes nothing.
    EXPECT_EQ(issues({myth, "Vamos con la segunda pregunta."}, words(0, 5)), "");
}

TEST(Neighbours, AreJudgedByWhatWasLearnedFromTheseTexts)
{
    // The stored clues begin with the name of the lesson they were learned from. If today's texts
    // give another name, the clues are out of date and this fails before they can judge anything.
    EXPECT_TRUE(learned_clues().starts_with(lesson_of_neighbours().name()))
        << "The texts, or what counts in a sentence, have changed. Run ./dev learn and commit what it "
           "writes.";
}

TEST(HeardSentences, EndWhereTheSpeakerPauses)
{
    // 45 words are a segment wherever the speaker is.
    std::string said = "hola soy Ana";
    // Three words and fourteen times three make the 45.
    for (int count = 0; count < 14; ++count)
        said += " dormir bien ayuda";
    TimecodedTranscript transcript = transcript_of({said, "al corazón", "Y comer bien."});
    auto& segments = transcript.segments;
    // Taken from a transcript of its own, in which it comes first, and then moved to where the
    // first segment ends. Without a gap between them the two must be joined again.
    segments[1] = transcript_of({"al corazón"}).segments[0];
    const auto move = [](TranscriptSegment& segment, std::int64_t by) {
        segment.start_ns += by;
        segment.end_ns += by;
        for (Word& word : segment.words) {
            word.start_ns += by;
            word.end_ns += by;
        }
    };
    move(segments[1], segments[0].end_ns);
    move(segments[2], WORD);
    // After the greeting only a breath, after "ayuda" a pause.
    for (std::size_t word = 3; word < 45; ++word)
        segments[0].words[word].start_ns += WORD / 2;
    // Changes word 8 alone, the second "ayuda": its end moves forward by a whole WORD, which adds
    // to the half that the loop above put before word 9.
    for (std::size_t word = 0; word < 9; ++word)
        segments[0].words[word].end_ns -= word == 8 ? WORD : 0;
    std::vector<std::string> texts;
    for (const TranscriptSegment& sentence : heard_sentences(segments))
        texts.push_back(sentence.text);
    ASSERT_EQ(texts.size(), 4);
    // The greeting ends here although only a breath follows, so it isn't the length of the pause
    // alone that divides.
    EXPECT_EQ(texts[0], "hola soy Ana");
    EXPECT_EQ(texts[1], "dormir bien ayuda dormir bien ayuda");
    // The end of the first segment is no end of a sentence: the 36 words left of it run on into
    // "al corazón".
    EXPECT_TRUE(texts[2].ends_with("ayuda al corazón"));
    EXPECT_EQ(texts[3], "Y comer bien.");
}

TEST(HeardSentences, KnowGreetingsOutakesAndThanks)
{
    // Gives back what find_small_talk leaves; its answer has one entry for each sentence, in the
    // same order.
    const auto kept = [](const std::vector<std::string_view>& sentences) {
        std::vector<std::string_view> left;
        const auto found = find_small_talk(sentences);
        for (std::size_t index = 0; index < sentences.size(); ++index)
            if (!found[index])
                left.push_back(sentences[index]);
        return text::join(left, " ");
    };
    // Small talk goes from both ends, even where it is mixed with the topic, as in "hoy hablamos
    // de la sal". "Gracias a ella vivimos" stays, since it thanks nobody.
    EXPECT_EQ(kept({"Vale, ¿está grabando?", "Hola, soy Ana, médica, y hoy hablamos de la sal.",
                    "Bueno, pues, eh, vamos allá.", "La sal es sodio.", "Gracias a ella vivimos.",
                    "Gracias por verme.", "Corta."}),
              "La sal es sodio. Gracias a ella vivimos.");
    EXPECT_EQ(kept({"Vale, ¿se oye?", "Sí, espera, que empiezo otra vez.", "Hola a todos, ¿qué tal?",
                    "Y la colchicina, ay, perdón, repito.", "La colchicina con diarrea se deja.",
                    "Bueno, espero que os haya servido, muchas gracias por estar ahí y nos vemos pronto.",
                    "¿Ya?", "¿Lo cortas tú?"}),
              "La colchicina con diarrea se deja.");
    // A talk of nothing else may end up empty.
    EXPECT_EQ(kept({"Hola.", "Gracias."}), "");
    // Neither the sentence that is there to be heard first goes, nor a warning behind the thanks.
    EXPECT_EQ(kept({"Uno de cada tres deja la pastilla sin decirlo.", "Soy Ana, cardióloga.",
                    "La sal es sodio.", "Gracias por verme.", "Si te ahogas, llama al 112.", "Chao."}),
              "Uno de cada tres deja la pastilla sin decirlo. La sal es sodio. Si te ahogas, llama al 112.");
    // "Sí." alone is no outtake where it answers a question.
    EXPECT_EQ(kept({"¿Se puede tomar?", "Sí.", "Hasta la semana veinte."}),
              "¿Se puede tomar? Sí. Hasta la semana veinte.");
    EXPECT_EQ(kept({"La sal es sodio."}), "La sal es sodio.");
    // Each of these begins with or holds a word known from outtakes and goodbyes, but says
    // something about health.
    for (const std::string_view last : {"Mídela otra vez.", "Corta la uva en cuatro.",
                                        "Gracias al ejercicio bajó.", "Un beso puede contagiar un herpes."})
        EXPECT_EQ(kept({"La sal es sodio.", last}), fmt::format("La sal es sodio. {}", last));
}

TEST(HeardSentences, AreWrittenAnewWithoutWhatWasCut)
{
    const auto rest = [](const std::string& sentence, std::size_t first, std::size_t end) {
        const auto words = transcript_of({sentence}).segments[0].words;
        return text_of_rest(words, [&](const Word& word) {
            // Finds the index by the address of the word, so text_of_rest has to pass on the
            // elements of words themselves, not copies.
            const auto index = static_cast<std::size_t>(&word - words.data());
            return index < first || index >= end;
        });
    };
    EXPECT_EQ(rest("Eh, la sal es sodio.", 0, 1), "La sal es sodio.");
    // The opening mark goes with the word that is cut and must be given to the next one, which
    // also gets the capital.
    EXPECT_EQ(rest("¿Y el café quita el sueño?", 0, 1), "¿El café quita el sueño?");
    // Neither the question's marks nor the comma left alone may survive.
    EXPECT_EQ(rest("¿Eh? , pero sube.", 0, 1), "Pero sube.");
    // The comma led to what was cut; the sentence now ends there and needs its full stop.
    EXPECT_EQ(rest("Sube, creo yo.", 1, 3), "Sube.");
    EXPECT_EQ(rest("Sube.", 0, 1), "");
}

// In one word or four, and whether the speaker ever comes to a full stop.
TEST(EditorialSafety, ADenialIsNotCutOffFromWhatItDenies)
{
    // Without "No es" the rest would read as if the two were the same.
    EXPECT_EQ(issues({"No es lo mismo una alergia que una intolerancia."}, words(0, 40), {words(0, 2)}),
              "CUT_NEGATION!");
    const std::string talk = "el hombro congelado se deshiela solo aunque tarde y hay que moverlo cada día "
                             "un poco con calor antes y frío "
                             "después la infiltración ayuda al principio pero no sustituye a los ejercicios "
                             "y la cama tampoco ayuda nada "
                             "así que muévelo en la ducha y en el sofá y cuando te acuerdes";
    // words(27, 33) is "pero no sustituye a los ejercicios". What stays would praise the injection
    // without its limit, in a talk that has no mark to divide it.
    EXPECT_NE(issues({talk}, words(0, 80), {words(27, 33)}), "");
}

TEST(EditorialSafety, AWordMayGoOnlyWhereItIsSaidAgainBesideTheCut)
{
    const auto cuts = [](const std::string& sentence, const std::vector<TimeRange>& removed) {
        return issues({sentence}, words(0, 40), removed);
    };
    // The other "no" is too far away: right before the gap stands "y", right behind it "se".
    EXPECT_EQ(cuts("No duele y no se contagia.", {words(3, 4)}), "CUT_NEGATION!");
    // If the whole sentence goes, nothing is left that could mislead. Two cuts that together take
    // all of it, as in the next case, count the same.
    EXPECT_EQ(cuts("No duele y no se contagia.", {words(0, 6)}), "");
    EXPECT_EQ(cuts("No duele y no se contagia.", {words(0, 3), words(3, 6)}), "");
    EXPECT_EQ(cuts("Esto no no duele.", {words(1, 2)}), "");
    // One issue for each cut, as neither "no" is left to stand for the other.
    EXPECT_EQ(cuts("Esto no no duele.", {words(1, 2), words(2, 3)}), "CUT_NEGATION! CUT_NEGATION!");
    // "No es, eh," is said again as "no es", the hesitation not counting.
    EXPECT_EQ(cuts("Esto no es, eh, no es grave.", {words(1, 4)}), "");
    // The second "30 %" belongs to another group and doesn't stand beside the gap.
    EXPECT_EQ(cuts("Mejora al 30 % de cada grupo y al 30 % de todos.", {words(2, 4)}), "CUT_RISK_ESTIMATE!");
    EXPECT_EQ(cuts("Mejora a 30 a 30 personas.", {words(1, 3)}), "");
    EXPECT_EQ(cuts("Tómalo solo si duele.", {words(1, 2)}), "CUT_CONDITION!");
    EXPECT_EQ(cuts("Camina muy despacio.", {words(1, 2)}), "");
    // The figure taken back may go with its "no perdón"; the next case cuts the right one instead
    // and is blocked.
    EXPECT_EQ(cuts("Son veinte no perdón veinticinco gotas.", {words(1, 4)}), "");
    EXPECT_EQ(cuts("Son veinte no perdón veinticinco gotas.", {words(4, 5)}), "CUT_RISK_ESTIMATE!");
    // "En la piel no," only says once more what came before it.
    EXPECT_EQ(cuts("El hielo no va en la piel, en la piel no, va en un trapo.", {words(7, 11)}), "");
    // Between two commas and about the speaking itself, so its "no" denies nothing. The next case
    // stands between commas too, but holds an exception that matters.
    EXPECT_EQ(cuts("La prueba es gratis, no me sale la palabra, y no duele.", {words(4, 9)}), "");
    EXPECT_EQ(cuts("Se toma cada día, salvo si estás embarazada, con agua.", {words(4, 8)}),
              "CUT_CONDITION!");
}

TEST(EditorialSafety, WhatBeginsLikeADenialMayExplain)
{
    // The clip holds all fourteen words of the first sentence. The second begins with "No es", as
    // a refutation would, but explains a new point and takes nothing back.
    EXPECT_EQ(issues({"En 2015, un ensayo aleatorizado comparó dos objetivos de presión: 120 y 140 mmHg.",
                      "No es lo mismo reducir el riesgo relativo un 25 % que el riesgo absoluto."},
                     words(0, 14)),
              "");
}

TEST(Fillers, AreFoundWhereTheyFillAPause)
{
    const auto found = [](const std::string& sentence) {
        std::vector<std::string> texts;
        for (const CutSuggestion& cut : find_fillers(transcript_of({sentence})))
            texts.push_back(fmt::format("{} {:.2f}", *cut.text, cut.confidence));
        return text::join({texts.begin(), texts.end()}, "|");
    };
    // "mm" behind a figure is a unit, "mmm" a hesitation. The next cases do the same for "EM" in
    // capitals and for a figure written as a word.
    EXPECT_EQ(found("Eh, pues nada, mide 5 mm y mmm crece."), "Eh, 0.90|pues nada, 0.75|mmm 0.90");
    EXPECT_EQ(found("La EM no es em una infección."), "em 0.90");
    EXPECT_EQ(found("Mide cinco mm."), "");
    // Only the "vale" that is asked between marks is a filler, and a less certain one; the second
    // is a verb.
    EXPECT_EQ(found("Camina, ¿vale? Y vale la pena."), "¿vale? 0.55");
}

TEST(Overlap, CountsWordsThatTellSomething)
{
    const SaidTexts said({"El corazón sufre con la hipotensión", "un medico dijo", "de la", ""});
    // Of three telling words, "hipertensión", "daña" and "corazón", the first text has only the
    // last: "hipotensión" is close in spelling but means the opposite and mustn't count.
    EXPECT_EQ(said.shares("La hipertensión daña el corazón"), (std::vector<double>{1 / 3.0, 0, 0, 0}));
    // Accent and plural make no difference.
    EXPECT_EQ(said.shares("Los médicos"), (std::vector<double>{0, 1, 0, 0}));
    // Without a telling word the share is zero, not a division by zero.
    EXPECT_EQ(said.shares("de la"), (std::vector<double>(4)));
    EXPECT_EQ(said.unsaid_words("La hipertensión daña el corazón"),
              (std::vector<std::string>{"hipertension", "dana"}));
}

TEST(Topics, BeginWhereTheyAreAnnouncedOrMarked)
{
    const auto transcript = transcript_of(
        {"Hablamos del sueño.", "Dormir ayuda.", "Otro tema es el azúcar.", "El azúcar engorda."});
    // These point into transcript, which must live as long as they are used.
    std::vector<const TranscriptSegment*> segments;
    for (const TranscriptSegment& segment : transcript.segments)
        segments.push_back(&segment);
    SessionMarker marker = {.at_ns = transcript.segments[3].start_ns, .kind = MarkerKind::SCENE_START};
    // The first sentence begins a topic anyway, the third announces one, and the fourth does so
    // only by the marker at its start. A marker of a good take, below, adds nothing.
    EXPECT_EQ(topic_starts(segments, {marker}), (std::vector<std::size_t>{0, 2, 3}));
    marker.kind = MarkerKind::GOOD_TAKE;
    EXPECT_EQ(topic_starts(segments, {marker}), (std::vector<std::size_t>{0, 2}));
}

}

// "Riesgo" was heard twice and corrected once, so the words around it must tell which one a title
// quotes. "Riesgo relativo" changes and keeps its capital, "riesgo absoluto" stays, and so does
// the last title, which names neither.
TEST(Corrections, OfAWordThatStandsTwiceATitleGetsOnlyTheOneThatWasWrong)
{
    constexpr const char* HEARD = "Baja el riesgo relativo un 25 % y el riesgo absoluto un 1 %.";
    constexpr const char* WRITTEN = "Baja el peligro relativo un 25 % y el riesgo absoluto un 1 %.";
    const std::pair<const char*, const char*> cases[] = {
        {"Baja el riesgo relativo un 25 % y el riesgo…", "Baja el peligro relativo un 25 % y el riesgo…"},
        {"El riesgo absoluto", "El riesgo absoluto"},
        {"Riesgo relativo", "Peligro relativo"},
        {"Lo que baja el riesgo", "Lo que baja el riesgo"},
    };
    for (const auto& [title, expected] : cases)
        EXPECT_EQ(rewritten_title(title, HEARD, WRITTEN), expected);
}

}
