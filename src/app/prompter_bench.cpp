#include "app/backend.h"
#include "core/bench.h"
#include "core/process/tools.h"
#include "core/records/events.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/records/events.h"
#include "domain/records/scripts.h"

namespace vellamor::app
{

namespace
{

constexpr std::chrono::seconds LENGTH{15};

constexpr std::string_view CONFIG = R"({"config": {
    "title": "Medida", "segment_ms": 2000, "video_kbps_estimate": 8000, "min_free_disk_mib": 64, "tracks": [
        {"kind": "CAMERA", "device_id": "synthetic:camera"},
        {"kind": "SCREEN", "device_id": "synthetic:screen"},
        {"kind": "MICROPHONE", "device_id": "synthetic:mic"}]}})";

const Bench prompter_bench("Teleprompter: two pictures of 1080p, with and without following the voice", [] {
    const TemporaryFolder folder;
    Backend backend({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    const auto model = backend.context.paths.models_dir / "whisper" / "ggml-tiny.bin";
    std::filesystem::create_directories(model.parent_path());
    run_tool({.program = find_tool("node").value(), .arguments = {"tests/speech_models.mjs", "tiny", model}});
    store::save(backend.context, Script{.id = "g", .scenes = {{.blocks = {{.text = "Hola, señora."}}}}});
    const auto call = [&](std::string_view method, std::string_view args) {
        return backend.router.dispatch(backend.context, method, parse_json(args));
    };

    const auto record = [&](std::string_view name, bool is_followed) {
        const Json prepared = parse_json(call("capture.preflight", CONFIG));
        const auto id = to_json(prepared.at("session").at("id"));
        const std::string session = fmt::format(R"({{"session_id": {}}})", id);
        auto events = backend.context.events.subscribe();
        call("capture.start", session);
        if (is_followed)
            call("analysis.prompter_start", fmt::format(R"({{"session_id": {}, "script_id": "g"}})", id));
        std::this_thread::sleep_for(LENGTH);
        const auto stopped = from_json<RecordingSession>(call("capture.stop", session));
        int heard = 0;
        while (const auto received = events.next({}, std::chrono::milliseconds(0)))
            heard += received->event->find("PROMPTER_PROGRESS") != std::string::npos ? 1 : 0;
        for (const Track& track : stopped.tracks)
            if (track.kind == TrackKind::CAMERA) {
                report(fmt::format("{}: frames", name), static_cast<double>(track.frames_captured), "");
                report(fmt::format("{}: dropped frames", name), static_cast<double>(track.frames_dropped),
                       "");
            }
        report(fmt::format("{}: times that the speaker was heard", name), heard, "");
    };
    record("recording alone", false);
    record("following the voice", true);
});

}

}
