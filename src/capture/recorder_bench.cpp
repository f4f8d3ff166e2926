#include "capture/linux_portal.h"
#include "capture/microphone_fixture.h"
#include "capture/portal_fixture.h"
#include "capture/recorder.h"
#include "core/bench.h"
#include "core/files.h"
#include "core/temporary_folder.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"

#include <sys/resource.h>

#include <csignal>
#include <cstdlib>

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
    return {processor_seconds() - before, camera.frames_captured};
}

Measurement record_with_ffmpeg_alone(AppContext& context)
{
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder.path() / sessions::WORK_FOLDER);
    const auto adapters = make_adapters();
    const double before = processor_seconds();
    {
        std::vector<std::unique_ptr<CaptureProcess>> alone;
        for (const TrackRequest& source : sources()) {
            std::filesystem::create_directories(folder.path() / sessions::track_folder(source.kind));
            const TrackPlan track = {.track_id = source.device_id,
                                     .kind = source.kind,
                                     .input =
                                         adapter_for(adapters, source.device_id).input(source).arguments};
            alone.push_back(std::make_unique<CaptureProcess>(
                context, folder.path(), recording_arguments(track, {}), preview_id("medida", source.kind)));
        }
        std::this_thread::sleep_for(LENGTH);
        for (const auto& process : alone)
            process->finish(10s);
    }
    Measurement measurement = {.processor_s = processor_seconds() - before};
    CaptureProgress progress;
    progress.read(read_file(folder.path() / progress_file(TrackKind::CAMERA, 1)));
    measurement.frames = progress.frames;
    return measurement;
}

const Bench recorder_bench("Capture: two pictures of 1080p and a sound, beside the same ffmpeg alone", [] {
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    const Measurement alone = record_with_ffmpeg_alone(context);
    const Measurement ours = record_with_program(context);
    const auto per_frame = [](const Measurement& measured) {
        return measured.processor_s * 1000 / static_cast<double>(std::max<std::int64_t>(measured.frames, 1));
    };
    report("frames", static_cast<double>(ours.frames), "");
    report("frames of ffmpeg alone", static_cast<double>(alone.frames), "");
    compare("processor time for each frame", per_frame(ours), per_frame(alone), 1.1);
});

// As on a busy computer, the process gets a quarter of the time only.
std::jthread slow_down(pid_t process)
{
    return std::jthread([process](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            kill(process, SIGCONT);
            std::this_thread::sleep_for(25ms);
            kill(process, SIGSTOP);
            std::this_thread::sleep_for(75ms);
        }
        kill(process, SIGCONT);
    });
}

double seconds_since(Deadline moment)
{
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - moment).count();
}

// Of the time that passed, in percent.
double kept_by_program(AppContext& context, const std::string& display)
{
    Recorder recorder(context, std::make_shared<const Adapters>(make_adapters()));
    const auto report =
        recorder.prepare({.title = "Medida",
                          .tracks = {{.kind = TrackKind::SCREEN, .device_id = "x11:" + display}},
                          .segment_ms = 2000});
    if (!report.session)
        throw AppError::conflict(to_json(report.checks));
    const std::filesystem::path folder = report.session->root_dir;
    recorder.start(report.session->id);
    while (recorder.status({}).meters->starting)
        std::this_thread::sleep_for(10ms);
    const auto slow = slow_down(std::stoi(read_file(folder / sessions::PROCESS_ID)));
    std::this_thread::sleep_for(LENGTH);
    const auto passed = static_cast<double>(recorder.status({}).meters->elapsed_ns);
    return 100 * static_cast<double>(recorder.stop(report.session->id).duration_ns) / passed;
}

double kept_by_ffmpeg_alone(AppContext& context, const std::string& display)
{
    const TemporaryFolder folder;
    CaptureProcess alone(context, folder.path(),
                         {"-f", "x11grab", "-framerate", "30", "-i", display, "-c:v", "libx264", "-preset",
                          "ultrafast", "pantalla.mkv"},
                         {});
    while (!alone.input_start())
        std::this_thread::sleep_for(10ms);
    const auto slow = slow_down(alone.id());
    std::this_thread::sleep_for(LENGTH);
    const double passed = seconds_since(*alone.input_start());
    alone.finish(10s);
    return 100 * sessions::length_by_packets(folder.path() / "pantalla.mkv").value_or(0) / passed;
}

// Of the pictures that should be there, in percent.
double pictures_beside_microphone(AppContext& context, const std::string& display,
                                  std::chrono::milliseconds delay)
{
    const TemporaryFolder folder;
    const MicrophoneFixture microphone(folder.path() / "micrófono", delay);
    Recorder recorder(context, std::make_shared<const Adapters>(microphone.adapters()));
    const auto report = recorder.prepare(
        {.title = "Medida",
         .tracks = {{.kind = TrackKind::SCREEN, .device_id = "x11:" + display},
                    {.kind = TrackKind::MICROPHONE, .device_id = std::string(microphone.ID)}},
         .segment_ms = 2000});
    if (!report.session)
        throw AppError::conflict(to_json(report.checks));
    recorder.start(report.session->id);
    std::this_thread::sleep_for(LENGTH);
    const RecordingSession session = recorder.stop(report.session->id);
    const Track& screen = session.tracks.front();
    return 100 * static_cast<double>(screen.frames_captured) /
           (static_cast<double>(session.duration_ns) * 1e-9 * screen.fps.value_or(30));
}

// Eight threads share half of the processors.
std::vector<std::jthread> keep_half_busy()
{
    std::vector<std::jthread> loops;
    for (int loop = 0; loop < 8; ++loop)
        loops.emplace_back([](const std::stop_token& stop) {
            cpu_set_t half;
            CPU_ZERO(&half);
            for (unsigned processor = 0; processor < std::max(std::thread::hardware_concurrency() / 2, 1U);
                 ++processor)
                CPU_SET(processor, &half);
            sched_setaffinity(0, sizeof(half), &half);
            while (!stop.stop_requested())
                ;
        });
    return loops;
}

struct RecordedScreen {
    double processor_ms_per_picture = 0;
    double kept = 0;
    double kept_on_busy_computer = 0;
};

RecordedScreen record_screen(const std::string& device_id)
{
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    auto adapters = make_adapters();
    adapters.push_back(std::make_unique<LinuxPortal>(context));
    RecordedScreen result;
    {
        Recorder recorder(context, std::make_shared<const Adapters>(std::move(adapters)));
        const auto record = [&] {
            const auto report =
                recorder.prepare({.title = "Medida",
                                  .tracks = {{.kind = TrackKind::SCREEN, .device_id = device_id},
                                             {.kind = TrackKind::MICROPHONE, .device_id = "synthetic:mic"}},
                                  .segment_ms = 2000});
            if (!report.session)
                throw AppError::conflict(to_json(report.checks));
            recorder.start(report.session->id);
            std::this_thread::sleep_for(LENGTH);
            const RecordingSession session = recorder.stop(report.session->id);
            return std::pair(static_cast<double>(session.tracks.front().frames_captured),
                             static_cast<double>(session.duration_ns) * 30e-9);
        };
        const double before = processor_seconds();
        const auto [pictures, wanted] = record();
        result.kept = 100 * pictures / wanted;
        result.processor_ms_per_picture = (processor_seconds() - before) * 1000 / pictures;
        const auto loops = keep_half_busy();
        const auto [busy_pictures, busy_wanted] = record();
        result.kept_on_busy_computer = 100 * busy_pictures / busy_wanted;
    }
    return result;
}

const Bench shared_bench("Capture: the screen that a Wayland desktop shares, beside that of Xorg", [] {
    const char* display = std::getenv("DISPLAY");
    if (!display)
        throw AppError::conflict("there is no screen");
    const RecordedScreen xorg = record_screen(std::string("x11:") + display);
    const PortalFixture desktop;
    const RecordedScreen shared = record_screen("portal:screen");
    report("kept", shared.kept, "%");
    report("kept while half of the processors are busy", shared.kept_on_busy_computer, "%");
    report("kept of Xorg's", xorg.kept, "%");
    report("kept of Xorg's while half of the processors are busy", xorg.kept_on_busy_computer, "%");
    compare("processor time for each picture", shared.processor_ms_per_picture, xorg.processor_ms_per_picture,
            1.3);
    compare("pictures that should be there, for each that is", 100 / shared.kept_on_busy_computer, 1,
            1 / 0.98);
});

const Bench late_bench("Capture: pictures kept beside a microphone that begins late", [] {
    const char* display = std::getenv("DISPLAY");
    if (!display)
        throw AppError::conflict("there is no screen");
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    double fewest = 100;
    for (const auto delay : {0ms, 1000ms, 1300ms, 3000ms}) {
        const double kept = pictures_beside_microphone(context, display, delay);
        report(fmt::format("kept when it begins after {} ms", delay.count()), kept, "%");
        fewest = std::min(fewest, kept);
    }
    compare("pictures that should be there, for each that is", 100 / fewest, 1, 1 / 0.98);
});

const Bench kept_bench("Capture: a screen on a busy computer, beside ffmpeg alone", [] {
    const char* display = std::getenv("DISPLAY");
    if (!display)
        throw AppError::conflict("there is no screen");
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path(), .secrets = std::make_shared<MemoryStore>()});
    const double ours = kept_by_program(context, display);
    const double alone = kept_by_ffmpeg_alone(context, display);
    report("kept of the time", ours, "%");
    report("kept by ffmpeg alone", alone, "%");
    compare("time that passes for what is kept", 100 / ours, 100 / alone, 1.05);
});

}

}
