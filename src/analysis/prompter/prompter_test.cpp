#include "analysis/component.h"
#include "core/context_fixture.h"
#include "core/process/ffmpeg.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/events.h"
#include "domain/records/scripts.h"

namespace vellamor::analysis
{

namespace
{

using namespace std::chrono_literals;

constexpr std::string_view READY =
    R"(echo '{"type":"ready","protocol":1,"model_type":"tiny","multilingual":true}')";

// The microphone of a running recording, and a shell script that plays the speech program.
class PrompterTest : public ContextFixture
{
protected:
    PrompterTest()
    {
        register_component(context, router);
        setenv("VELLAMOR_VELLAMOR_ASR", program.c_str(), 1);
        const auto model = context.paths.models_dir / "whisper" / "ggml-tiny.bin";
        std::filesystem::create_directories(model.parent_path());
        write_file_atomic(model, "");
        std::filesystem::resize_file(model, 77'691'713);
        std::filesystem::create_directories(microphone);
        run_ffmpeg({.arguments = {"-f", "lavfi", "-i", "sine=d=0.5", sound}});

        store::save(context, Script{.id = "g",
                                    .scenes = {{.blocks = {{.kind = ScriptBlockKind::NOTE, .text = "Sonríe."},
                                                           {.text = " La sal sube\u2003la tensión — "},
                                                           {.text = "y el corazón lo nota."}}}}});
        store::save(context, Script{.id = "notas",
                                    .scenes = {{.blocks = {{.kind = ScriptBlockKind::NOTE, .text = "Sonríe."},
                                                           {.text = "— ?"}}}}});
        save_session(SessionState::RECORDING);
    }

    ~PrompterTest() override { unsetenv("VELLAMOR_VELLAMOR_ASR"); }

    void save_session(SessionState state, const std::string& id = "s")
    {
        store::save(context,
                    RecordingSession{.id = id,
                                     .state = state,
                                     .root_dir = folder.path() / "toma",
                                     .segment_ms = 300,
                                     .tracks = {{.kind = TrackKind::CAMERA, .dir = "camara"},
                                                {.kind = TrackKind::MICROPHONE, .dir = "microfono"}}});
    }

    void write_program(std::string_view script) const
    {
        write_file_atomic(program, fmt::format("#!/bin/sh\n{}\n", script));
        std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    }

    // Answers each request with the next of these lines, behind an answer to another one.
    void say(std::string_view lines) const
    {
        write_file_atomic(folder.path() / "lines", fmt::format("{}\n", lines));
        write_program(fmt::format("cd '{}'\n{}\n{}", folder.path().native(), READY, R"(
answer() {
    echo '{"type":"result","id":"'"$1"'","language":"es","duration_ms":0,"elapsed_ms":0,"segments":[
        {"t0_ms":0,"t1_ms":0,"text":"'"$2"'","no_speech_prob":0,"words":[]}]}' | tr -d '\n'
    echo
}
touch ready
while read -r request; do
    id=${request#*'"id":"'}
    wav=${request#*'"wav":"'}
    wc -c <"${wav%%'"'*}" >>sizes
    read -r line <&3
    answer old 'y el corazón lo nota'
    answer "${id%%'"'*}" "$line"
done 3<lines)"));
    }

    void wait_until_ready() const
    {
        while (!std::filesystem::exists(folder.path() / "ready"))
            std::this_thread::sleep_for(50ms);
    }

    // A segment is complete as soon as the next one is there.
    void record(int index) const
    {
        std::filesystem::copy_file(sound, microphone / fmt::format("r01_{:06}.wav", index));
    }

    std::string start(std::string_view more = "")
    {
        const Json status = call("analysis.prompter_start",
                                 fmt::format(R"({{"session_id": "s", "script_id": "g"{}}})", more));
        return to_json(status);
    }

    bool stop() { return call<bool>("analysis.prompter_stop", R"({"session_id": "s"})"); }

    // "voice 5 0.8", or nothing within the time.
    std::string progress(std::chrono::milliseconds longest = 20s)
    {
        const Deadline until = std::chrono::steady_clock::now() + longest;
        while (std::chrono::steady_clock::now() < until)
            if (const auto received = subscription.next({}, 50ms)) {
                const Json event = parse_json(*received->event);
                if (event.at("type") != "PROMPTER_PROGRESS")
                    continue;
                const auto told = from_value<PrompterProgress>(event.at("payload"));
                return fmt::format("{} {} {:.3g}", to_text(told.mode), told.word_index, told.confidence);
            }
        return "";
    }

    const std::filesystem::path program = folder.path() / "asr";
    const std::filesystem::path sound = folder.path() / "sound.wav";
    const std::filesystem::path microphone = folder.path() / "toma" / "microfono";
};

}

TEST_F(PrompterTest, TheTextFollowsTheSpeaker)
{
    say("la sal sube\nla sal sube la tensión\n\nla sal sube la tensión y");
    record(0);
    record(1);
    // What was recorded before counts for nothing.
    EXPECT_EQ(start(),
              R"({"mode":"voice","reason":null,"model":"Whisper tiny","total_words":11,"latency_ms":1700})");
    wait_until_ready();
    record(2);
    EXPECT_EQ(progress(1s), "");
    record(3);
    EXPECT_EQ(progress(), "voice 4 1");
    record(4);
    // The dash is no word, but it counts.
    EXPECT_EQ(progress(), "voice 7 1");
    record(5);
    EXPECT_EQ(progress(), "voice 7 0");
    record(6);
    EXPECT_EQ(progress(), "voice 8 1");
    // Half a second for each segment, three at most.
    EXPECT_EQ(read_file(folder.path() / "sizes"), "16078\n32078\n48078\n48078\n");
    EXPECT_TRUE(std::filesystem::exists(context.paths.cache_dir / "prompter" / "s"));
    EXPECT_TRUE(stop());
    EXPECT_FALSE(stop());
    EXPECT_FALSE(std::filesystem::exists(context.paths.cache_dir / "prompter" / "s"));
}

TEST_F(PrompterTest, GoesBackOnlyWithTheSpeaker)
{
    say("la sal sube la\nel corazón lo nota\nla sal sube la");
    record(0);
    start(R"(, "from_word_index": 10)");
    wait_until_ready();
    record(1);
    // The text was a little ahead of him when he went on.
    EXPECT_EQ(progress(), "voice 10 1");
    record(2);
    EXPECT_EQ(progress(), "voice 11 1");
    record(3);
    EXPECT_EQ(progress(), "voice 4 1");
}

TEST_F(PrompterTest, SaysWhyNobodyListens)
{
    const auto answer = [&](std::string_view session, std::string_view script) {
        const Json status =
            call("analysis.prompter_start",
                 fmt::format(R"({{"session_id": "{}", "script_id": "{}"}})", session, script));
        EXPECT_EQ(status.at("mode"), "fixed");
        return std::string(status.at("reason").as_string());
    };
    EXPECT_EQ(answer("nada", "notas"), "El guion no tiene texto que seguir.");
    store::save(context, RecordingSession{.id = "muda", .tracks = {{.kind = TrackKind::CAMERA}}});
    EXPECT_EQ(answer("muda", "g"),
              "La sesión no tiene pista de micrófono: el teleprompter sigue a velocidad fija.");
    std::filesystem::remove(context.paths.models_dir / "whisper" / "ggml-tiny.bin");
    EXPECT_EQ(answer("s", "g"),
              "No hay ningún modelo de reconocimiento descargado (Ajustes › Transcripción): el "
              "teleprompter sigue a velocidad fija.");
    EXPECT_EQ(failure_of([&] { answer("nada", "g"); }).code, ErrorCode::NOT_FOUND);
    // Its folder would be that of all caches.
    save_session(SessionState::RECORDING, "..");
    EXPECT_NE(failure_of([&] { answer("..", "g"); }).message, "");
}

TEST_F(PrompterTest, GoesOnAtAFixedSpeedWithoutTheProgram)
{
    const std::string_view broken[] = {
        "echo no",
        R"(echo '{"type":"error","id":"","message":"no se puede cargar el modelo"}')",
        // Killed while nobody asks it anything.
        "sleep 0.5",
    };
    for (const std::string_view script : broken) {
        write_program(script == broken[2] ? fmt::format("{}\n{}", READY, script) : std::string(script));
        start();
        EXPECT_EQ(progress(), "fixed 0 0") << script;
    }
    std::this_thread::sleep_for(1s);
    EXPECT_FALSE(stop());
}

TEST_F(PrompterTest, ASilentProgramEndsAtOnce)
{
    const std::filesystem::path started = folder.path() / "started";
    write_program(fmt::format("echo $$ >>{}\n{}\nexec sleep 60", started.native(), READY));
    std::vector<std::jthread> starts;
    for (int index = 0; index < 8; ++index)
        starts.emplace_back([&] { start(); });
    starts.clear();
    // It is being asked for the first words.
    record(0);
    record(1);
    std::this_thread::sleep_for(1s);
    const auto before = std::chrono::steady_clock::now();
    EXPECT_TRUE(stop());
    // It would have half a minute for its answer.
    EXPECT_LT(std::chrono::steady_clock::now() - before, 10s);
    EXPECT_EQ(progress(0s), "");
    const std::string processes = read_file(started);
    for (const std::string_view process : text::split_white_space(processes))
        EXPECT_FALSE(std::filesystem::exists(fmt::format("/proc/{}", process)));
}

}
