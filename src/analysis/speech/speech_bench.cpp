#include "analysis/speech/prepared_sound_fixture.h"
#include "analysis/speech/talk_import.h"
#include "analysis/speech/transcription.h"
#include "core/bench.h"
#include "core/process/ffmpeg.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"

namespace vellamor::analysis
{

namespace
{

void run(const std::filesystem::path& program, std::vector<std::string> arguments)
{
    const ToolOutput output = run_tool({.program = program, .arguments = std::move(arguments)});
    if (!output.succeeded())
        throw std::runtime_error(output.errors);
}

const Bench transcribing("transcription: five minutes, beside the speech program alone", [] {
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    const std::string sound = folder.path() / "sound.wav";
    const std::string model = context.paths.models_dir / "whisper" / "ggml-tiny.bin";
    std::filesystem::create_directories(std::filesystem::path(model).parent_path());
    run(find_tool("node").value(), {"tests/speech_models.mjs", "tiny", model});
    run_ffmpeg({.arguments = {"-f", "lavfi", "-i", "sine=d=300:r=16000", sound}});
    context.services.provide<SessionSound>(std::make_shared<PreparedSound>(sound));
    store::save(context,
                RecordingSession{.id = "s",
                                 .tracks = {{.id = "m",
                                             .kind = TrackKind::MICROPHONE,
                                             .segments = {{.file = "a", .end_ns = 300'000'000'000}}}}});
    CloudPermission permission;
    compare(
        "transcribe",
        [&] {
            transcribe_session(context, {}, {.session_id = "s", .mode = TranscriptionMode::LOCAL},
                               permission);
        },
        [&] {
            run(find_tool("vellamor-asr").value(),
                {"transcribe", "--model", model, "--wav", sound, "--language", "es"});
        },
        1.1, 3);
});

const Bench importing("import: a recording of 2 GB, beside copying and hashing it", [] {
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    const std::string source = folder.path() / "talk.wav";
    run_ffmpeg({.arguments = {"-f", "lavfi", "-i", "sine=d=10400:r=48000", "-ac", "2", source}});
    compare(
        "import",
        [&] {
            const RecordingSession session = import_talk(context, {.path = source});
            std::filesystem::remove_all(session.root_dir);
        },
        [&] {
            const std::string copy = folder.path() / "copy.wav";
            run("/bin/cp", {source, copy});
            run("/bin/sync", {copy});
            run("/usr/bin/sha256sum", {source, copy});
            std::filesystem::remove(copy);
        },
        1, 3);
});

}

}
