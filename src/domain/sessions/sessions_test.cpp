#include "domain/sessions/journal.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"

#include "core/context_fixture.h"

#include <fstream>

namespace vellamor::sessions
{

namespace
{

class SessionFolder : public ContextFixture
{
protected:
    SessionFolder()
    {
        session.id = "0190-a1b2c3d4";
        session.title = "Vacunas";
        session.root_dir = root;
        for (const TrackKind kind : {TrackKind::CAMERA, TrackKind::CLICKS}) {
            session.tracks.push_back({.kind = kind, .dir = std::string(track_folder(kind))});
            std::filesystem::create_directories(root / track_folder(kind));
        }
    }

    void put(const std::filesystem::path& name, std::string_view text) const
    {
        std::ofstream(root / name) << text;
    }

    const std::filesystem::path root = folder.path() / "sesión";
    RecordingSession session;
};

}

TEST_F(SessionFolder, IsNamedAfterTimeTitleAndId)
{
    const std::chrono::sys_seconds moment(std::chrono::seconds(1'769'869'805));
    EXPECT_EQ(folder_name("Vacunas y mitos", "0190-a1b2c3d4", moment),
              "20260131-143005 Vacunas y mitos [a1b2c3d4]");
    const std::string cut = folder_name(std::string(59, 'a') + " bcd", "x", moment);
    EXPECT_EQ(cut, "20260131-143005 " + std::string(59, 'a') + " [x]");
}

TEST_F(SessionFolder, RefusesPathsThatLeadOutOfIt)
{
    struct {
        std::string folder;
        std::string file;
        bool allowed;
    } const cases[] = {
        {"camara", "r01_000000.mkv", true},
        {"./camara", "a..b.mkv", true},
        {"camara", "../../x", false},
        {"..", "x", false},
        {"/etc", "passwd", false},
        {"camara", "/etc/passwd", false},
        {"camara", "x\nfile '/etc/x'", false},
        {"cam\0ra", std::string("a\0b", 3), false},
    };

    for (const auto& [dir, file, allowed] : cases) {
        const Track track = {.dir = dir};
        const AppError failure = failure_of([&] { file_in_session(session, track, file); });
        EXPECT_EQ(
            failure.message,
            allowed ? ""
                    : "Los datos de esta grabación están dañados: nombran un archivo que no puede ser suyo.")
            << dir << " + " << file;
    }
}

TEST_F(SessionFolder, LiesWhereItsManifestWasRead)
{
    save_manifest(session);
    const auto moved = folder.path() / "otro sitio";
    std::filesystem::rename(root, moved);
    EXPECT_EQ(load_manifest(moved).root_dir, moved);
    std::ofstream(moved / MANIFEST) << "{";
    EXPECT_EQ(failure_of([&] { load_manifest(moved); }).code, ErrorCode::INTEGRITY);
}

TEST_F(SessionFolder, LosesOnlyWhatTheRecorderMade)
{
    save_manifest(session);
    append_journal(root, RecordingPaused{1});
    put("camara/lista_r01.csv", "x");
    put("camara/r01_000000.mkv", "");
    put("camara/r01_000001.mkv", "picture");
    EXPECT_FALSE(discard_if_empty(session));
    EXPECT_TRUE(std::filesystem::exists(root / "camara/r01_000000.mkv"));

    put("camara/r01_000001.mkv", "");
    put("notas.txt", "del usuario");
    EXPECT_TRUE(discard_if_empty(session));
    EXPECT_FALSE(std::filesystem::exists(root / MANIFEST));
    EXPECT_FALSE(std::filesystem::exists(root / "camara"));
    EXPECT_EQ(read_file(root / "notas.txt"), "del usuario");

    std::filesystem::remove(root / "notas.txt");
    EXPECT_TRUE(discard_if_empty(session));
    EXPECT_FALSE(std::filesystem::exists(root));
    EXPECT_FALSE(discard_if_empty(session)) << "its drive may only be unplugged";
}

TEST_F(SessionFolder, ReadsAJournalThatACrashHasTorn)
{
    append_journal(root, RunStarted{1, 0, "Ñ", 7});
    std::ofstream(root / JOURNAL, std::ios::app) << "{\"t\":\"paused\",\"at\xC3";
    append_journal(root, RecordingResumed{5, 3});
    std::ofstream(root / JOURNAL, std::ios::app) << "{\"t\":\"paused\",\"at_ns\":9}";
    const auto entries = read_journal(root);
    ASSERT_EQ(entries.size(), 3u);
    EXPECT_EQ(std::get<RunStarted>(entries[0]).wallclock, "Ñ");
    EXPECT_EQ(std::get<RecordingResumed>(entries[1]).paused_from_ns, 3);
    EXPECT_EQ(std::get<RecordingPaused>(entries[2]).at_ns, 9);
}

TEST(SegmentFiles, AreKnownByTheirNames)
{
    struct {
        std::string_view name;
        std::optional<std::pair<unsigned, unsigned>> expected;
    } const cases[] = {
        {"r02_000014.mkv", {{2, 14}}},
        {"r100_000003.mka", {{100, 3}}},
        {"r07.mkv", {}},
        {"x07_000003.mkv", {}},
        {"r_000003.mkv", {}},
        {"r1_99999999999.mkv", {}},
    };

    for (const auto& [name, expected] : cases) {
        const auto parsed = parse_segment_name(name);
        ASSERT_EQ(parsed.has_value(), expected.has_value()) << name;
        if (parsed)
            EXPECT_EQ(std::pair(parsed->run, parsed->index), *expected) << name;
    }
}

TEST(SegmentFiles, AreTakenFromTheListOnceTheirLineIsWhole)
{
    std::string_view text = "r01_000000.mkv,0.0,2.0\na,b.mkv,2,4\r\nx,9,1\n,1,2\nr01_000002.mkv,4.0,6";
    const auto segments = take_listed_segments(text);
    ASSERT_EQ(segments.size(), 2u);
    EXPECT_EQ(segments[1].file, "a,b.mkv");
    EXPECT_EQ(segments[1].end_s, 4);
    EXPECT_EQ(text, "r01_000002.mkv,4.0,6");
}

TEST(Timeline, LeavesPausesOutOfWhatWasRecorded)
{
    struct {
        std::vector<TimeRange> pauses;
        std::int64_t end;
        std::int64_t recorded;
    } const cases[] = {
        {{}, 10, 10},
        {{{2, 4}, {6, 9}}, 10, 5},
        {{{8, 14}}, 10, 8},
        {{{5, 3}, {12, 20}}, 10, 10},
        {{{0, 10}, {INT64_MIN, INT64_MAX}}, 10, 0},
        {{}, -5, 0},
    };

    for (const auto& [pauses, end, recorded] : cases)
        EXPECT_EQ(recorded_ns(pauses, end), recorded);
}

TEST(Timeline, HearsTheFirstTrackThatHasSound)
{
    const auto track = [](TrackKind kind, std::string id, std::size_t segments) {
        return Track{.id = std::move(id), .kind = kind, .segments = std::vector<Segment>(segments)};
    };
    RecordingSession session;
    session.tracks = {track(TrackKind::CLICKS, "clicks", 1), track(TrackKind::CAMERA, "silent", 1),
                      track(TrackKind::SCREEN, "film", 1), track(TrackKind::MICROPHONE, "empty", 0)};
    EXPECT_EQ(audio_track(session), nullptr);
    session.tracks[2].sample_rate = 48'000;
    EXPECT_EQ(audio_track(session)->id, "film");
    session.tracks.push_back(track(TrackKind::SYSTEM_AUDIO, "system", 1));
    EXPECT_EQ(audio_track(session)->id, "system");
    session.tracks.push_back(track(TrackKind::MICROPHONE, "voice", 2));
    EXPECT_EQ(audio_track(session)->id, "voice");
}

}
