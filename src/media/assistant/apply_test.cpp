#include "media/assistant/apply.h"
#include "media/assistant/assistant_fixture.h"

namespace vellamor::media
{

namespace
{

class AssistantApply : public AssistantFixture
{
protected:
    AssistantProposal proposal(AssistantParams params, const TimeRange& session,
                               const TimeRange& range = {1, 2})
    {
        const auto kind = static_cast<AssistantOpKind>(params.index());
        return {.id = std::string(to_text(kind)),
                .kind = kind,
                .range = range,
                .session_range = session,
                .params = std::move(params)};
    }

    // "2.0-4.5 of 18.0": the new items' times and the length of the piece, or why there is none.
    std::string apply(const EditDecisionList& edl, const AssistantProposal& wanted)
    {
        const auto result = apply_proposals(context, {edl, {wanted}});
        if (!result.skipped.empty())
            return result.skipped[0].reason;
        std::string text;
        for (const EdlTrack& track : result.edl.tracks)
            for (const EdlItem& item : track.items)
                if (!std::holds_alternative<MediaItem>(item.kind) &&
                    !std::holds_alternative<SubtitleItem>(item.kind))
                    text += fmt::format("{}{:.1f}-{:.1f}", text.empty() ? "" : " ",
                                        static_cast<double>(item.timeline.start_ns) / 1e9,
                                        static_cast<double>(item.timeline.end_ns) / 1e9);
        return fmt::format("{} of {:.1f}", text, static_cast<double>(result.edl.duration_ns) / 1e9);
    }
};

constexpr TimeRange seconds(double start, double end)
{
    return {static_cast<std::int64_t>(start * 1e9), static_cast<std::int64_t>(end * 1e9)};
}

const std::string GONE = "Ese tramo ya no está en la pieza (se ha cortado o movido).";

TEST_F(AssistantApply, EachKindBecomesItsEdit)
{
    // 20 seconds, of which the piece leaves out 4 to 6.
    const EditDecisionList edl = record({"a b c d e f g h i j k l m n o p q r s t"}, {{8, 12}});
    ASSERT_EQ(edl.duration_ns, 18 * SECOND);
    const auto made = [&](AssistantParams params, const TimeRange& session, const TimeRange& range = {1, 2}) {
        return apply(edl, proposal(std::move(params), session, range));
    };
    EXPECT_EQ(made(ChapterParams{"Título"}, seconds(6, 8.5)), "4.0-6.5 of 18.0");
    EXPECT_EQ(made(ChapterParams{"Título"}, seconds(19, 20)), "17.0-18.0 of 18.0");
    EXPECT_EQ(made(ChapterParams{" "}, seconds(6, 8.5)), "Un capítulo necesita un título.");
    EXPECT_EQ(made(ChapterParams{"Título"}, seconds(5, 7.5)), GONE);
    // Its sentence began where the cut begins.
    EXPECT_EQ(made(ChapterParams{"Título"}, seconds(4, 6.5)), GONE);
    EXPECT_EQ(made(TransitionParams{TransitionStyle::CROSSFADE, 500}, seconds(6, 6)), "3.8-4.2 of 18.0");
    EXPECT_EQ(made(TransitionParams{TransitionStyle::FADE, 500}, seconds(0, 0), seconds(0, 0.5)),
              "0.0-0.5 of 18.0");
    EXPECT_EQ(made(TransitionParams{TransitionStyle::FADE, 500}, seconds(20, 20)), "17.5-18.0 of 18.0");
    EXPECT_EQ(made(TransitionParams{TransitionStyle::FADE, 50}, seconds(20, 20)),
              "Una transición debe durar entre 100 y 1000 milisegundos.");
    EXPECT_EQ(made(SubtitleEmphasisParams{{"a"}}, seconds(3, 7)), "3.0-5.0 of 18.0");
    EXPECT_EQ(made(CutParams{}, seconds(7, 9)), " of 16.0");
    EXPECT_EQ(made(CutParams{}, seconds(3, 7)), GONE);
    EXPECT_EQ(made(CitationLabelParams{"x"}, seconds(3, 7)), "Esa fuente ya no está en tu biblioteca.");
    EXPECT_EQ(made(RegionHighlightParams{{0.4, 0.4, 0.2, 0.2}}, seconds(7, 9)), "5.0-7.0 of 18.0");

    AssistantProposal wrong = proposal(CutParams{}, seconds(7, 9));
    wrong.kind = AssistantOpKind::CHAPTER;
    EXPECT_EQ(apply(edl, wrong), "Los parámetros no corresponden al tipo de propuesta.");
    EXPECT_EQ(failure_of([&] {
                  apply_proposals(context, {edl, {}});
              }).message,
              "No hay propuestas que aplicar.");
}

TEST_F(AssistantApply, ACardFillsTheGapThatIsOpenedForIt)
{
    const EditDecisionList edl = record({"a b c d e f g h i j k l m n o p q r s t"}, {{8, 12}});
    const ContextCardParams card = {
        .title = "Tarjeta", .variant = ContextCardVariant::FULL, .duration_ns = 3 * SECOND};
    // 50 ms after the cut: nothing so short may stay between the cut and the card.
    EXPECT_EQ(apply(edl, proposal(card, seconds(6.05, 6.05))), "4.0-7.0 of 21.0");
    // The sentence before which it was to stand has been cut.
    EXPECT_EQ(apply(edl, proposal(card, seconds(4, 4))), GONE);
    const auto result =
        apply_proposals(context, {edl,
                                  {proposal(card, seconds(8, 8)), proposal(CutParams{}, seconds(10, 12)),
                                   proposal(ChapterParams{"Fin"}, seconds(13, 15.5))}});
    EXPECT_EQ(result.applied, (std::vector<std::string>{"CHAPTER", "CUT", "CONTEXT_CARD"}));
    // The chapter went with its sentence: 13 - 2 - 2 + 3.
    const auto markers = std::ranges::find(result.edl.tracks, EdlTrackKind::MARKERS, &EdlTrack::kind);
    EXPECT_EQ(markers->items.at(0).timeline.start_ns, 12 * SECOND);
}

TEST_F(AssistantApply, NumbersWithoutSenseDoNoHarm)
{
    const EditDecisionList edl = record({"a b c d e f g h"});
    constexpr std::int64_t MOST = std::numeric_limits<std::int64_t>::max();
    constexpr std::int64_t LEAST = std::numeric_limits<std::int64_t>::min();
    for (const TimeRange& range : {TimeRange{LEAST, MOST}, TimeRange{MOST, LEAST}, TimeRange{0, MOST}})
        for (const TimeRange& session :
             {TimeRange{LEAST, MOST}, TimeRange{SECOND, MOST}, TimeRange{SECOND, LEAST}})
            for (const AssistantParams& params :
                 {AssistantParams(CutParams()), AssistantParams(ZoomEmphasisParams{1e300}),
                  AssistantParams(ContextCardParams{
                      .title = "x", .variant = ContextCardVariant::FULL, .duration_ns = MOST}),
                  AssistantParams(SectionFrameParams{{1e300, -1e300, 1e300, 0}})})
                apply(edl, proposal(params, session, range));
}

}

}
