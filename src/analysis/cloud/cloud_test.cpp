#include "analysis/cloud/cache.h"
#include "analysis/cloud/listening_relay_fixture.h"
#include "analysis/cloud/relay_service.h"
#include "analysis/component.h"
#include "analysis/speech/prepared_sound_fixture.h"
#include "core/context_fixture.h"
#include "core/settings.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/wav.h"
#include "core/wav_fixture.h"
#include "domain/records/ai.h"
#include "domain/records/analysis.h"
#include "domain/records/events.h"
#include "domain/records/transcripts.h"

#include <spdlog/sinks/ostream_sink.h>
#include <spdlog/spdlog.h>

namespace vellamor::analysis::cloud
{

namespace
{

using namespace std::chrono_literals;
using Reply = TestServer::Reply;

constexpr std::int64_t MILLISECOND = 1'000'000;
const std::string KEY = "claveQueNadieVe";

class CloudTest : public ContextFixture
{
protected:
    CloudTest()
    {
        register_component(context, router);
        context.services.provide<SessionSound>(std::make_shared<PreparedSound>(sound));
        settings::set(context.database, "egress.relay_address", relay.url());
        context.egress.load_settings();
        context.secrets->set(provider_key_name(CLOUD_PROVIDER_ID), KEY);
        settings::set(context.database, "cloud.max_chunk_seconds", 10);
    }

    void record(const ToneSpeech& speech)
    {
        write_wav(sound, TONE_RATE, speech.samples);
        const auto length = static_cast<std::int64_t>(speech.samples.size()) * 1'000'000'000 / TONE_RATE;
        store::save(context,
                    RecordingSession{.id = "s",
                                     .tracks = {{.id = "m",
                                                 .session_id = "s",
                                                 .kind = TrackKind::MICROPHONE,
                                                 .segments = {{.file = "a.mkv", .end_ns = length}}}}});
    }

    Job start() { return call<Job>("analysis.transcribe_start", R"({"session_id":"s"})"); }

    Job transcribe()
    {
        return wait_for_job(start().id, [](const Job& job) { return job.finished_at.has_value(); });
    }

    static CloudRunStats sent_by(const Job& job)
    {
        return *from_value<TranscriptionReport>(*job.result).cloud;
    }

    std::vector<Word> words()
    {
        std::vector<Word> words;
        for (TranscriptSegment& segment :
             call<TimecodedTranscript>("analysis.transcript", R"({"session_id":"s"})").segments)
            std::ranges::move(segment.words, std::back_inserter(words));
        return words;
    }

    // Each once and in order, near its place.
    void expect_all_words(const ToneSpeech& speech, std::int64_t tolerance_ms)
    {
        const auto heard = words();
        ASSERT_EQ(heard.size(), speech.word_starts_ms.size());
        for (std::size_t index = 0; index < heard.size(); ++index) {
            EXPECT_EQ(text::words(heard[index].text).front(), fmt::format("p{}", index % 16)) << index;
            EXPECT_NEAR(heard[index].start_ns / MILLISECOND, speech.word_starts_ms[index], tolerance_ms)
                << index;
        }
    }

    std::size_t files_left() const
    {
        std::error_code ignored;
        return std::distance(
            std::filesystem::directory_iterator(context.paths.cache_dir / "analysis" / "temporal", ignored),
            {});
    }

    const std::filesystem::path sound = folder.path() / "sound.wav";
    std::function<Reply(const TestServer::Request&)> answer = understand_tones;
    TestServer relay{[this](const TestServer::Request& request) { return answer(request); }};
};

}

TEST_F(CloudTest, WordsAtTheSeamsOfChunksStandOnceAndInOrder)
{
    const ToneSpeech without_pauses = speak_tones(150, 0);
    record(without_pauses);
    const Job job = transcribe();
    ASSERT_EQ(job.state, JobState::SUCCEEDED) << (job.error ? job.error->text() : "");
    EXPECT_EQ(sent_by(job).requests, 7);
    expect_all_words(without_pauses, 250);
    EXPECT_EQ(call<TimecodedTranscript>("analysis.transcript", R"({"session_id":"s"})").model,
              "transcribe · tiempos por palabra estimados");

    settings::set(context.database, "cloud.word_timestamps", true);
    const ToneSpeech with_pauses = speak_tones(100, 2500);
    record(with_pauses);
    const Job timed = transcribe();
    expect_all_words(with_pauses, 60);
    EXPECT_EQ(from_value<TranscriptionReport>(*timed.result).word_timing, WordTiming::ENGINE);
    // Silences stay at home.
    EXPECT_LT(sent_by(timed).sent_ms, sent_by(timed).total_ms * 3 / 4);
    EXPECT_EQ(to_json(*settings::get_raw(context, "cloud.last_run")), to_json(sent_by(timed)));
    EXPECT_EQ(files_left(), 0);
}

TEST_F(CloudTest, NothingIsSentTwice)
{
    const ToneSpeech speech = speak_tones(150, 0);
    record(speech);
    answer = [count = 0](const TestServer::Request& request) mutable {
        return ++count > 3 ? Reply{.status = 400} : understand_tones(request);
    };
    EXPECT_EQ(transcribe().error->message, "El servicio de transcripción no ha aceptado la petición.");
    const auto sent = relay.requests().size();

    answer = understand_tones;
    const Job job = transcribe();
    EXPECT_GE(sent_by(job).cache_hits, 2);
    EXPECT_EQ(sent_by(job).requests + sent_by(job).cache_hits, 7);
    EXPECT_EQ(relay.requests().size(), sent + sent_by(job).requests);
    expect_all_words(speech, 250);
    EXPECT_EQ(sent_by(transcribe()).requests, 0);

    // Who empties the folder has it all sent again.
    std::filesystem::remove_all(context.paths.cache_dir / "analysis" / "transcripciones-nube");
    EXPECT_EQ(sent_by(transcribe()).requests, 7);
}

TEST_F(CloudTest, OnlyGoodTakesAreSentWhereThatIsWanted)
{
    record(speak_tones(24, 3000));
    auto session = store::get<RecordingSession>(context, "s");
    session.markers = {{.id = "1", .at_ns = 4000 * MILLISECOND, .kind = MarkerKind::BAD_TAKE},
                       {.id = "2", .at_ns = 10'000 * MILLISECOND, .kind = MarkerKind::GOOD_TAKE}};
    store::save(context, session);
    const Job job = wait_for_job(
        call<Job>("analysis.transcribe_start", R"({"session_id":"s","only_good_takes":true})").id,
        JobState::SUCCEEDED);
    EXPECT_EQ(sent_by(job).good_takes, 1);
    const auto heard = words();
    ASSERT_EQ(heard.size(), 8);
    EXPECT_EQ(heard.front().text, "p8");
}

TEST_F(CloudTest, WhatNobodyHasAskedForInTwoMonthsIsLetGo)
{
    const std::string row = "INSERT INTO analysis_cloud_transcripts VALUES (?, 1, 2, 0, ?, "
                            "strftime('%Y-%m-%dT%H:%M:%SZ', 'now', ?))";
    const auto file = [&](const std::string& key) {
        return context.paths.cache_dir / "analysis" / "transcripciones-nube" / (key + ".json");
    };
    for (const auto& [key, age] : {std::pair("old", "-61 days"), {"new", "-59 days"}, {"lost", "-1 days"}}) {
        context.database.execute(row, key, "", age);
        write_file_atomic(file(key), "{}");
        std::filesystem::last_write_time(file(key), std::filesystem::file_time_type::clock::now() -
                                                        std::chrono::hours(24));
    }
    std::filesystem::remove(file("lost"));
    prune_answers(context);
    EXPECT_EQ(context.database.query<std::string>("SELECT key FROM analysis_cloud_transcripts"),
              std::vector<std::string>{"new"});
    EXPECT_TRUE(std::filesystem::exists(file("new")));
    EXPECT_FALSE(std::filesystem::exists(file("old")));
}

TEST_F(CloudTest, WhatTakesTheServiceTooLongIsSentInHalves)
{
    settings::set(context.database, "cloud.max_chunk_seconds", 30);
    const ToneSpeech speech = speak_tones(70, 0);
    record(speech);
    answer = [](const TestServer::Request& request) {
        return std::stoi(request.headers.at("x-vellamor-audio-seconds")) > 14 ? Reply{.status = 504}
                                                                              : understand_tones(request);
    };
    const Job job = transcribe();
    ASSERT_EQ(job.state, JobState::SUCCEEDED) << job.error->text();
    EXPECT_EQ(sent_by(job).chunks, 1);
    EXPECT_EQ(sent_by(job).requests, 2);
    expect_all_words(speech, 250);
    const auto before = relay.requests().size();
    // The next run doesn't try the whole again.
    EXPECT_EQ(sent_by(transcribe()).requests, 0);
    EXPECT_EQ(relay.requests().size(), before);
}

TEST_F(CloudTest, ACancelledRunEndsWhileTheServiceIsSilentAndLeavesNothing)
{
    record(speak_tones(60, 0));
    answer = [](const TestServer::Request&) { return Reply{.status = 0, .end = Reply::SILENT}; };
    const Job job = start();
    while (relay.requests().size() < 2)
        std::this_thread::sleep_for(5ms);
    const auto begin = std::chrono::steady_clock::now();
    context.jobs.cancel(job.id);
    wait_for_job(job.id, JobState::CANCELLED);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
    EXPECT_EQ(files_left(), 0);
    EXPECT_EQ(call("analysis.transcript", R"({"session_id":"s"})"), Json());
}

// Somebody has just read that from now on all is transcribed on this computer.
TEST_F(CloudTest, NoMoreSoundLeavesOnceThisComputerIsChosen)
{
    record(speak_tones(150, 0));
    answer = [](const TestServer::Request&) { return Reply{.status = 0, .end = Reply::SILENT}; };
    const Job job = start();
    while (relay.requests().size() < 2)
        std::this_thread::sleep_for(5ms);
    answer = understand_tones;
    call("analysis.transcription_mode_set", R"({"mode":"local"})");
    const Job ended = wait_for_job(job.id, JobState::FAILED);
    EXPECT_EQ(ended.error->code, ErrorCode::MODEL_MISSING) << ended.error->text();
    EXPECT_EQ(relay.requests().size(), 2);
}

TEST_F(CloudTest, TheKeyIsSeenByNobodyButTheService)
{
    std::ostringstream log;
    const auto sink = std::make_shared<spdlog::sinks::ostream_sink_mt>(log);
    spdlog::default_logger()->sinks().push_back(sink);
    record(speak_tones(20, 0));
    answer = [](const TestServer::Request& request) {
        return Reply{.status = 401,
                     .body = fmt::format(R"({{"error":{{"type":"{}"}}}})",
                                         request.headers.at("authorization").substr(7))};
    };
    const Job rejected = transcribe();
    EXPECT_EQ(rejected.error->message, "Vellamor Cloud ha rechazado la clave.");
    answer = understand_tones;
    EXPECT_EQ(transcribe().state, JobState::SUCCEEDED);
    spdlog::default_logger()->sinks().pop_back();
    EXPECT_EQ(relay.requests().back().headers.at("authorization"), "Bearer " + KEY);
    EXPECT_EQ(context.egress.recent_log(10).size(), relay.requests().size());

    EXPECT_EQ(log.str().find(KEY), std::string::npos);
    for (const std::string& event : announced())
        EXPECT_EQ(event.find(KEY), std::string::npos) << event;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder.path()))
        if (file.is_regular_file())
            EXPECT_EQ(read_file(file.path()).find(KEY), std::string::npos) << file.path();

    context.secrets->remove(provider_key_name(CLOUD_PROVIDER_ID));
    std::filesystem::remove(sound);
    const auto sent = relay.requests().size();
    EXPECT_EQ(transcribe().error->message, "Falta la clave de Vellamor Cloud.");
    EXPECT_EQ(relay.requests().size(), sent);
}

TEST_F(CloudTest, ARefusalIsAskedAboutAgainOnlyWhereThatHelps)
{
    struct Case {
        Reply reply;
        std::size_t requests;
        ErrorCode code;
        std::string_view detail;
    };

    const std::string limited = R"({"error":{"type":"rate_limited"}})";
    const Case cases[] = {
        {{.status = 429}, 5, ErrorCode::RATE_LIMITED, "relay:sin_tipo (HTTP 429)"},
        {{.status = 503}, 5, ErrorCode::PROVIDER_ERROR, "relay:sin_tipo (HTTP 503)"},
        {{.status = 503, .headers = {{"retry-after", "120"}}},
         1,
         ErrorCode::PROVIDER_ERROR,
         "relay:sin_tipo (HTTP 503)"},
        {{.status = 504}, 2, ErrorCode::TIMEOUT, "relay:sin_tipo (HTTP 504)"},
        {{.status = 500, .body = limited}, 1, ErrorCode::RATE_LIMITED, "relay:rate_limited (HTTP 500)"},
        {{.status = 403}, 1, ErrorCode::PERMISSION_DENIED, "relay:sin_tipo (HTTP 403)"},
        {{.status = 302, .headers = {{"location", "/"}}},
         1,
         ErrorCode::PROVIDER_ERROR,
         "relay:sin_tipo (HTTP 302)"},
        {{.body = "<html>"}, 1, ErrorCode::PROVIDER_ERROR, "relay:respuesta_no_valida (sintaxis)"},
        {{.body = R"({"segments":[{"start":null}]})"},
         1,
         ErrorCode::PROVIDER_ERROR,
         "relay:respuesta_no_valida (datos)"},
        {{.body = "{", .end = Reply::CUT_SHORT}, 3, ErrorCode::NETWORK, ""},
        {{.status = 0, .end = Reply::SILENT}, 3, ErrorCode::TIMEOUT, ""},
    };
    for (const Case& expected : cases) {
        const auto before = relay.requests().size();
        answer = [&](const TestServer::Request&) { return expected.reply; };
        // Only who waits for a silent service waits shortly: a busy computer takes its time.
        const RelayPatience patience = {.first_pause = 1ms,
                                        .time_limit = expected.code == ErrorCode::TIMEOUT ? 300ms : 30'000ms};
        const AppError failure =
            failure_of([&] { ask_relay(context, {}, AudioBody(std::string("fLaC")), 1, patience, {}); });
        EXPECT_EQ(failure.code, expected.code) << failure.text() << expected.detail;
        if (!expected.detail.empty())
            EXPECT_EQ(failure.detail, expected.detail);
        EXPECT_EQ(relay.requests().size() - before, expected.requests) << failure.text();
    }
}

TEST_F(CloudTest, TheServiceIsToldWhatWillBeSaid)
{
    EXPECT_EQ(relay_prompt({"apixabán, 5 mg", " ", std::string(81, 'a'), "FEVI\nx"}), "apixabán, FEVI");
    EXPECT_EQ(text::words(relay_prompt(std::vector<std::string>(150, "ADN"))).size(), 100);
    EXPECT_EQ(text::length(relay_prompt(std::vector<std::string>(100, std::string(78, 'a')))), 1998);
}

}
