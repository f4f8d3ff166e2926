#include "core/bench.h"
#include "core/process/tools.h"
#include "core/temporary_folder.h"
#include "core/wav_fixture.h"

#include <cmath>

namespace vellamor::asr
{

namespace
{

void run(const std::filesystem::path& program, std::vector<std::string> arguments)
{
    const ToolOutput output = run_tool({.program = program, .arguments = std::move(arguments)});
    if (!output.succeeded())
        throw std::runtime_error(output.errors);
}

std::vector<std::int16_t> half_a_minute()
{
    std::vector<std::int16_t> samples(16000 * 30);
    for (std::size_t index = 0; index < samples.size(); ++index)
        samples[index] = static_cast<std::int16_t>(8000 * std::sin(static_cast<double>(index) / 8));
    return samples;
}

const Bench transcription_bench("Speech: half a minute, beside the library's own program", [] {
    const std::filesystem::path own = find_tool("vellamor-asr").value();
    const std::filesystem::path library = own.parent_path() / "whisper-yardstick/bin";
    const TemporaryFolder folder;
    const std::string sound = folder.path() / "sound.wav";
    const std::string plain = folder.path() / "plain.bin";
    const std::string quantised = folder.path() / "quantised.bin";

    write_wav(sound, 16000, half_a_minute());
    // As large as the base model that people use.
    run(find_tool("node").value(), {"tests/speech_models.mjs", "speech", plain, "512", "8", "6"});
    run(library / "whisper-quantize", {plain, quantised, "q5_1"});

    for (const std::string& model : {plain, quantised}) {
        // With our settings: the likeliest word each time, and the plain form of attention.
        compare(
            std::filesystem::path(model).stem(),
            [&] {
                run(own, {"transcribe", "--model", model, "--wav", sound, "--threads", "2"});
            },
            [&] {
                run(library / "whisper-cli",
                    {"--model", model, "--file", sound, "--threads", "2", "--language", "es", "--beam-size",
                     "1", "--best-of", "1", "--no-flash-attn"});
            },
            1.05);
    }
});

}

}
