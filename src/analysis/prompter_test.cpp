#include "analysis/component.h"
#include "core/context_fixture.h"
#include "core/process/ffmpeg.h"
#include "core/records/scripts.h"
#include "core/store/store.h"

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

    // Answers each request with what stands in a file, one line after the other.
    void say(std::string_view lines) const
    {
        write_file_atomic(folder.path() / "dicho", fmt::format("{}\n", lines));
        write_program(fmt::format(
            R"({}
while read -r request; do
    id=${{request#*'"id":"'}}
    wc -c <"{}/prompter/s/ventana.wav" >>"{}"
    read -r text <&3
    echo '{{"type":"result","id":"viejo","language":"es","duration_ms":0,"elapsed_ms":0,"segments":[]}}'
    echo "{{\"type\":\"result\",\"id\":\"${{id%%\"*}}\",\"language\":\"es\",\"duration_ms\":0,\"elapsed_ms\":0,\"segments\":[{{\"t0_ms\":0,\"t1_ms\":0,\"text\":\"$text\",\"no_speech_prob\":0,\"words\":[]}}]}}"
done 3<"{}")",
            READY, context.paths.cache_dir.native(), sizes.native(), (folder.path() / "dicho").native()));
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
    const std::filesystem::path sizes = folder.path() / "sizes";
    const std::filesystem::path microphone = folder.path() / "toma" / "microfono";
};

}

TEST_F(PrompterTest, TheTextFollowsTheSpeaker)
{
    say("la sal sube\nla sal sube la tensión\n\nla sal sube la tensión y\nla sal\nla sal sube");
    record(0);
    record(1);
    // What was recorded before counts for nothing.
    EXPECT_EQ(start(),
              R"({"mode":"voice","reason":null,"model":"Whisper tiny","total_words":11,"latency_ms":1700})");
    std::this_thread::sleep_for(1s);
    record(2);
    EXPECT_EQ(progress(1s), "");
    record(3);
    EXPECT_EQ(progress(), "voice 4 1");
    record(4);
    // The dash is no word, but it counts.
    EXPECT_EQ(progress(), "voice 7 1");
    record(5);
    EXPECT_EQ(progress(), "voice 7 0");
    EXPECT_TRUE(std::filesystem::exists(context.paths.cache_dir / "prompter" / "s"));
    EXPECT_TRUE(stop());
    EXPECT_FALSE(stop());
    EXPECT_FALSE(std::filesystem::exists(context.paths.cache_dir / "prompter" / "s"));
}

}
