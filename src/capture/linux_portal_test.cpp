/*
 * Tests the path from a shared screen to a finished recording, with a Recorder over LinuxPortal
 * and a microphone. The desktop takes orders through tell(), which set how it answers or what
 * becomes of the screen, and it counts its questions. prepare() asks for the tracks, start() waits
 * until they run, and the tests then look at the session's incidents, tracks and times. The last
 * test does without the recorder and calls the adapter alone.
 */
#include "capture/linux_portal.h"

#include "capture/beat_fixture.h"
#include "capture/microphone_fixture.h"
#include "capture/portal_fixture.h"
#include "capture/recorder.h"
#include "core/context_fixture.h"
#include "core/process/ffmpeg.h"
#include "domain/sessions/session_folder.h"

#include <algorithm>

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

    // Returns once there is something.
    void start(const PreflightReport& report)
    {
        recorder.start(report.session->id);
        while (recorder.status({}).meters->starting)
            std::this_thread::sleep_for(50ms);
    }

    // How bright the track was, a byte for each hundredth of a second.
    static std::string brightness(const RecordingSession& session, const Track& track)
    {
        // Only the first segment is read. With one grey pixel for each of 100 pictures a second,
        // byte 250 tells the brightness at 2.5 s.
        const std::string file = sessions::file_in_session(session, track, track.segments.at(0).file);
        return run_tool({.program = ffmpeg_path(),
                         .arguments = {"-v", "error", "-i", file, "-vf", "fps=100,scale=1:1,format=gray",
                                       "-f", "rawvideo", "-"}})
            .output;
    }

    // Records until something has happened to the screen, and a moment more.
    RecordingSession record_until_told()
    {
        while (recorder.status({}).session->incidents.empty())
            std::this_thread::sleep_for(50ms);
        // The sound needs this time to outlast the screen by the second that is asked for below.
        std::this_thread::sleep_for(2500ms);
        return recorder.stop(recorder.status({}).session->id);
    }

    Adapters adapters()
    {
        Adapters all = microphone.adapters();
        // One second of patience, so that the case in which the desktop ignores the request need
        // not wait for the default of 90.
        all.push_back(std::make_unique<LinuxPortal>(context, 1s));
        return all;
    }

    const TrackRequest SCREEN = {.kind = TrackKind::SCREEN, .device_id = "portal:screen"};
    const TrackRequest SOUND = {.kind = TrackKind::MICROPHONE,
                                .device_id = std::string(MicrophoneFixture::ID)};

    PortalFixture desktop;
    const MicrophoneFixture microphone{folder.path() / "micrófono", 0ms};
    // Declared last, as adapters() needs the microphone to be there already.
    Recorder recorder{context, std::make_shared<const Adapters>(adapters())};
};

}

TEST_F(PortalTest, KeepsRateTimeAndSizeOfAWindowThatSeldomChanges)
{
    const auto report = prepare(
        {{.kind = TrackKind::SCREEN, .device_id = "portal:window", .region = ScreenRegion{100, 50, 321, 200}},
         SOUND});
    ASSERT_TRUE(report.ready) << to_json(report.checks);
    start(report);
    // Both clocks are read one right after the other, to tie the recording's time to the steady
    // clock that is_bright() goes by.
    const Deadline marked = std::chrono::steady_clock::now();
    const std::int64_t marked_ns = recorder.mark({.session_id = report.session->id}).at_ns;
    std::this_thread::sleep_for(2s);
    desktop.tell("shrink");
    std::this_thread::sleep_for(4s);
    const RecordingSession session = recorder.stop(report.session->id);
    EXPECT_EQ(to_json(session.incidents), "[]");
    const Track& screen = session.tracks.at(0);
    // The width of 321 is rounded down to an even 320, and the track keeps that size although the
    // window has shrunk.
    EXPECT_EQ(screen.width, 320U);
    EXPECT_EQ(screen.height, 200U);
    // At 30 a second, a recording of 6 s needs more than 162 frames, however seldom the window
    // changes.
    EXPECT_GT(static_cast<double>(screen.frames_captured),
              0.9 * 30 * static_cast<double>(session.duration_ns) * 1e-9);

    constexpr auto STEP = 10ms;
    const std::string recorded = brightness(session, screen);
    // The moment of the first byte on the steady clock. With the mark at 1.5 s and the segment
    // starting at 0.2 s, it is 1.3 s before marked.
    const Deadline start = marked + std::chrono::nanoseconds(screen.segments.at(0).start_ns - marked_ns);
    // Each byte on the wrong side of 70 adds 10 ms, so fewer than 70 of them may disagree with
    // is_bright().
    std::chrono::nanoseconds wrong{0};
    for (std::size_t step = 0; step < recorded.size(); ++step)
        if ((static_cast<unsigned char>(recorded[step]) > 70) != is_bright(start + step * STEP))
            wrong += STEP;
    // A tenth of a second at each beat.
    EXPECT_LT(wrong, 700ms) << testing::PrintToString(recorded);
    // An empty recording would have nothing wrong in it, so more than 5 s must have been read.
    EXPECT_GT(recorded.size(), 500U);
}

TEST_F(PortalTest, AsksOnceAndGoesOnWithoutWhatIsRefused)
{
    // Empty when the report has no check for the screen, as is expected once it is allowed.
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

    // The order counts, as the cases share one context: the third stores the permission, so the
    // fourth gets the screen without a question. Without the screen one track is left, the sound.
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
    // With the screen as the only track nothing is left to record, so the refusal is an ERROR and
    // there is no session.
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
        start(report);
        std::this_thread::sleep_for(2s);
        desktop.tell(order);
        const RecordingSession session = record_until_told();
        ASSERT_EQ(session.incidents.size(), 1U) << to_json(session.incidents);
        EXPECT_EQ(session.incidents.front().kind, kind) << to_json(session.incidents);
        EXPECT_NE(session.incidents.front().outcome.find("hasta el final"), std::string::npos);
        EXPECT_EQ(session.state, SessionState::READY_TO_EDIT);
        // Track 0 is the screen and track 1 the sound, in the order prepare() gives them. The
        // screen has to keep more than 1 s, and the sound to go on for over 1 s after it.
        const auto end = [&](std::size_t track) { return session.tracks.at(track).segments.back().end_ns; };
        EXPECT_GT(end(0), 1'000'000'000);
        EXPECT_GT(end(1), end(0) + 1'000'000'000);
    }
}

TEST_F(PortalTest, OffersTheScreenOfADesktopThatIsBusyWithoutWaitingForIt)
{
    desktop.tell("hang");
    const Deadline start = std::chrono::steady_clock::now();
    // The default patience of 90 s plays no part, since devices() sends no request to share.
    EXPECT_EQ(LinuxPortal(context).devices(DeviceKind::SCREEN).size(), 1U);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 4s);
}

}
