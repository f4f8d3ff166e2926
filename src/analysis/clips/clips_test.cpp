#include "analysis/clips/ai_clips.h"
#include "analysis/clips/clip_changes.h"
#include "analysis/clips/clip_proposals.h"
#include "analysis/clips/marked_talks.h"
#include "analysis/clips/methods.h"
#include "analysis/clips/session_clips.h"
#include "analysis/cuts/cut_changes.h"
#include "analysis/cuts/spoken_cuts.h"
#include "analysis/speech/transcripts.h"
#include "core/context_fixture.h"
#include "core/store/store.h"
#include "domain/clip_titles.h"
#include "domain/projects.h"
#include "domain/records/edls.h"
#include "domain/records/pieces.h"
#include "domain/records/sessions.h"
#include "domain/services/ai_gateway_fixture.h"
#include "domain/spanish/spoken/omissions.h"
#include "domain/spanish/spoken/transcript_fixture.h"

#include <algorithm>

namespace vellamor::analysis
{

namespace
{

constexpr std::int64_t WORD = 500'000'000;

TEST(SpokenCuts, RepetitionsAndBadTakesAreFoundButNoOpposites)
{
    const auto found = [](const std::vector<std::string>& sentences) {
        std::vector<std::string> texts;
        for (const CutSuggestion& cut : find_repetitions(transcript_of(sentences)))
            texts.push_back(fmt::format("{} {:.2f}", *cut.text, cut.confidence));
        return text::join({texts.begin(), texts.end()}, "|");
    };
    EXPECT_EQ(found({"El paciente el paciente viene."}), "El paciente 0.80");
    EXPECT_EQ(found({"Dice que que no no, muy muy bien."}), "que 0.70");
    EXPECT_EQ(found({"Baja la hipertensión hipotensión."}), "");
    EXPECT_EQ(found({"La gripe se contagia por", "La gripe se contagia por el aire."}),
              "La gripe se contagia por 0.57");
    EXPECT_EQ(found({"La gripe viene.", "La gripe viene."}), "La gripe viene. 0.85");
    EXPECT_EQ(found({"Hoy hablamos de la gota.", "La gota duele."}), "");
    // Another figure, disease or group makes another sentence.
    EXPECT_EQ(found({"El 29 por ciento de los pacientes con asma lo usa mal.",
                     "El 86 por ciento de los pacientes con EPOC lo usa mal."}),
              "");
    EXPECT_EQ(found({"¿Se puede tomar ibuprofeno con el café?", "¿Se puede tomar paracetamol con el café?"}),
              "");
}

TEST(SpokenCuts, ThatHarmTheirOwnSentenceAreNotProposed)
{
    const auto found = [](const std::string& sentence) {
        std::vector<std::string> texts;
        for (const CutSuggestion& cut : find_spoken_cuts(transcript_of({sentence})))
            texts.push_back(*cut.text);
        return text::join({texts.begin(), texts.end()}, "|");
    };
    EXPECT_EQ(found("Eh, bebe solo agua y nada más."), "Eh,");
    EXPECT_EQ(found("Lo que cuenta es cómo estás."), "");
    EXPECT_EQ(found("Y nada, lávate las manos."), "Y nada,");
}

TEST(SilenceCuts, LeaveABreathBetweenWordsOnly)
{
    constexpr std::int64_t SECOND = 1'000'000'000;
    const TimeRange recorded = {0, 20 * SECOND + 300'000};
    const TimeRange silences[] = {{0, 2 * SECOND}, {5 * SECOND, 7 * SECOND}, {18 * SECOND, 20 * SECOND}};
    const auto cuts = silence_cuts(silences, "vad-energy", recorded);
    ASSERT_EQ(cuts.size(), 3);
    EXPECT_EQ(cuts[0].range.start_ns, 0);
    EXPECT_LT(cuts[0].range.end_ns, 2 * SECOND);
    EXPECT_GT(cuts[1].range.start_ns, 5 * SECOND);
    EXPECT_LT(cuts[1].range.end_ns, 7 * SECOND);
    EXPECT_GT(cuts[2].range.start_ns, 18 * SECOND);
    EXPECT_EQ(cuts[2].range.end_ns, recorded.end_ns);
}

// Each sentence of ten words lasts five seconds.
std::vector<std::string> talk(std::size_t sentences)
{
    std::vector<std::string> said;
    for (std::size_t index = 0; index < sentences; ++index)
        said.push_back(fmt::format("La gripe número {} viene cada invierno con fiebre y tos.", index));
    return said;
}

TEST(ClipProposals, AreWholeSentencesOfAUsefulLength)
{
    EXPECT_TRUE(propose_clips(transcript_of(talk(2)), {}).empty());
    const auto clips = propose_clips(transcript_of(talk(40)), {});
    ASSERT_GE(clips.size(), 3);
    for (const ClipCandidate& clip : clips) {
        const std::int64_t seconds = (clip.range.end_ns - clip.range.start_ns) / 1'000'000'000;
        EXPECT_GE(seconds, 12);
        EXPECT_LE(seconds, 95);
        EXPECT_TRUE(clip.editorial_safety.passed);
        EXPECT_EQ(clip.proposed_by, "rules");
    }
    auto with_nuance = talk(9);
    with_nuance.push_back("Pero no siempre hay fiebre.");
    const auto whole = propose_clips(transcript_of(with_nuance), {});
    ASSERT_EQ(whole.size(), 1);
    EXPECT_EQ(whole[0].transcript_segment_ids.back(), "f10");
}

TEST(ClipProposals, EndWhereTheSpeakerPausesLongestAndGreetNobody)
{
    auto said = talk(16);
    said[0] = "Hola, soy Ana, y hoy hablamos de la gripe.";
    TimecodedTranscript transcript = transcript_of(said);
    // Two more seconds after the sixth sentence.
    for (std::size_t index = 6; index < transcript.segments.size(); ++index) {
        TranscriptSegment& segment = transcript.segments[index];
        segment.start_ns += 4 * WORD;
        segment.end_ns += 4 * WORD;
        for (Word& word : segment.words) {
            word.start_ns += 4 * WORD;
            word.end_ns += 4 * WORD;
        }
    }
    auto clips = propose_clips(transcript, {});
    std::ranges::sort(clips, {}, [](const ClipCandidate& clip) { return clip.range.start_ns; });
    ASSERT_EQ(clips.size(), 2);
    EXPECT_EQ(clips[0].transcript_segment_ids.front(), "f2");
    EXPECT_EQ(clips[0].transcript_segment_ids.back(), "f6");
    EXPECT_EQ(clips[1].transcript_segment_ids.front(), "f7");
}

TEST(ClipProposals, NeverEndBetweenAMythAndWhatTakesItBack)
{
    const std::vector<std::string> myths = {"La miel cura la tos de los niños pequeños en invierno.",
                                            "Mucha gente cree que la gripe viene del frío."};
    for (std::size_t at = 1; at < 38; ++at) {
        auto said = talk(40);
        said[at] = myths[at % 2];
        said[at + 1] = "Es mentira.";
        for (const ClipCandidate& clip : propose_clips(transcript_of(said), {}))
            EXPECT_NE(clip.transcript_segment_ids.back(), fmt::format("f{}", at + 1)) << clip.source_text;
    }
}

TEST(ClipProposals, NeverEndBetweenAnAnnouncementAndItsList)
{
    for (std::size_t at = 1; at < 37; ++at) {
        auto said = talk(40);
        said[at] = "Hay tres motivos para ir a urgencias esa misma noche.";
        said[at + 1] = "La primera, que le cueste respirar.";
        for (const ClipCandidate& clip : propose_clips(transcript_of(said), {}))
            EXPECT_NE(clip.transcript_segment_ids.back(), fmt::format("f{}", at + 1)) << clip.source_text;
    }
}

// Somebody who forgets to breathe.
TEST(ClipProposals, MayEndWithASentenceThatIsTooLong)
{
    std::string endless = "La gripe";
    for (int count = 0; count < 150; ++count)
        endless += " viene";
    const auto clips = propose_clips(transcript_of({"Hoy llueve mucho.", endless + "."}), {});
    ASSERT_EQ(clips.size(), 1);
    EXPECT_EQ(clips[0].transcript_segment_ids.back(), "f2");
}

TEST(ClipProposals, AreMadeOfWhatTheCutsLeave)
{
    auto said = talk(9);
    said[0] = "Eh la gripe es un virus que cambia cada año.";
    // The first word, and all of the last sentence.
    const auto clips = propose_clips(transcript_of(said), {}, {{0, WORD}, {95 * WORD, 106 * WORD}});
    ASSERT_EQ(clips.size(), 1);
    EXPECT_EQ(clips[0].title, "La gripe es un virus que cambia cada año.");
    EXPECT_EQ(clips[0].range.end_ns, 94 * WORD);
    EXPECT_TRUE(clips[0].editorial_safety.passed);
}

TEST(MarkedPassages, TaughtWhatMisleads)
{
    EXPECT_TRUE(spoken::learned_omissions().starts_with(lesson_of(read_marked_passages()).name()))
        << "The passages, or what counts in them, have changed. Run ./dev learn and commit what it writes.";
}

class Clips : public ContextFixture
{
protected:
    Clips()
    {
        register_clip_methods(context, router);
        store::save(context, RecordingSession{.id = "s", .title = "Consulta"});
        transcript = transcript_of({"La gripe no es un catarro.", "Dura una semana."});
        store::save(context, transcript);
    }

    ClipCandidate add(std::int64_t first, std::int64_t last)
    {
        return add_clip(context, {.session_id = "s", .range = {first * WORD, last * WORD}, .title = {}});
    }

    ClipCandidate stored(const std::string& id) { return store::get<ClipCandidate>(context, id); }

    TimecodedTranscript transcript;
};

TEST_F(Clips, WhatChangesTheMeaningCannotBeAccepted)
{
    const ClipCandidate parted = add(0, 2);
    EXPECT_EQ(parted.title, "Clip manual");
    EXPECT_EQ(parted.status, CandidateStatus::EDITED);
    const auto refusal =
        failure_of([&] { update_clip(context, {.id = parted.id, .status = CandidateStatus::ACCEPTED}); });
    EXPECT_EQ(refusal.code, ErrorCode::REVIEW_REQUIRED);
    EXPECT_EQ(refusal.recovery, parted.editorial_safety.issues[0].message);
    EXPECT_EQ(stored(parted.id).status, CandidateStatus::EDITED);

    const ClipCandidate whole = update_clip(
        context, {.id = parted.id, .status = CandidateStatus::ACCEPTED, .range = TimeRange{0, 10 * WORD}});
    EXPECT_EQ(whole.status, CandidateStatus::ACCEPTED);
}

TEST_F(Clips, AreJudgedAgainWithEveryCut)
{
    const std::string id = add(0, 10).id;
    const auto accept = [&] { update_clip(context, {.id = id, .status = CandidateStatus::ACCEPTED}); };
    accept();
    // "no" is the third word.
    const CutSuggestion cut =
        add_cut(context, {.session_id = "s", .range = {2 * WORD, 3 * WORD}, .text = {}});
    EXPECT_EQ(stored(id).status, CandidateStatus::EDITED);
    EXPECT_FALSE(stored(id).editorial_safety.passed);

    update_cut(context, {.id = cut.id, .accepted = {}, .range = TimeRange{60 * WORD, 61 * WORD}});
    EXPECT_TRUE(stored(id).editorial_safety.passed);
    update_cut(context, {.id = cut.id, .accepted = {}, .range = TimeRange{2 * WORD, 3 * WORD}});
    EXPECT_FALSE(stored(id).editorial_safety.passed);
    EXPECT_EQ(accept_cuts(context, {.session_id = "s", .ids = {"gone", cut.id}, .accepted = false}).size(),
              1);
    EXPECT_TRUE(stored(id).editorial_safety.passed);
    accept_cuts(context, {.session_id = "s", .ids = {cut.id}, .accepted = true});
    EXPECT_FALSE(stored(id).editorial_safety.passed);
    delete_cut(context, {cut.id});
    delete_cut(context, {cut.id});
    EXPECT_TRUE(stored(id).editorial_safety.passed);

    accept();
    transcript.segments[1].text = "Dura una semana y";
    save_transcript(context, transcript);
    ASSERT_EQ(stored(id).editorial_safety.issues.size(), 1);
    EXPECT_EQ(stored(id).editorial_safety.issues[0].rule, "UNFINISHED_ENDING");
}

TEST_F(Clips, TitlesThatTheProgramGaveFollowWhatIsCorrected)
{
    const ClipCandidate clip = clip_of(transcript, 0, 0);
    store::save(context, clip);
    const std::string typed = add(0, 6).id;
    update_clip(context, {.id = typed, .title = "El catarro y yo"});
    // Made from the clip: one that keeps its title, one that somebody has named and one that is approved.
    const auto piece = [&](const std::string& id, const std::string& title, ReviewStatus status) {
        store::save(context, ContentPiece{.id = id,
                                          .project_id = projects::default_project(context).id,
                                          .title = title,
                                          .review_status = status,
                                          .session_id = "s"});
        store::save(
            context,
            EditDecisionList{
                .id = id, .piece_id = id, .session_id = "s", .title = title, .clip_candidate_id = clip.id});
    };
    piece("same", clip.title, ReviewStatus::NO_EVALUADO);
    piece("named", "Catarro", ReviewStatus::NO_EVALUADO);
    piece("signed", clip.title, ReviewStatus::VERIFICADO);

    transcript.segments[0].text = "La gripe no es un resfriado.";
    save_transcript(context, transcript);
    const auto title = [&](const std::string& id) { return store::get<ContentPiece>(context, id).title; };
    EXPECT_EQ(stored(clip.id).title, "La gripe no es un resfriado.");
    EXPECT_EQ(stored(typed).title, "El catarro y yo");
    EXPECT_EQ(title("same"), "La gripe no es un resfriado.");
    EXPECT_EQ(store::get<EditDecisionList>(context, "same").title, title("same"));
    EXPECT_EQ(title("named"), "Catarro");
    EXPECT_EQ(title("signed"), clip.title);
    EXPECT_EQ(clips::newer_title(stored(clip.id), title("signed")), title("same"));
}

TEST_F(Clips, MergeWholeOrNotAtAll)
{
    const std::string first = add(0, 6).id;
    const std::string second = add(7, 10).id;
    const auto merge = [&](std::vector<std::string> ids) {
        return failure_of([&] { merge_clips(context, {std::move(ids)}); }).message;
    };
    EXPECT_EQ(merge({first, first}), "Elige al menos dos clips para unirlos.");
    EXPECT_EQ(merge({first, second, "x"}), "No se ha encontrado: propuesta de clip");
    EXPECT_EQ(stored(first).status, CandidateStatus::EDITED);
    const ClipCandidate merged = merge_clips(context, {{second, first, first}});
    EXPECT_EQ(merged.range.end_ns, 10 * WORD);
    EXPECT_EQ(merged.rationale, "Unión de 2 propuestas. Clip marcado a mano.");
    EXPECT_EQ(stored(second).status, CandidateStatus::MERGED);
    EXPECT_EQ(list_clips(context, {"s"}).size(), 3);
}

TEST_F(Clips, ProposalsReplaceOnlyWhatNobodyTouched)
{
    transcript.segments = transcript_of(talk(40)).segments;
    store::save(context, transcript);
    const ClipReport report = propose_clips_again(context, "s");
    ASSERT_GE(report.count, 3);
    const auto proposed = list_clips(context, {"s"});
    const auto kept = update_clip(context, {.id = proposed[0].id, .status = CandidateStatus::REJECTED});
    const auto named = update_clip(context, {.id = proposed[2].id, .title = "Un título propio"});
    EXPECT_EQ(propose_clips_again(context, "s").count, report.count - 2);
    const auto now = list_clips(context, {"s"});
    EXPECT_EQ(now.size(), proposed.size());
    EXPECT_EQ(now[0].id, kept.id);
    EXPECT_NE(now[1].id, proposed[1].id);
    EXPECT_EQ(now[2].id, named.id);
}

TEST_F(Clips, ChangesAtOnceAreAllKept)
{
    transcript.segments = transcript_of(talk(40)).segments;
    store::save(context, transcript);
    const auto first = add(0, 100).id;
    {
        std::vector<std::jthread> threads;
        for (int count = 0; count < 3; ++count)
            threads.emplace_back([&] { propose_clips_again(context, "s"); });
        for (std::int64_t count = 0; count < 6; ++count)
            threads.emplace_back([&, count] {
                add_cut(
                    context,
                    {.session_id = "s", .range = {count * 40 * WORD, (count * 40 + 1) * WORD}, .text = {}});
            });
        threads.emplace_back([&] { update_clip(context, {.id = first, .title = "Mío"}); });
        threads.emplace_back(
            [&] { update_clip(context, {.id = first, .status = CandidateStatus::ACCEPTED}); });
    }
    EXPECT_EQ(cuts_of(context, "s").size(), 6);
    EXPECT_EQ(stored(first).title, "Mío");
    EXPECT_EQ(stored(first).status, CandidateStatus::ACCEPTED);
}

TEST_F(Clips, ANewDetectionKeepsTheUsersWork)
{
    const auto silence = [](std::int64_t start, std::int64_t end) {
        return CutSuggestion{
            .id = fmt::format("new {}", start), .range = {start, end}, .reason = CutReason::SILENCE};
    };
    store_detected_cuts(context, "s", {silence(100, 200), silence(500, 600), silence(900, 1000)});
    update_cut(context, {.id = "new 100", .accepted = true});
    context.database.execute(
        "UPDATE analysis_cuts SET accepted = 1, data = json_set(data, '$.accepted', json('true')) "
        "WHERE id = 'new 500'");
    store_detected_cuts(context, "s", {silence(150, 260), silence(505, 620), silence(1500, 1600)});
    const auto cuts = cuts_of(context, "s");
    ASSERT_EQ(cuts.size(), 3);
    EXPECT_EQ(cuts[0].range.end_ns, 200);
    EXPECT_EQ(cuts[1].id, "new 500");
    EXPECT_TRUE(cuts[1].accepted);
    EXPECT_EQ(cuts[1].range.end_ns, 620);
    EXPECT_EQ(cuts[2].id, "new 1500");
}

TEST_F(Clips, AnAiChoosesSentencesAndRulesJudgeThem)
{
    EXPECT_FALSE(prepare_ai_clips(context, {"s"}).available);
    const auto gateway = std::make_shared<FixedGateway>();
    context.services.provide<AiGateway>(gateway);
    AiClips ai;
    const auto run = [&](const std::string& answer) {
        const auto prepared = prepare_ai_clips(context, {"s"});
        gateway->answer = answer;
        return ai.run(context, {prepared.pending->token});
    };
    const auto failure = [&](const std::string& answer) {
        return failure_of([&] { run(answer); }).detail.value_or("-");
    };

    const auto clips =
        run(R"({"clips": [{"start_id": "1", "end_id": "2", "title": " La\n gripe ", "reason": "Aclara"}]})");
    EXPECT_EQ(gateway->request.user,
              "1 [00:00–00:03]: La gripe no es un catarro.\n2 [00:03–00:05]: Dura una semana.\n");
    ASSERT_EQ(clips.size(), 1);
    EXPECT_EQ(clips[0].title, "La gripe");
    EXPECT_EQ(clips[0].proposed_by, "ai");
    EXPECT_EQ(clips[0].transcript_segment_ids.size(), 2);
    EXPECT_EQ(to_json(stored(clips[0].id)), to_json(clips[0]));

    // Whoever asks again gets nothing twice, whichever end comes first.
    EXPECT_TRUE(run(R"({"clips": [{"start_id": "2", "end_id": "1"}]})").empty());
    EXPECT_EQ(failure(R"({"clips": [{"start_id": "01", "end_id": "2"}]})"),
              "identificador de frase desconocido");
    EXPECT_EQ(failure(R"({"clips": {}})"), "-");
    EXPECT_EQ(failure_of([&] { ai.run(context, {"token"}); }).message,
              "La petición ha caducado o ya se ha usado.");
    EXPECT_EQ(list_clips(context, {"s"}).size(), 1);

    // What was paid for and can't be stored is stored later, once.
    context.database.execute("CREATE TRIGGER full BEFORE INSERT ON clip_candidates BEGIN SELECT "
                             "RAISE(ABORT, 'full'); END");
    const auto remedy =
        failure_of([&] { run(R"({"clips": [{"start_id": "2", "end_id": "2", "title": "Dura"}]})"); }).remedy;
    ASSERT_TRUE(remedy);
    EXPECT_TRUE(failure_of([&] { ai.store_kept(context, {remedy->id}); }).remedy);
    context.database.execute("DROP TRIGGER full");
    EXPECT_EQ(ai.store_kept(context, {remedy->id})[0].title, "Dura");
    EXPECT_EQ(list_clips(context, {"s"}).size(), 2);
    EXPECT_EQ(failure_of([&] { ai.store_kept(context, {remedy->id}); }).code, ErrorCode::NOT_FOUND);

    // A title tells no more than its clip.
    const auto boasting =
        run(R"({"clips": [{"start_id": "1", "end_id": "1", "title": "Cura la gripe en 9 de cada 10"}]})");
    ASSERT_EQ(boasting.size(), 1);
    EXPECT_EQ(boasting[0].title, "La gripe no es un catarro.");
    EXPECT_NE(boasting[0].rationale.find("9 de cada 10"), std::string::npos);
}

}

}
