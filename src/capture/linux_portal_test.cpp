#include "capture/linux_portal.h"

#include "capture/microphone_fixture.h"
#include "capture/portal_fixture.h"
#include "capture/recorder.h"
#include "core/context_fixture.h"
#include "core/process/ffmpeg.h"
#include "domain/sessions/session_folder.h"

#include <algorithm>
#include <cmath>

namespace vellamor::capture
{

namespace
{

using namespace std::chrono_literals;

class PortalTest : public ContextFixture
{
protected:
    PreflightReport prepare(std::vector<TrackRequest> tracks)
    {
        return recorder.prepare({.title = "", .tracks = std::move(tracks), .segment_ms = 10'000});
    }

    PreflightReport prepare() { return prepare({SCREEN, SOUND}); }

    // In seconds, the first time that the track gets bright or loud. Each second of it becomes 100 bytes.
    static double first_beat(const RecordingSession& session, const Track& track)
    {
        const Segment& segment = track.segments.at(0);
        const std::string file = sessions::file_in_session(session, track, segment.file);
        std::vector<std::string> arguments = {"-v", "error", "-i", file};
        std::ranges::move(
            is_picture(track.kind)
                ? std::vector<std::string>{"-vf", "fps=100,scale=1:1,format=gray", "-f", "rawvideo"}
                : std::vector<std::string>{"-af", "aresample=100", "-ac", "1", "-f", "u8"},
            std::back_inserter(arguments));
        arguments.emplace_back("-");
        const std::string values =
            run_tool({.program = ffmpeg_path(), .arguments = std::move(arguments)}).output;
        const auto bright = [&, middle = is_picture(track.kind) ? 120 : 137](char value) {
            return static_cast<unsigned char>(value) > middle;
        };
        const auto dark = std::ranges::find_if_not(values, bright);
        const auto change = std::find_if(dark, values.end(), bright);
        EXPECT_NE(change, values.end()) << file;
        return static_cast<double>(segment.start_ns) * 1e-9 +
               static_cast<double>(change - values.begin()) / 100;
    }

    // Records until something has happened to the screen, and a moment more.
    RecordingSession record_until_told()
    {
        while (recorder.status({}).session->incidents.empty())
            std::this_thread::sleep_for(50ms);
        std::this_thread::sleep_for(2500ms);
        return recorder.stop(recorder.status({}).session->id);
    }

    Adapters adapters()
    {
        Adapters all = microphone.adapters();
        all.push_back(std::make_unique<LinuxPortal>(context, 1s));
        return all;
    }

    const TrackRequest SCREEN = {.kind = TrackKind::SCREEN, .device_id = "portal:screen"};
    const TrackRequest SOUND = {.kind = TrackKind::MICROPHONE,
                                .device_id = std::string(MicrophoneFixture::ID)};

    PortalFixture desktop;
    const MicrophoneFixture microphone{folder.path() / "micrófono", 0ms};
    Recorder recorder{context, std::make_shared<const Adapters>(adapters())};
};

}

TEST_F(PortalTest, RecordsAScreenThatSeldomChangesInTimeWithTheSound)
{
    TrackRequest part = SCREEN;
    part.region = {100, 50, 321, 200};
    const auto report = prepare({part, SOUND});
    ASSERT_TRUE(report.ready) << to_json(report.checks);
    recorder.start(report.session->id);
    std::this_thread::sleep_for(5s);
    const RecordingSession session = recorder.stop(report.session->id);
    const Track& screen = session.tracks.at(0);
    EXPECT_EQ(to_json(session.incidents), "[]");
    EXPECT_EQ(screen.width, 320U);
    EXPECT_EQ(screen.height, 200U);
    EXPECT_GT(static_cast<double>(screen.frames_captured),
              0.9 * 30 * static_cast<double>(session.duration_ns) * 1e-9);
    const double delay = first_beat(session, screen) - first_beat(session, session.tracks.at(1));
    // One may have begun just after a beat.
    EXPECT_NEAR(std::remainder(delay, 2), 0, 0.1);
}

TEST_F(PortalTest, AsksOnceAndGoesOnWithoutWhatIsRefused)
{
    const auto outcome_of_screen = [](const PreflightReport& report) {
        const auto check = std::ranges::find(report.checks, "screen", &PreflightCheck::id);
        return check == report.checks.end() ? "" : to_json(check->outcome) + check->message;
    };

    struct Case {
        std::string mood;
        std::string outcome;
        int questions;
        std::size_t tracks;
    };

    for (const Case& expected :
         {Case{"refuse", "\"WARNING\"No has compartido la pantalla. Se grabará todo lo demás.", 1, 1},
          {"ignore",
           "\"WARNING\"El escritorio no ha respondido a la petición de compartir la pantalla. Se grabará "
           "todo lo "
           "demás.",
           1, 1},
          {"allow", "", 1, 2},
          {"allow", "", 0, 2}}) {
        desktop.tell(expected.mood);
        const auto report = prepare();
        EXPECT_EQ(outcome_of_screen(report), expected.outcome);
        EXPECT_EQ(desktop.questions(), expected.questions) << expected.mood;
        ASSERT_TRUE(report.ready) << to_json(report.checks);
        EXPECT_EQ(report.session->tracks.size(), expected.tracks);
    }
    desktop.tell("refuse");
    const auto report = prepare({SCREEN});
    EXPECT_EQ(outcome_of_screen(report), "\"ERROR\"No has compartido la pantalla.");
    EXPECT_FALSE(report.session);
}

TEST_F(PortalTest, KeepsWhatWasRecordedBeforeTheScreenWent)
{
    for (const auto& [order, kind] : {std::pair("stop", IncidentKind::PERMISSION_REVOKED),
                                      {"vanish", IncidentKind::DEVICE_DISCONNECTED}}) {
        const auto report = prepare();
        ASSERT_TRUE(report.ready) << to_json(report.checks);
        recorder.start(report.session->id);
        std::this_thread::sleep_for(2s);
        desktop.tell(order);
        const RecordingSession session = record_until_told();
        ASSERT_EQ(session.incidents.size(), 1U) << to_json(session.incidents);
        EXPECT_EQ(session.incidents.front().kind, kind) << to_json(session.incidents);
        EXPECT_NE(session.incidents.front().outcome.find("hasta el final"), std::string::npos);
        EXPECT_EQ(session.state, SessionState::READY_TO_EDIT);
        const auto end = [&](std::size_t track) { return session.tracks.at(track).segments.back().end_ns; };
        EXPECT_GT(end(0), 1'500'000'000);
        EXPECT_GT(end(1), end(0) + 2'000'000'000);
    }
}

}
