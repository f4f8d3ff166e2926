#include "analysis/cloud/speech_sender.h"
#include "analysis/component.h"
#include "analysis/speech/prepared_sound_fixture.h"
#include "analysis/speech/transcription.h"
#include "core/bench.h"
#include "core/egress/test_server_fixture.h"
#include "core/process/ffmpeg.h"
#include "core/settings.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/records/ai.h"

#include <future>

namespace vellamor::analysis::cloud
{

namespace
{

constexpr int SECONDS = 3600;
constexpr int CHUNK_SECONDS = 58;

// An hour of somebody who takes breath every few seconds.
void record(const std::filesystem::path& file)
{
    run_ffmpeg(
        {.arguments = {"-f", "lavfi", "-i",
                       fmt::format("aevalsrc=0.3*sin(700*t)*gt(mod(t\\,5)\\,0.5)+0.2*random(0)*gt(mod(t\\,"
                                   "5)\\,0.5):s=16000:d={}",
                                   SECONDS),
                       "-c:a", "pcm_s16le", file}});
}

// The pieces that are sent, by ffmpeg alone and two at a time as well.
void encode_alone(const std::filesystem::path& sound, const std::filesystem::path& folder)
{
    const auto encode = [&](int first) {
        for (int piece = first; piece * CHUNK_SECONDS < SECONDS; piece += 2)
            run_ffmpeg(
                {.arguments = {"-ss", std::to_string(piece * CHUNK_SECONDS), "-t",
                               std::to_string(CHUNK_SECONDS), "-i", sound, "-c:a", "libopus", "-b:a", "24k",
                               "-application", "voip", "-y", folder / fmt::format("{}.ogg", first)}});
    };
    const auto beside = std::async(std::launch::async, encode, 1);
    encode(0);
    beside.wait();
}

const Bench transcribing("cloud: an hour of speech, beside ffmpeg encoding it", [] {
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path() / "data",
                        .secrets = std::make_shared<MemoryStore>(),
                        .allow_loopback = true});
    const TestServer relay(
        {{.body = R"({"segments":[{"start":0,"end":50,"text":"La sal sube la tensión."}]})"}});
    settings::set(context.database, "egress.relay_address", relay.url());
    context.egress.load_settings();
    context.secrets->set(provider_key_name(CLOUD_PROVIDER_ID), "clave-de-prueba");

    const auto sound = folder.path() / "sound.wav";
    record(sound);
    context.services.provide<SessionSound>(std::make_shared<PreparedSound>(sound));
    store::save(context, RecordingSession{
                             .id = "s",
                             .tracks = {{.id = "m",
                                         .kind = TrackKind::MICROPHONE,
                                         .segments = {{.file = "a", .end_ns = SECONDS * 1'000'000'000LL}}}}});
    CloudPermission permission;
    compare(
        "transcribe",
        [&] {
            std::filesystem::remove_all(context.paths.cache_dir);
            const auto report = transcribe_session(
                context, {}, {.session_id = "s", .mode = TranscriptionMode::CLOUD}, permission);
            if (report.cloud->cache_hits > 0)
                throw std::runtime_error("not everything was sent");
        },
        [&] { encode_alone(sound, folder.path()); }, 1.2, 3);
});

}

}
