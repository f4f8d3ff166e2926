#include "capture/component.h"

#include "capture/changing_devices_fixture.h"
#include "capture/microphone_fixture.h"
#include "capture/notes.h"
#include "capture/recorder.h"
#include "capture/recovery.h"
#include "core/context_fixture.h"
#include "core/files.h"
#include "core/hash.h"
#include "core/id.h"
#include "core/process/ffmpeg.h"
#include "core/process/probed_file.h"
#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/sessions/journal.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"

#include <fcntl.h>

#include <algorithm>
#include <csignal>
#include <future>
#include <latch>
#include <regex>

namespace vellamor::capture
{

namespace
{

using namespace std::chrono_literals;
using std::filesystem::path;

class CaptureTest : public ContextFixture
{
protected:
    // Every readable file is in the session, in its order and as it lies on the disk.
    static void expect_complete(const RecordingSession& session)
    {
        for (const Track& track : session.tracks) {
            std::int64_t end = 0;
            std::set<std::string> known;
            for (const Segment& segment : track.segments) {
                const path file = sessions::file_in_session(session, track, segment.file);
                EXPECT_EQ(segment.sha256, sha256(read_file(file))) << file;
                EXPECT_EQ(segment.size_bytes, std::filesystem::file_size(file)) << file;
                EXPECT_GE(segment.start_ns, end) << file;
                EXPECT_GT(segment.end_ns, segment.start_ns) << file;
                end = segment.end_ns;
                known.insert(segment.file);
            }
            for (const auto& entry : std::filesystem::directory_iterator(path(session.root_dir) / track.dir))
                if (entry.path().extension() != ".csv" && !known.contains(entry.path().filename()))
                    EXPECT_FALSE(sessions::length_by_packets(entry.path())) << entry.path();
        }
    }

    // A picture track of six segments of a second, as a program leaves it that was killed while it recorded.
    RecordingSession interrupted_session()
    {
        RecordingSession session = {.id = new_id(),
                                    .title = "Vacunas",
                                    .state = SessionState::RECORDING,
                                    .root_dir = folder.path() / "sesión 50%",
                                    .segment_ms = 1000};
        session.tracks = {
            {.id = "imagen", .session_id = session.id, .kind = TrackKind::CAMERA, .dir = "camara"}};
        std::filesystem::create_directories(path(session.root_dir) / "camara");
        std::vector<std::string> arguments = {"-f",  "lavfi", "-i",   "testsrc2=size=64x36:rate=10",
                                              "-t",  "6",     "-c:v", "libx264",
                                              "-bf", "0",     "-g",   "10"};
        std::ranges::move(
            sessions::segment_output_args({.pattern = "camara/r01_%06d.mkv", .segment_ms = 1000}),
            std::back_inserter(arguments));
        run_ffmpeg({.arguments = arguments, .folder = session.root_dir});
        sessions::append_journal(session.root_dir, RunStarted{.run = 1, .at_ns = 0});
        sessions::append_journal(session.root_dir,
                                 TrackStarted{.run = 1, .track_id = "imagen", .start_ns = 500'000'000});
        sessions::save_manifest(session);
        store::save(context, session);
        return session;
    }

    static std::string places(const RecordingSession& session)
    {
        std::string places;
        for (const Segment& segment : session.tracks.front().segments)
            places += fmt::format("{}@{:.1f} ", segment.index, static_cast<double>(segment.start_ns) * 1e-9);
        return places;
    }

    static void overwrite(const path& file, std::string_view text)
    {
        FileHandle(file, O_WRONLY | O_TRUNC).write(text);
    }
};

constexpr std::string_view CONFIG = R"({"config": {"title": " Prueba 50% ", "segment_ms": 1000,
    "video_kbps_estimate": 100, "min_free_disk_mib": 1, "tracks": [
        {"kind": "CAMERA", "device_id": "synthetic:camera", "video_mode": {"width": 640, "height": 360, "fps": 30}},
        {"kind": "MICROPHONE", "device_id": "synthetic:mic"}]}})";

}

TEST_F(CaptureTest, RecordsThroughACrashAndAPause)
{
    register_component(context, router);
    const auto report = call<PreflightReport>("capture.preflight", CONFIG);
    ASSERT_TRUE(report.ready) << report.checks.back().message;
    EXPECT_EQ(report.session->title, "Prueba 50%");
    const std::string id = fmt::format(R"({{"session_id": "{}"}})", report.session->id);
    const path pid_file = path(report.session->root_dir) / sessions::PROCESS_ID;
    const auto wait_until = [&](const auto& reached) {
        CaptureStatus status;
        do {
            std::this_thread::sleep_for(100ms);
            status = call<CaptureStatus>("capture.status");
        } while (status.active && !reached(*status.session));
        ASSERT_TRUE(status.active);
    };
    const auto has_segment_of = [](std::string run) {
        return [run](const RecordingSession& session) {
            const auto& segments = session.tracks.front().segments;
            return !segments.empty() && segments.back().file.starts_with(run);
        };
    };
    EXPECT_EQ(failure_of([&] { call("capture.pause", id); }).detail, "Ready");
    call("capture.start", id);
    EXPECT_TRUE(context.recording_active);
    EXPECT_EQ(failure_of([&] { call("capture.preflight", CONFIG); }).message,
              "Ya hay una grabación en curso.");
    wait_until(has_segment_of("r01"));
    ::kill(std::stoi(read_file(pid_file)), SIGKILL);
    wait_until([](const RecordingSession& session) { return !session.incidents.empty(); });
    wait_until(has_segment_of("r02"));
    call("capture.pause", id);
    EXPECT_FALSE(std::filesystem::exists(pid_file));
    call("capture.resume", id);
    call("capture.marker", fmt::format(R"({{"session_id": "{}", "kind": "GOOD_TAKE", "label": " bien "}})",
                                       report.session->id));
    wait_until(has_segment_of("r03"));
    const auto session = call<RecordingSession>("capture.stop", id);

    EXPECT_EQ(session.state, SessionState::READY_TO_EDIT);
    expect_complete(session);
    EXPECT_EQ(session.incidents.front().kind, IncidentKind::PROCESS_CRASHED);
    ASSERT_EQ(session.pauses.size(), 1U);
    for (const Segment& segment : session.tracks.front().segments)
        EXPECT_TRUE(segment.end_ns <= session.pauses[0].start_ns ||
                    segment.start_ns >= session.pauses[0].end_ns);
    EXPECT_EQ(session.markers.size(), 3U);
    EXPECT_FALSE(context.recording_active);
    EXPECT_FALSE(std::filesystem::exists(path(session.root_dir) / sessions::WORK_FOLDER));
    const auto sync = from_json<SessionSync>(read_file(path(session.root_dir) / sessions::CLOCK_SYNC));
    for (const TrackSync& clock : sync.tracks) {
        const auto track = std::ranges::find(session.tracks, clock.track_id, &Track::id);
        EXPECT_EQ(clock.points + std::ranges::count(track->segments, true, &Segment::recovered),
                  track->segments.size());
    }
    EXPECT_EQ(store::get<RecordingSession>(context.database, session.id).state, SessionState::READY_TO_EDIT);
    EXPECT_FALSE(call<CaptureStatus>("capture.status").active);
}

TEST_F(CaptureTest, RecordsBesideAMicrophoneThatBeginsLateDiesAndComesBack)
{
    MicrophoneFixture microphone(folder.path() / "micrófono", 1300ms);
    Recorder recorder(context, std::make_shared<const Adapters>(microphone.adapters()));
    const auto report = recorder.prepare(
        {.tracks = {{.kind = TrackKind::CAMERA,
                     .device_id = "synthetic:camera",
                     .video_mode = VideoMode{.width = 320, .height = 180, .fps = 30}},
                    {.kind = TrackKind::MICROPHONE, .device_id = std::string(microphone.ID)}},
         .segment_ms = 1000});
    ASSERT_TRUE(report.ready) << to_json(report.checks);
    const std::string& id = report.session->id;
    const auto wait_until = [&](const auto& reached) {
        const Deadline until = std::chrono::steady_clock::now() + 30s;
        while (!reached(recorder.status(id)) && std::chrono::steady_clock::now() < until)
            std::this_thread::sleep_for(50ms);
        return reached(recorder.status(id));
    };
    const auto has_health = [](TrackHealth health) {
        return [health](const CaptureStatus& status) {
            return status.meters->track_health.back().health == health;
        };
    };
    recorder.start(id);
    EXPECT_TRUE(wait_until(
        [](const CaptureStatus& status) { return status.session->tracks[1].segments.size() > 1; }));
    const double loud = recorder.status(id).meters->audio_peak_db.value_or(-120);
    microphone.pull_out();
    const Deadline pulled_out = std::chrono::steady_clock::now();
    EXPECT_TRUE(wait_until([&](const CaptureStatus& status) { return status.meters->audio_peak_db < loud; }));
    EXPECT_LT(std::chrono::steady_clock::now() - pulled_out, 2s);
    EXPECT_TRUE(wait_until(has_health(TrackHealth::STALLED)));
    std::this_thread::sleep_for(2s);
    microphone.plug_in();
    EXPECT_TRUE(wait_until(has_health(TrackHealth::OK)));
    std::this_thread::sleep_for(1500ms);
    microphone.pull_out();
    std::this_thread::sleep_for(1500ms);
    const RecordingSession session = recorder.stop(id);

    expect_complete(session);
    const auto ranges = [&](std::size_t track) { return sessions::recorded_ranges(session.tracks[track]); };
    ASSERT_EQ(ranges(0).size(), 1U);
    const std::vector<TimeRange> sound = ranges(1);
    ASSERT_EQ(sound.size(), 2U);
    EXPECT_NEAR(static_cast<double>(sound[0].start_ns - ranges(0)[0].start_ns) * 1e-9, 1.3, 0.8);
    // Each time that it was gone is told with its length, and blamed on nothing else.
    std::string outcomes;
    for (const CaptureIncident& incident : session.incidents) {
        EXPECT_EQ(incident.track_id, session.tracks[1].id) << incident.message;
        EXPECT_EQ(incident.kind, IncidentKind::DEVICE_DISCONNECTED) << incident.message;
        outcomes += incident.outcome + "|";
    }
    const auto length = [](std::int64_t from, std::int64_t to) {
        return sessions::length_text(static_cast<double>(to - from) * 1e-9);
    };
    EXPECT_EQ(outcomes,
              fmt::format("Sin sonido de {} a {} ({}). Después ha seguido grabando.|"
                          "Sin sonido desde {} hasta el final ({}). Lo anterior se conserva.|",
                          sessions::clock_text(sound[0].end_ns), sessions::clock_text(sound[1].start_ns),
                          length(sound[0].end_ns, sound[1].start_ns), sessions::clock_text(sound[1].end_ns),
                          length(sound[1].end_ns, session.duration_ns)));
}

// Whoever has read that all is ready looks at the lens.
TEST_F(CaptureTest, TellsOfAMicrophoneThatGoesOnceItWasChecked)
{
    MicrophoneFixture microphone(folder.path() / "micrófono", 0ms);
    Recorder recorder(context, std::make_shared<const Adapters>(microphone.adapters()));
    const auto report = recorder.prepare(
        {.tracks = {{.kind = TrackKind::MICROPHONE, .device_id = std::string(microphone.ID)}}});
    ASSERT_TRUE(report.ready) << to_json(report.checks);
    const auto health = [&] { return recorder.status(report.session->id).meters->track_health.at(0).health; };
    EXPECT_EQ(health(), TrackHealth::OK);
    microphone.pull_out();
    const Deadline until = std::chrono::steady_clock::now() + 30s;
    while (health() == TrackHealth::OK && std::chrono::steady_clock::now() < until)
        std::this_thread::sleep_for(50ms);
    EXPECT_EQ(health(), TrackHealth::LOST);
}

TEST_F(CaptureTest, BeginsANewRunAfterASleepAndWhenTheClockIsSet)
{
    std::atomic<int> slept_s = 0;
    std::atomic<int> set_s = 0;
    Recorder recorder(context, std::make_shared<const Adapters>(make_adapters()), [&] {
        Clocks clocks = Clocks::now();
        clocks.with_sleep += std::chrono::seconds(slept_s);
        clocks.time_of_day += std::chrono::seconds(slept_s + set_s);
        return clocks;
    });
    const auto report =
        recorder.prepare({.tracks = {{.kind = TrackKind::CAMERA,
                                      .device_id = "synthetic:camera",
                                      .video_mode = VideoMode{.width = 320, .height = 180, .fps = 30}},
                                     {.kind = TrackKind::MICROPHONE, .device_id = "synthetic:mic"}},
                          .segment_ms = 1000});
    ASSERT_TRUE(report.ready);
    const std::string& id = report.session->id;
    const auto record_until = [&](std::size_t pauses) {
        const Deadline until = std::chrono::steady_clock::now() + 30s;
        while (recorder.status(id).session->pauses.size() < pauses &&
               std::chrono::steady_clock::now() < until)
            std::this_thread::sleep_for(50ms);
        std::this_thread::sleep_for(2500ms);
    };
    recorder.start(id);
    record_until(0);
    slept_s = 120;
    record_until(1);
    set_s = -3600;
    record_until(2);
    const RecordingSession session = recorder.stop(id);

    expect_complete(session);
    ASSERT_EQ(session.pauses.size(), 2U);
    ASSERT_EQ(session.incidents.size(), 2U);
    EXPECT_EQ(session.incidents[0].kind, IncidentKind::SYSTEM_SUSPEND);
    EXPECT_TRUE(session.incidents[0].outcome.starts_with("Faltan 2 min")) << session.incidents[0].outcome;
    EXPECT_EQ(session.incidents[1].message, "Se ha cambiado la hora del equipo.");
    const auto pictures = sessions::recorded_ranges(session.tracks[0]);
    const auto sounds = sessions::recorded_ranges(session.tracks[1]);
    ASSERT_EQ(pictures.size(), 3U);
    ASSERT_EQ(sounds.size(), 3U);
    // Of what came before each leap, none lost its end.
    for (std::size_t run = 0; run < pictures.size(); ++run)
        EXPECT_NEAR(static_cast<double>(pictures[run].end_ns - sounds[run].end_ns) * 1e-9, 0, 0.5);
}

TEST_F(CaptureTest, FollowsAScreenAndAMicrophoneThatChange)
{
    ChangingDevices devices;
    Adapters adapters = make_adapters();
    adapters.push_back(std::make_unique<ChangingDevices::Adapter>(devices));
    Recorder recorder(context, std::make_shared<const Adapters>(std::move(adapters)));
    const auto report =
        recorder.prepare({.tracks = {{.kind = TrackKind::SCREEN, .device_id = std::string(devices.ID)},
                                     {.kind = TrackKind::MICROPHONE, .device_id = std::string(devices.ID)}},
                          .segment_ms = 1000});
    ASSERT_TRUE(report.ready) << report.checks.back().message;
    const std::string& id = report.session->id;
    const auto record = [&] {
        while (recorder.status(id).meters->starting)
            std::this_thread::sleep_for(50ms);
        std::this_thread::sleep_for(2s);
    };
    recorder.start(id);
    record();
    devices.screen->open(ChangingDevices::picture("160x120"));
    devices.microphone->open({});
    record();
    devices.microphone->open(ChangingDevices::sound());
    std::this_thread::sleep_for(2s);
    recorder.pause(id);
    devices.microphone->open({});
    recorder.resume(id);
    record();
    const RecordingSession session = recorder.stop(id);

    expect_complete(session);
    const auto& pictures = session.tracks[0].segments;
    const auto last = probe_file(sessions::file_in_session(session, session.tracks[0], pictures.back().file));
    EXPECT_EQ(last.streams.at(0).height, 180);
    // Each is told with its length, and nobody else is blamed.
    std::string told;
    for (const CaptureIncident& incident : session.incidents)
        told += fmt::format("{} {}\n", incident.message, incident.outcome);
    EXPECT_TRUE(std::regex_match(
        told,
        std::regex(
            "La pantalla ha cambiado de tamaño\\. .*Desde entonces se ve entera dentro de la "
            "imagen, más pequeña o con bordes\\.\n"
            "«.*» se ha desconectado y no queda otro micrófono: tu voz no se graba\\. "
            "Sin sonido de 00:\\d\\d a 00:\\d\\d \\(\\d,\\d s\\)\\. Después ha seguido grabando\\.\n"
            "[^\\n]*: tu voz no se graba\\. "
            "Sin sonido desde 00:\\d\\d hasta el final \\(\\d,\\d s\\)\\. Lo anterior se conserva\\.\n")))
        << told;
}

TEST_F(CaptureTest, TellsWhatStandsInTheWay)
{
    register_component(context, router);
    const auto report =
        call<PreflightReport>("capture.preflight", R"({"config": {"title": "", "segment_ms": 0,
        "video_kbps_estimate": 0, "min_free_disk_mib": 4000000000, "tracks": [
            {"kind": "CAMERA", "device_id": "synthetic:mic"}, {"kind": "MICROPHONE", "device_id": "dshow:x"}]}})");
    std::string errors;
    for (const PreflightCheck& check : report.checks)
        if (check.outcome == CheckOutcome::ERROR)
            errors += check.id + " ";
    EXPECT_EQ(errors, "camera microphone disk ");
    EXPECT_FALSE(report.session);
    EXPECT_EQ(report.estimated_bytes_per_minute, 8000 * 7500 + 17'280'000);
    EXPECT_FALSE(call<CaptureStatus>("capture.status").active);
}

TEST_F(CaptureTest, TakesNoSlowAnswerForAMissingEncoder)
{
    register_component(context, router);
    const path busy = folder.path() / "ffmpeg";
    write_file_atomic(
        busy, "#!/bin/sh\ncase \"$*\" in *-encoders*) exec sleep 60;; esac\nexec ffmpeg \"$@\"\n", 0755);
    setenv("VELLAMOR_FFMPEG", busy.c_str(), true);
    const auto report = call<PreflightReport>("capture.preflight", CONFIG);
    unsetenv("VELLAMOR_FFMPEG");
    const auto encoder = std::ranges::find(report.checks, "encoder", &PreflightCheck::id);
    ASSERT_NE(encoder, report.checks.end());
    EXPECT_EQ(encoder->message, "FFmpeg está en este equipo, pero no ha respondido a tiempo.");
}

TEST_F(CaptureTest, MakesNoSecondFolderForAProjectThatWasMoved)
{
    register_component(context, router);
    const path project = projects::default_project(context).root_dir;
    std::filesystem::rename(project, folder.path() / "movido");
    const auto report = call<PreflightReport>("capture.preflight", CONFIG);
    EXPECT_EQ(report.checks.back().message, "No se encuentra la carpeta del proyecto.");
    EXPECT_FALSE(std::filesystem::exists(project));
}

TEST_F(CaptureTest, LeavesNothingOfWhatWasOnlyPrepared)
{
    register_component(context, router);
    const auto report = call<PreflightReport>("capture.preflight", CONFIG);
    ASSERT_TRUE(report.ready);
    write_file_atomic(path(report.session->root_dir) / "apuntes.txt", "del usuario");
    call("capture.cancel", fmt::format(R"({{"session_id": "{}"}})", report.session->id));
    std::string left;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(report.session->root_dir))
        left += entry.path().filename().string();
    EXPECT_EQ(left, "apuntes.txt");
}

TEST_F(CaptureTest, RecoversEveryReadableSegmentInItsPlace)
{
    const RecordingSession session = interrupted_session();
    const path camera = path(session.root_dir) / "camara";
    // One that was overwritten after it was sealed, and one of another folder.
    for (const std::string file : {"r01_000001.mkv", "../../secreto.mkv"}) {
        const Segment segment = {.index = 1, .file = file, .size_bytes = 7, .sha256 = "x"};
        sessions::append_journal(session.root_dir, SegmentSealed{1, "imagen", segment});
    }
    overwrite(camera / "r01_000003.mkv", "basura");
    FileHandle(path(session.root_dir) / sessions::JOURNAL, O_WRONLY | O_APPEND).write("{\"t\":\"inciden\xc3");
    Recoveries recoveries;
    const auto report = recoveries.recover(context, session.id);
    EXPECT_EQ(places(report.session), "0@0.5 2@2.5 4@4.5 5@5.5 ");
    EXPECT_EQ(report.segments_damaged,
              (std::vector<std::string>{"camara/r01_000001.mkv", "camara/../../secreto.mkv"}));
    EXPECT_EQ(report.unreadable_files, std::vector<std::string>{"camara/r01_000003.mkv"});
    EXPECT_EQ(report.session.state, SessionState::READY_TO_EDIT);
    EXPECT_EQ(report.session.tracks.front().width, 64U);
    EXPECT_EQ(sessions::load_manifest(session.root_dir).incidents.size(), 1U);
    EXPECT_EQ(failure_of([&] { recoveries.recover(context, session.id); }).code, ErrorCode::CONFLICT);
}

TEST_F(CaptureTest, RecoversASessionOnceAtATimeAndStopsWhenAsked)
{
    const RecordingSession session = interrupted_session();
    Recoveries recoveries;
    std::stop_source stopped;
    stopped.request_stop();
    EXPECT_EQ(failure_of([&] { recoveries.recover(context, session.id, stopped.get_token()); }).code,
              ErrorCode::CANCELLED);
    EXPECT_TRUE(sessions::load_manifest(session.root_dir).incidents.empty());

    std::latch both(2);
    const auto recover = [&] {
        both.arrive_and_wait();
        return failure_of([&] { recoveries.recover(context, session.id); }).message;
    };
    auto other = std::async(std::launch::async, recover);
    const std::set<std::string> outcomes = {recover(), other.get()};
    EXPECT_EQ(outcomes, (std::set<std::string>{"", "La sesión ya se está recuperando."}));
    EXPECT_EQ(sessions::load_manifest(session.root_dir).incidents.size(), 1U);
}

TEST_F(CaptureTest, SealsASegmentLaterThatCouldNotBeRead)
{
    register_component(context, router);
    const auto report = call<PreflightReport>("capture.preflight", CONFIG);
    ASSERT_TRUE(report.ready);
    const std::string id = fmt::format(R"({{"session_id": "{}"}})", report.session->id);
    const path file = path(report.session->root_dir) / "camara/r01_000001.mkv";
    const auto status = [&] { return call<CaptureStatus>("capture.status").session.value(); };
    call("capture.start", id);
    while (!std::filesystem::exists(file))
        std::this_thread::sleep_for(10ms);
    // It is still being written, and cannot be found once it is complete.
    std::filesystem::rename(file, folder.path() / "aside");
    while (status().incidents.empty())
        std::this_thread::sleep_for(100ms);
    std::filesystem::rename(folder.path() / "aside", file);
    const auto is_sealed = [&] {
        const RecordingSession session = status();
        return std::ranges::find(session.tracks.front().segments, file.filename().string(), &Segment::file) !=
               session.tracks.front().segments.end();
    };
    while (!is_sealed())
        std::this_thread::sleep_for(100ms);

    const auto session = call<RecordingSession>("capture.stop", id);
    EXPECT_EQ(session.state, SessionState::READY_TO_EDIT);
    EXPECT_EQ(session.incidents.size(), 1U);
    expect_complete(session);
}

TEST_F(CaptureTest, OffersWhatTheLastRunOfTheProgramLeft)
{
    const RecordingSession interrupted = interrupted_session();
    RecordingSession empty = {
        .id = new_id(), .state = SessionState::RECORDING, .root_dir = folder.path() / "vacía"};
    std::filesystem::create_directories(empty.root_dir);
    write_file_atomic(path(empty.root_dir) / "apuntes.txt", "del usuario");
    // Of a manifest that was being written when the program was killed.
    write_file_atomic(path(interrupted.root_dir) / ".vellamor.tmp-1-1", "{");
    sessions::save_manifest(empty);
    store::save(context, empty);
    RecordingSession unplugged = {.id = new_id(), .state = SessionState::PAUSED, .root_dir = "/no/hay"};
    store::save(context, unplugged);
    set_notes(context, {unplugged.id, "sal"});
    set_notes(context, {"only prepared", "García"});
    register_component(context, router);
    std::map<std::string, bool> offered;
    for (const auto& session : call<std::vector<RecoverableSession>>("capture.recoverable"))
        offered.emplace(session.id, session.has_files);
    EXPECT_EQ(offered, (std::map<std::string, bool>{{interrupted.id, true}, {unplugged.id, false}}));
    EXPECT_FALSE(std::filesystem::exists(path(interrupted.root_dir) / ".vellamor.tmp-1-1"));
    EXPECT_TRUE(std::filesystem::exists(path(empty.root_dir) / "apuntes.txt"));
    EXPECT_FALSE(std::filesystem::exists(path(empty.root_dir) / sessions::MANIFEST));
    EXPECT_FALSE(store::find<RecordingSession>(context.database, empty.id));
    EXPECT_EQ(get_notes(context, unplugged.id).text, "sal");
    EXPECT_EQ(get_notes(context, "only prepared").text, "");
}

TEST_F(CaptureTest, KeepsNotesUpToTheirLimit)
{
    EXPECT_EQ(get_notes(context, "a").updated_at, std::nullopt);
    set_notes(context, {"a", "uno"});
    set_notes(context, {"a", std::string(200'000, 'x')});
    EXPECT_EQ(get_notes(context, "a").text.size(), 200'000U);
    EXPECT_THROW(set_notes(context, {"a", std::string(200'001, 'x')}), AppError);
}

TEST_F(CaptureTest, NotesReplaceNothingThatTheirWriterHasNotSeen)
{
    set_notes(context, {"a", "uno", ""});
    EXPECT_EQ(failure_of([&] { set_notes(context, {"a", "dos", ""}); }).code, ErrorCode::CONFLICT);
    EXPECT_EQ(set_notes(context, {"a", "uno y dos", "uno"}).text, "uno y dos");
}
}
