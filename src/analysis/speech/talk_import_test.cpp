#include "analysis/speech/talk_import.h"

#include "core/context_fixture.h"
#include "core/hash.h"
#include "core/process/ffmpeg.h"
#include "core/settings.h"
#include "core/store/store.h"
#include "domain/projects.h"
#include "domain/sessions/session_folder.h"

namespace vellamor::analysis
{

namespace
{

class TalkImport : public ContextFixture
{
protected:
    std::string make(const std::string& name, std::vector<std::string> arguments) const
    {
        const std::string file = folder.path() / name;
        arguments.push_back(file);
        run_ffmpeg({.arguments = std::move(arguments)});
        return file;
    }

    std::size_t folders_left()
    {
        const auto sessions =
            std::filesystem::path(projects::default_project(context).root_dir) / "originales";
        return std::filesystem::exists(sessions)
                   ? std::distance(std::filesystem::directory_iterator(sessions), {})
                   : 0;
    }

    const std::vector<std::string> tone = {"-f", "lavfi", "-i", "sine=d=2:r=44100"};
    const std::vector<std::string> film = {"-f", "lavfi", "-i", "testsrc=d=2:s=64x48:r=25"};
};

}

TEST_F(TalkImport, AFilmBecomesARecordingLikeAnyOther)
{
    std::vector<std::string> arguments = film;
    arguments.insert(arguments.end(), tone.begin(), tone.end());
    const std::string source = make(std::string(130, 'c') + "..mp4", arguments);
    const RecordingSession session = import_talk(context, {.path = source, .title = " 50% menos: ¿sí? "});

    EXPECT_EQ(session.title, "50% menos: ¿sí?");
    EXPECT_EQ(session.state, SessionState::READY_TO_EDIT);
    EXPECT_NEAR(static_cast<double>(session.duration_ns), 2e9, 1e8);
    const Track& track = session.tracks.at(0);
    EXPECT_EQ(track.kind, TrackKind::CAMERA);
    EXPECT_EQ(track.width, 64);
    EXPECT_EQ(track.fps, 25);
    EXPECT_EQ(track.sample_rate, 44100);
    const auto copy = sessions::file_in_session(session, track, track.segments.at(0).file);
    EXPECT_EQ(copy.extension(), ".mp4");
    EXPECT_EQ(read_file(copy), read_file(source));
    EXPECT_EQ(track.segments[0].sha256, sha256(read_file(source)));
    EXPECT_EQ(to_json(sessions::load_manifest(session.root_dir)), to_json(session));
    EXPECT_EQ(to_json(store::get<RecordingSession>(context, session.id)), to_json(session));
    // Twice is no mistake.
    EXPECT_NE(import_talk(context, {.path = source}).root_dir, session.root_dir);
    EXPECT_EQ(folders_left(), 2);
}

TEST_F(TalkImport, MeasuresWhatDoesNotSayHowLongItIs)
{
    // Written into a pipe, which nobody can go back in.
    std::vector<std::string> arguments = tone;
    arguments.insert(arguments.end(), {"-live", "1"});
    const std::string source = make("directo.mkv", arguments);
    EXPECT_NEAR(static_cast<double>(import_talk(context, {.path = source}).duration_ns), 2e9, 1e8);
}

TEST_F(TalkImport, TellsWhatIsMissingOfAFilmThatWasCutOff)
{
    std::vector<std::string> arguments = {"-f", "lavfi", "-i", "testsrc=d=60:s=64x48:r=5",
                                          "-f", "lavfi", "-i", "sine=d=60:r=8000"};
    // What tells of the whole film stands in front, as in those that are made for the network.
    arguments.insert(arguments.end(), {"-movflags", "+faststart"});
    const std::string source = make("charla.mp4", arguments);
    EXPECT_TRUE(import_talk(context, {.path = source}).incidents.empty());
    std::filesystem::resize_file(source, std::filesystem::file_size(source) / 2);
    const RecordingSession half = import_talk(context, {.path = source});
    EXPECT_NEAR(static_cast<double>(half.duration_ns), 30e9, 5e9);
    EXPECT_EQ(half.tracks.at(0).segments.at(0).end_ns, half.duration_ns);
    ASSERT_EQ(half.incidents.size(), 1);
    EXPECT_TRUE(half.incidents[0].outcome.starts_with("De 01:00 hay 00:")) << half.incidents[0].outcome;
    std::filesystem::resize_file(source, read_file(source).find("mdat") + 4);
    EXPECT_EQ(failure_of([&] { import_talk(context, {.path = source}); }).message,
              "Del archivo solo hay el comienzo: se cortó al descargarlo o al copiarlo.");
}

TEST_F(TalkImport, RefusesWhatIsNoTalkAndLeavesNothingBehind)
{
    write_file_atomic(folder.path() / "list.m3u8", "#EXTM3U\n#EXTINF:1,\nsound.wav\n");
    make("sound.wav", tone);
    const std::pair<std::string, std::string> cases[] = {
        {make("silent.mp4", film), "El archivo no tiene pista de audio: no hay charla que transcribir."},
        {folder.path() / "list.m3u8", "El archivo no es un audio o vídeo que se pueda importar."},
        {context.paths.db_path, "El archivo no es un audio o vídeo que se pueda importar."},
        {folder.path(), "No se ha encontrado: el archivo a importar"},
        {folder.path() / "nada.mp3", "No se ha encontrado: el archivo a importar"},
    };
    for (const auto& [path, message] : cases)
        EXPECT_EQ(failure_of([&] { import_talk(context, {.path = path}); }).message, message);
    EXPECT_EQ(folders_left(), 0);
}

TEST_F(TalkImport, AFailureTakesTheCopyWithIt)
{
    const std::string source = make("sound.wav", tone);
    context.database.execute(
        "CREATE TRIGGER full BEFORE INSERT ON recording_sessions BEGIN SELECT RAISE(FAIL, "
        "'disk full'); END");
    EXPECT_EQ(failure_of([&] { import_talk(context, {.path = source}); }).code, ErrorCode::DATABASE);
    EXPECT_EQ(folders_left(), 0);

    std::stop_source closing;
    closing.request_stop();
    EXPECT_EQ(failure_of([&] { import_talk(context, {.path = source}, closing.get_token()); }).code,
              ErrorCode::CANCELLED);
    EXPECT_EQ(folders_left(), 0);
}

}
