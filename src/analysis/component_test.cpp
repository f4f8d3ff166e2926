#include "analysis/component.h"

#include "analysis/cuts/cuts.h"
#include "analysis/speech/models.h"
#include "analysis/speech/prepared_sound_fixture.h"
#include "analysis/speech/speech_program.h"
#include "analysis/speech/transcripts.h"
#include "core/context_fixture.h"
#include "core/egress/test_server_fixture.h"
#include "core/process/tools.h"
#include "core/settings.h"
#include "core/store/history.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/wav.h"
#include "core/wav_fixture.h"
#include "domain/records/analysis.h"
#include "domain/records/events.h"
#include "domain/vocabulary.h"

#include <cmath>
#include <set>

namespace vellamor::analysis
{

namespace
{

constexpr std::int64_t SECOND = 1'000'000'000;

class AnalysisTest : public ContextFixture
{
protected:
    AnalysisTest()
    {
        register_component(context, router);
        context.services.provide<SessionSound>(std::make_shared<PreparedSound>(sound));
        setenv("VELLAMOR_VELLAMOR_ASR", program.c_str(), 1);
        save_session(microphone());
    }

    static Track microphone(std::vector<Segment> segments = {{.file = "a.mkv", .end_ns = 7 * SECOND}})
    {
        return {.id = "m", .session_id = "s", .kind = TrackKind::MICROPHONE, .segments = std::move(segments)};
    }

    void save_session(const Track& track)
    {
        store::save(context, RecordingSession{.id = "s", .title = "Charla", .tracks = {track}});
    }

    // A letter for each second: "a" is loud.
    void write_sound(std::string_view seconds) const
    {
        std::vector<std::int16_t> samples;
        for (const char second : seconds)
            for (int index = 0; index < 16000; ++index)
                samples.push_back(
                    static_cast<std::int16_t>(second == 'a' ? 9000 * std::sin(index / 8.0) : 0));
        write_wav(sound, 16000, samples);
    }

    // The script stands in for the speech program.
    void write_program(std::string_view script) const
    {
        write_file_atomic(program, fmt::format("#!/bin/sh\n{}\n", script));
        std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    }

    void install(const SpeechModel& model) const
    {
        const auto file = context.paths.models_dir / "whisper" / model.file_name;
        write_file_atomic(file, "");
        std::filesystem::resize_file(file, model.size_bytes);
    }

    Job run(std::string_view method, std::string_view arguments = R"({"session_id":"s"})")
    {
        return wait_for_job(call<Job>(method, arguments).id,
                            [](const Job& job) { return job.finished_at.has_value(); });
    }

    Job transcribe() { return run("analysis.transcribe_start", R"({"session_id":"s","mode":"local"})"); }

    TimecodedTranscript transcript()
    {
        return call<TimecodedTranscript>("analysis.transcript", R"({"session_id":"s"})");
    }

    // "SILENCE 2.2-3.8 silero" for each.
    std::vector<std::string> cuts()
    {
        std::vector<std::string> texts;
        for (const CutSuggestion& cut : cuts_of(context, "s"))
            texts.push_back(fmt::format("{} {:.1f}-{:.1f} {}", to_text(cut.reason),
                                        static_cast<double>(cut.range.start_ns) / SECOND,
                                        static_cast<double>(cut.range.end_ns) / SECOND, cut.detector));
        return texts;
    }

    const std::filesystem::path sound = folder.path() / "sound.wav";
    const std::filesystem::path program = folder.path() / "speech-program";
};

using Texts = std::vector<std::string>;

constexpr std::string_view HEARD =
    R"(echo '{"type":"result","id":"","language":"es","duration_ms":7000,"elapsed_ms":1,"segments":[)"
    R"({"t0_ms":0,"t1_ms":7000,"text":"Hola adios.","no_speech_prob":0,"words":[)"
    R"({"text":"Hola","t0_ms":0,"t1_ms":3000,"p":1},{"text":"adios.","t0_ms":3000,"t1_ms":7000,"p":1}]}]}')";

}

TEST_F(AnalysisTest, SpeechBecomesATranscriptWhoseWordsStandWhereTheyWereSaid)
{
    install(speech_model("whisper-tiny"));
    write_sound("aa   aa");
    write_program(R"(while [ $# -gt 0 ]; do [ "$1" = --prompt-file ] && cat "$2" >"$0.prompt"; shift; done
echo no es un mensaje
)" + std::string(HEARD));
    call("analysis.vocabulary_set",
         R"({"terms":["apixabán"],"replacements":[{"from":"Adiós","to":"Adiós"}]})");

    EXPECT_EQ(transcribe().state, JobState::SUCCEEDED);
    const TimecodedTranscript first = transcript();
    ASSERT_EQ(first.segments.size(), 2);
    EXPECT_EQ(first.segments[1].text, "Adiós.");
    EXPECT_NEAR(first.segments[0].end_ns, 2 * SECOND, SECOND / 10);
    EXPECT_NEAR(first.segments[1].start_ns, 5 * SECOND, SECOND / 10);
    EXPECT_EQ(first.model, "whisper-tiny · sha256:be07e048e1e599ad");
    EXPECT_EQ(read_file(program.string() + ".prompt"), "Vocabulario: apixabán.");
    EXPECT_TRUE(std::filesystem::is_empty(context.paths.cache_dir / "analysis" / "temporal"));

    // The next one takes its place, leaves it as a version, and clips are judged by what it says.
    store::save(context, ClipCandidate{.id = "c", .session_id = first.session_id, .range = {0, 7 * SECOND}});
    transcribe();
    EXPECT_TRUE(store::get<ClipCandidate>(context, "c").editorial_safety.passed);
    EXPECT_EQ(transcript().id, first.id);
    EXPECT_EQ(to_json(store::history_version<TimecodedTranscript>(context, "transcript", first.id, 1)),
              to_json(first));
}

// Ten of twenty sentences are corrected before the next transcription begins, and ten while it runs. It
// understands every fourth one otherwise.
TEST_F(AnalysisTest, ANewTranscriptionLosesNoCorrectionUnnamed)
{
    constexpr int SENTENCES = 20;
    install(speech_model("whisper-tiny"));
    save_session(microphone({{.file = "a.mkv", .end_ns = SENTENCES * 2 * SECOND}}));
    write_sound(std::string(SENTENCES * 2, 'a'));
    write_program(R"(while [ ! -e "$0.go" ]; do sleep 0.02; done; cat "$0.reply")");
    const auto will_say = [&](std::string_view fourth) {
        std::vector<AsrSegment> segments;
        for (int sentence = 0; sentence < SENTENCES; ++sentence) {
            const std::int64_t start = sentence * 2000;
            AsrSegment segment = {.t0_ms = start, .t1_ms = start + 2000, .text = {}, .words = {}};
            const std::string said =
                sentence % 4 == 3 ? std::string(fourth) : fmt::format("Esto cura{} la tos.", sentence);
            int place = 0;
            for (const std::string_view word : text::split_white_space(said)) {
                segment.words.push_back(
                    {std::string(word), start + place * 500, start + place * 500 + 500, 1});
                ++place;
            }
            segments.push_back(std::move(segment));
        }
        write_file_atomic(program.string() + ".reply",
                          fmt::format(R"({{"type":"result","id":"","language":"es","duration_ms":40000,)"
                                      R"("elapsed_ms":1,"segments":{}}}{})",
                                      to_json(segments), "\n"));
    };
    const auto correct = [&](const TranscriptSegment& sentence, int number) {
        call("analysis.sentences_correct",
             to_json(SentencesCorrectArgs{
                 "s", {{sentence, fmt::format("Esto no alivia{} nada la tos.", number)}}}));
    };
    will_say("Esto ayuda la tos.");
    write_file_atomic(program.string() + ".go", "");
    ASSERT_EQ(transcribe().state, JobState::SUCCEEDED);
    const TimecodedTranscript first = transcript();
    ASSERT_EQ(first.segments.size(), SENTENCES);

    for (int number = 0; number < SENTENCES / 2; ++number)
        correct(first.segments[number], number);
    std::filesystem::remove(program.string() + ".go");
    // Nothing that sounds like the first, nor stands between the same words.
    will_say("Aquello frena una gripe.");
    const Job job = call<Job>("analysis.transcribe_start", R"({"session_id":"s","mode":"local"})");
    wait_for_job(job.id, JobState::RUNNING);
    for (int number = SENTENCES / 2; number < SENTENCES - 1; ++number)
        correct(first.segments[number], number);
    write_file_atomic(program.string() + ".go", "");
    wait_for_job(job.id, JobState::SUCCEEDED);
    // It was typed before, and comes after.
    correct(first.segments.back(), SENTENCES - 1);

    const TimecodedTranscript second = transcript();
    std::set<std::string> known;
    for (const TranscriptSegment& segment : second.segments)
        known.insert(segment.text);
    for (int number = 0; number < SENTENCES; ++number) {
        const std::string text = fmt::format("Esto no alivia{} nada la tos.", number);
        const bool is_named = std::ranges::any_of(
            *second.lost, [&](const LostCorrection& lost) { return text.find(lost.corrected) != text.npos; });
        EXPECT_EQ(known.contains(text), number % 4 != 3) << number;
        EXPECT_EQ(is_named, number % 4 == 3) << number;
    }

    // A silence takes the place of nothing.
    write_file_atomic(program.string() + ".reply",
                      R"({"type":"result","id":"","language":"es","duration_ms":1,)"
                      R"("elapsed_ms":1,"segments":[]})"
                      "\n");
    EXPECT_EQ(transcribe().error->message, "Esta vez no se ha oído ninguna palabra.");
    EXPECT_EQ(to_json(transcript()), to_json(second));
}

TEST_F(AnalysisTest, AResultOfSeveralMegabytesIsStoredWhole)
{
    install(speech_model("whisper-tiny"));
    save_session(microphone({{.file = "a.mkv", .end_ns = 10'800 * SECOND}}));
    write_sound("a");
    write_program(R"(awk 'BEGIN {
        printf "{\"type\":\"result\",\"id\":\"\",\"language\":\"es\",\"duration_ms\":1,\"elapsed_ms\":1,\"segments\":["
        for (i = 0; i < 40000; ++i)
            printf "%s{\"t0_ms\":%d,\"t1_ms\":%d,\"text\":\"palabra.\",\"no_speech_prob\":0,\"words\":[{\"text\":\"palabra.\",\"t0_ms\":%d,\"t1_ms\":%d,\"p\":1}]}", i ? "," : "", i * 270, i * 270 + 200, i * 270, i * 270 + 200
        print "]}" }')");
    EXPECT_EQ(transcribe().state, JobState::SUCCEEDED);
    EXPECT_EQ(transcript().segments.size(), 40'000);
}

TEST_F(AnalysisTest, ACancelledTranscriptionEndsWithItsSilentProgramAndChangesNothing)
{
    install(speech_model("whisper-tiny"));
    write_sound("a");
    write_program("echo $$ >\"$0.id\"; exec sleep 600");
    const Job job = call<Job>("analysis.transcribe_start", R"({"session_id":"s","mode":"local"})");
    while (!std::filesystem::exists(program.string() + ".id") || read_file(program.string() + ".id").empty())
        std::this_thread::sleep_for(std::chrono::milliseconds(5));

    const auto start = std::chrono::steady_clock::now();
    context.jobs.cancel(job.id);
    wait_for_job(job.id, JobState::CANCELLED);
    const std::string process = "/proc/" + std::string(text::trim(read_file(program.string() + ".id")));
    while (std::filesystem::exists(process + "/exe"))
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
    EXPECT_EQ(call("analysis.transcript", R"({"session_id":"s"})"), Json());
}

TEST_F(AnalysisTest, AFailureSaysWhatToDo)
{
    write_sound("a");
    EXPECT_EQ(transcribe().error->code, ErrorCode::MODEL_MISSING);
    const Job cloud = run("analysis.transcribe_start");
    EXPECT_EQ(cloud.error->message, "Falta la clave de Vellamor Cloud.");
    EXPECT_TRUE(cloud.error->recovery->starts_with(
        "Añádela en Ajustes › Vellamor Cloud. Para transcribir sin conexión, instala un modelo"));
    install(speech_model("whisper-tiny"));
    write_program("echo aviso >&2; printf 'no hay memoria\\r\\n' >&2; exit 1");
    EXPECT_EQ(transcribe().error->detail, "no hay memoria");
    EXPECT_TRUE(run("analysis.transcribe_start").error->recovery->find("También puedes transcribir") !=
                std::string::npos);
}

TEST_F(AnalysisTest, ANewDetectionKeepsWhatTheUserHasDecided)
{
    write_sound("aa   aa");
    EXPECT_EQ(run("analysis.detect_cuts_start").state, JobState::SUCCEEDED);
    ASSERT_EQ(cuts(), Texts{"SILENCE 2.2-4.8 vad-energy"});
    CutSuggestion cut = cuts_of(context, "s").front();
    cut.accepted = true;
    context.database.write([&](Transaction& transaction) { save_cut(transaction, "s", cut, false); });

    // Found again, nearly where it was.
    write_sound("aa   a a");
    run("analysis.detect_cuts_start");
    ASSERT_EQ(cuts(), (Texts{"SILENCE 2.2-4.8 vad-energy", "SILENCE 6.2-7.0 vad-energy"}));
    EXPECT_EQ(cuts_of(context, "s").front().id, cut.id);
    EXPECT_TRUE(cuts_of(context, "s").front().accepted);

    // Moved by the user, it stays where he put it.
    cut.range = {3 * SECOND, 4 * SECOND};
    context.database.write([&](Transaction& transaction) { save_cut(transaction, "s", cut, true); });
    run("analysis.detect_cuts_start");
    EXPECT_EQ(cuts(), (Texts{"SILENCE 3.0-4.0 vad-energy", "SILENCE 6.2-7.0 vad-energy"}));
}

TEST_F(AnalysisTest, WhereNothingWasRecordedNothingIsSaidOrCut)
{
    // It began late, and was paused in the middle of a silence.
    save_session(microphone({{.file = "a.mkv", .start_ns = 2 * SECOND, .end_ns = 5 * SECOND},
                             {.file = "b.mkv", .start_ns = 8 * SECOND, .end_ns = 9 * SECOND}}));
    write_sound("  a     a");
    run("analysis.detect_cuts_start");
    EXPECT_EQ(cuts(), Texts{"SILENCE 3.2-4.8 vad-energy"});

    install(speech_model("whisper-tiny"));
    write_program(
        R"(echo '{"type":"result","id":"","language":"es","duration_ms":9000,"elapsed_ms":1,"segments":[
{"t0_ms":0,"t1_ms":1500,"text":"Gracias por verlo.","no_speech_prob":0,"words":[]},
{"t0_ms":2000,"t1_ms":3000,"text":"Hola.","no_speech_prob":0,"words":[]},
{"t0_ms":5000,"t1_ms":8000,"text":"Hasta pronto.","no_speech_prob":0,"words":[]},
{"t0_ms":8000,"t1_ms":9000,"text":"Adiós.","no_speech_prob":0,"words":[]}]}' | tr -d '\n'; echo)");
    EXPECT_EQ(transcribe().state, JobState::SUCCEEDED);
    Texts said;
    for (const TranscriptSegment& segment : transcript().segments)
        said.push_back(segment.text);
    EXPECT_EQ(said, (Texts{"Hola.", "Adiós."}));
}

TEST_F(AnalysisTest, WithoutSoundTheTranscriptTellsTheSilencesOrNothingChanges)
{
    write_sound("aa   aa");
    run("analysis.detect_cuts_start");
    std::filesystem::remove(sound);
    EXPECT_EQ(run("analysis.detect_cuts_start").error->code, ErrorCode::DISK_FULL);
    EXPECT_EQ(cuts(), Texts{"SILENCE 2.2-4.8 vad-energy"});

    TimecodedTranscript transcript = {.id = "t", .session_id = "s"};
    transcript.segments = {{.id = "1",
                            .words = {{.text = "a", .start_ns = 0, .end_ns = SECOND},
                                      {.text = "b", .start_ns = 3 * SECOND, .end_ns = 4 * SECOND}}}};
    store::save(context, transcript);
    EXPECT_EQ(run("analysis.detect_cuts_start").state, JobState::SUCCEEDED);
    EXPECT_EQ(cuts(), Texts{"SILENCE 1.2-2.8 transcript-gaps"});

    // Who has recorded no sound has no silences.
    store::remove<TimecodedTranscript>(context, "t");
    store::save(context, RecordingSession{.id = "s"});
    EXPECT_EQ(run("analysis.detect_cuts_start").state, JobState::SUCCEEDED);
    EXPECT_EQ(cuts(), Texts{});
}

TEST_F(AnalysisTest, TheVoiceModelIsTrustedWhenItHearsSomething)
{
    install(voice_model());
    write_sound("aa   aa");
    write_program(R"(echo '{"type":"vad","id":"","duration_ms":7000,"regions":[{"t0_ms":0,"t1_ms":4000}]}')");
    run("analysis.detect_cuts_start");
    EXPECT_EQ(cuts(), Texts{"SILENCE 4.2-7.0 silero"});
    for (const std::string_view broken :
         {R"(echo '{"type":"vad","id":"","duration_ms":7000,"regions":[]}')",
          R"(echo '{"type":"error","id":"","message":"roto"}'; exit 1)", "exit 1"}) {
        write_program(broken);
        run("analysis.detect_cuts_start");
        EXPECT_EQ(cuts(), Texts{"SILENCE 2.2-4.8 vad-energy"}) << broken;
    }
}

TEST_F(AnalysisTest, TheVocabularyKeepsWhatRecognitionCanUse)
{
    const auto kept = call<Vocabulary>("analysis.vocabulary_set",
                                       R"({"terms":["  Ácido   fólico ","ADN","adn",""," "],"replacements":[
            {"from":" fevi ","to":"FEVI"},{"from":"FEVI","to":"otra"},{"from":"dos palabras","to":"x"},{"from":"a","to":" "}]})");
    EXPECT_EQ(to_json(kept),
              R"({"terms":["Ácido fólico","ADN"],"replacements":[{"from":"fevi","to":"FEVI"}]})");
    const std::string many = to_json(Vocabulary{.terms = Texts(501)});
    EXPECT_EQ(failure_of([&] { call("analysis.vocabulary_set", many); }).code, ErrorCode::INVALID_INPUT);
    EXPECT_EQ(to_json(call<Vocabulary>("analysis.vocabulary")), to_json(kept));
    EXPECT_EQ(speech_program_prompt({" ", std::string(599, 'a'), "b"}), "");
}

TEST_F(AnalysisTest, AModelIsInstalledOnlyWhenItIsTheRightOne)
{
    const TestServer hub([](const TestServer::Request&) { return TestServer::Reply{.body = "otra cosa"}; });
    settings::set(context.database, "egress.model_hub", hub.url());
    context.egress.load_settings();
    const std::string tiny = R"({"id":"whisper-tiny","consent":true})";
    EXPECT_EQ(
        failure_of([&] { call("analysis.model_download", R"({"id":"whisper-tiny","consent":false})"); }).code,
        ErrorCode::CONSENT_REQUIRED);
    EXPECT_EQ(run("analysis.model_download", tiny).error->code, ErrorCode::INTEGRITY);
    EXPECT_EQ(hub.requests().front().target,
              "/ggerganov/whisper.cpp/resolve/5359861c739e955e79d9a303bcbc70fb988958b1/ggml-tiny.bin");
    EXPECT_TRUE(std::filesystem::is_empty(context.paths.models_dir / "whisper"));

    install(speech_model("whisper-tiny"));
    EXPECT_EQ(failure_of([&] { call("analysis.model_download", tiny); }).code, ErrorCode::CONFLICT);
    EXPECT_EQ(call("analysis.model_verify", R"({"id":"whisper-tiny"})"), Json(false));
    EXPECT_EQ(call("analysis.model_delete", R"({"id":"whisper-tiny"})"), Json(true));
    EXPECT_EQ(call("analysis.model_delete", R"({"id":"whisper-tiny"})"), Json(false));
}

TEST_F(AnalysisTest, TheDefaultModelIsTheChosenOneOrTheBestThatFits)
{
    EXPECT_EQ(default_model(context), nullptr);
    install(speech_model("whisper-medium-q5"));
    install(speech_model("whisper-large-v3-turbo-q5"));
    install(voice_model());
    const std::string best(recommended_model(1, 16LL << 30).id);
    EXPECT_EQ(best, "whisper-small-q5");
    EXPECT_EQ(default_model(context)->id, "whisper-medium-q5");
    install(speech_model("whisper-tiny"));
    EXPECT_EQ(default_model(context)->id, "whisper-tiny");
    call("analysis.model_set_default", R"({"id":"whisper-large-v3-turbo-q5"})");
    EXPECT_EQ(default_model(context)->id, "whisper-large-v3-turbo-q5");
    EXPECT_EQ(failure_of([&] { call("analysis.model_set_default", R"({"id":"silero-vad-v5"})"); }).code,
              ErrorCode::INVALID_INPUT);
}

}
