#include "domain/spoken/fillers.h"
#include "domain/spoken/overlap.h"
#include "domain/spoken/phrases.h"
#include "domain/spoken/safety.h"
#include "domain/spoken/topics.h"
#include "domain/spoken/transcript_fixture.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace vellamor::spoken
{

namespace
{

constexpr std::int64_t WORD = 500'000'000;

TimeRange words(std::int64_t first, std::int64_t last)
{
    return {first * WORD, last * WORD};
}

// The rules that speak up, those that block with a "!".
std::string issues(const std::vector<std::string>& sentences, const TimeRange& clip,
                   const std::vector<TimeRange>& removed = {})
{
    const EditorialSafety safety = check_safety(transcript_of(sentences).segments, clip, removed);
    std::vector<std::string> rules;
    for (const SafetyIssue& issue : safety.issues)
        rules.push_back(issue.rule + (issue.blocking ? "!" : ""));
    EXPECT_EQ(safety.passed, std::ranges::none_of(safety.issues, &SafetyIssue::blocking));
    return text::join({rules.begin(), rules.end()}, " ");
}

TEST(EditorialSafety, AClipKeepsWhatItsSentencesNeed)
{
    const std::string first = "Dormir bien ayuda.";
    const std::string plain = "Camina media hora cada día.";
    EXPECT_EQ(issues({plain}, words(100, 200)), "EMPTY_CLIP");
    EXPECT_EQ(issues({plain}, words(0, 5)), "");
    EXPECT_EQ(issues({plain}, words(0, 3)), "CUT_MID_SENTENCE");
    EXPECT_EQ(issues({"El azúcar no cura nada."}, words(0, 2)), "CUT_NEGATION!");
    EXPECT_EQ(issues({"Mejora el 30 % de los pacientes."}, words(0, 2)), "CUT_RISK_ESTIMATE!");
    EXPECT_EQ(issues({"Vinieron tres pacientes ayer."}, words(0, 2)), "CUT_MID_SENTENCE");
    EXPECT_EQ(issues({"Tómalo cuando tengas fiebre."}, words(0, 2)), "CUT_CONDITION!");
    EXPECT_EQ(issues({plain, "Pero descansa después."}, words(0, 5)), "CUT_CONDITION!");
    EXPECT_EQ(issues({"Reduce el riesgo.", "Pasa de dos a uno."}, words(0, 3)), "CUT_RISK_ESTIMATE!");
    EXPECT_EQ(issues({"Pasa de dos a uno.", "Reduce el riesgo."}, words(6, 10)), "CUT_RISK_ESTIMATE!");
    EXPECT_EQ(issues({"Camina cada día y entonces..."}, words(0, 5)), "UNFINISHED_ENDING");
    EXPECT_EQ(issues({"Por tanto, camina."}, words(0, 3)), "");
    EXPECT_EQ(issues({first, "Por tanto, camina."}, words(4, 8)), "ORPHAN_CONCLUSION!");
    EXPECT_EQ(issues({first, "Pero camina."}, words(4, 8)), "CUT_CONDITION!");
    EXPECT_EQ(issues({first, "Eso ayuda."}, words(4, 8)), "ORPHAN_REFERENCE");
}

TEST(EditorialSafety, AWordMayGoOnlyWhereItIsSaidAgainBesideTheCut)
{
    const auto cuts = [](const std::string& sentence, const std::vector<TimeRange>& removed) {
        return issues({sentence}, words(0, 40), removed);
    };
    EXPECT_EQ(cuts("No duele y no se contagia.", {words(3, 4)}), "CUT_NEGATION!");
    EXPECT_EQ(cuts("No duele y no se contagia.", {words(0, 6)}), "");
    EXPECT_EQ(cuts("No duele y no se contagia.", {words(0, 3), words(3, 6)}), "");
    EXPECT_EQ(cuts("Esto no no duele.", {words(1, 2)}), "");
    EXPECT_EQ(cuts("Esto no no duele.", {words(1, 2), words(2, 3)}), "CUT_NEGATION! CUT_NEGATION!");
    EXPECT_EQ(cuts("Esto no es, eh, no es grave.", {words(1, 4)}), "");
    EXPECT_EQ(cuts("Mejora al 30 % de cada grupo y al 30 % de todos.", {words(2, 4)}), "CUT_RISK_ESTIMATE!");
    EXPECT_EQ(cuts("Mejora a 30 a 30 personas.", {words(1, 3)}), "");
    EXPECT_EQ(cuts("Tómalo solo si duele.", {words(1, 2)}), "CUT_CONDITION!");
    EXPECT_EQ(cuts("Camina muy despacio.", {words(1, 2)}), "");
}

TEST(Fillers, AreFoundWhereTheyFillAPause)
{
    const auto found = [](const std::string& sentence) {
        std::vector<std::string> texts;
        for (const CutSuggestion& cut : find_fillers(transcript_of({sentence})))
            texts.push_back(fmt::format("{} {:.2f}", *cut.text, cut.confidence));
        return text::join({texts.begin(), texts.end()}, "|");
    };
    EXPECT_EQ(found("Eh, pues nada, mide 5 mm y mmm crece."), "Eh, 0.90|pues nada, 0.75|mmm 0.90");
    EXPECT_EQ(found("La EM no es em una infección."), "em 0.90");
    EXPECT_EQ(found("Mide cinco mm."), "");
    EXPECT_EQ(found("Camina, ¿vale? Y vale la pena."), "¿vale? 0.55");
}

TEST(Overlap, CountsWordsThatTellSomething)
{
    const SaidTexts said({"El corazón sufre con la hipotensión", "un medico dijo", "de la", ""});
    EXPECT_EQ(said.shares("La hipertensión daña el corazón"), (std::vector<double>{1 / 3.0, 0, 0, 0}));
    EXPECT_EQ(said.shares("Los médicos"), (std::vector<double>{0, 1, 0, 0}));
    EXPECT_EQ(said.shares("de la"), (std::vector<double>(4)));
    EXPECT_EQ(said.unsaid_words("La hipertensión daña el corazón"),
              (std::vector<std::string>{"hipertension", "dana"}));
}

TEST(Topics, BeginWhereTheyAreAnnouncedOrMarked)
{
    const auto transcript = transcript_of(
        {"Hablamos del sueño.", "Dormir ayuda.", "Otro tema es el azúcar.", "El azúcar engorda."});
    std::vector<const TranscriptSegment*> segments;
    for (const TranscriptSegment& segment : transcript.segments)
        segments.push_back(&segment);
    SessionMarker marker = {.at_ns = transcript.segments[3].start_ns, .kind = MarkerKind::SCENE_START};
    EXPECT_EQ(topic_starts(segments, {marker}), (std::vector<std::size_t>{0, 2, 3}));
    marker.kind = MarkerKind::GOOD_TAKE;
    EXPECT_EQ(topic_starts(segments, {marker}), (std::vector<std::size_t>{0, 2}));
}

}

}
