#include "capture/recorder.h"
#include "core/bench.h"
#include "core/files.h"
#include "core/temporary_folder.h"
#include "domain/sessions/session_folder.h"

#include <sys/resource.h>

namespace vellamor::capture
{

namespace
{

using namespace std::chrono_literals;

constexpr auto LENGTH = 15s;

// What this program and the programs that it has waited for have used of the processors.
double processor_seconds()
{
    double seconds = 0;
    for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage usage = {};
        getrusage(who, &usage);
        for (const timeval& time : {usage.ru_utime, usage.ru_stime})
            seconds += static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) * 1e-6;
    }
    return seconds;
}

struct Measurement {
    double processor_s = 0;
    std::int64_t frames = 0;
};

std::vector<TrackRequest> sources()
{
    return {{.kind = TrackKind::CAMERA, .device_id = "synthetic:camera"},
            {.kind = TrackKind::SCREEN, .device_id = "synthetic:screen"},
            {.kind = TrackKind::MICROPHONE, .device_id = "synthetic:mic"}};
}

Measurement record_with_program(AppContext& context)
{
    Recorder recorder(context, std::make_shared<const Adapters>(make_adapters()));
    const auto report = recorder.prepare({.title = "Medida", .tracks = sources(), .segment_ms = 2000});
    if (!report.session)
        throw AppError::conflict(to_json(report.checks));
    const std::string& id = report.session->id;
    recorder.start(id);
    const double before = processor_seconds();
    std::this_thread::sleep_for(LENGTH);
    const Track camera = recorder.stop(id).tracks.front();
    return {processor_seconds() - before,
            {.frames = camera.frames_captured, .dropped = camera.frames_dropped}};
}

Measurement record_with_ffmpeg_alone(AppContext& context)
{
    const TemporaryFolder folder;
    std::vector<TrackPlan> tracks;
    for (const TrackRequest& source : sources()) {
        const auto adapters = make_adapters();
        tracks.push_back({.track_id = source.device_id,
                          .kind = source.kind,
                          .input = adapter_for(adapters, source.device_id).input(source).arguments});
        std::filesystem::create_directories(folder.path() / sessions::track_folder(source.kind));
    }
    std::filesystem::create_directories(folder.path() / sessions::WORK_FOLDER);
    const double before = processor_seconds();
    {
        CaptureProcess alone(context, folder.path(), recording_arguments(tracks, {}), "medida");
        std::this_thread::sleep_for(LENGTH);
        alone.finish(10s);
    }
    Measurement measurement = {.processor_s = processor_seconds() - before};
    measurement.progress.read(read_file(folder.path() / progress_file(1)));
    return measurement;
}

const Bench recorder_bench("Capture: two pictures of 1080p and a sound, beside the same ffmpeg alone", [] {
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    const Measurement alone = record_with_ffmpeg_alone(context);
    const Measurement ours = record_with_program(context);
    const auto per_frame = [](const Measurement& measured) {
        return measured.processor_s * 1000 /
               static_cast<double>(std::max<std::int64_t>(measured.progress.frames, 1));
    };
    report("frames", static_cast<double>(ours.progress.frames), "");
    report("frames of ffmpeg alone", static_cast<double>(alone.progress.frames), "");
    report("dropped frames", static_cast<double>(ours.progress.dropped), "");
    report("dropped frames of ffmpeg alone", static_cast<double>(alone.progress.dropped), "");
    compare("processor time for each frame", per_frame(ours), per_frame(alone), 1.1);
});

}

}
