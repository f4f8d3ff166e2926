#include "core/process/ffmpeg.h"
#include "core/wav.h"
#include "domain/records/analysis.h"
#include "domain/records/transcripts.h"
#include "domain/sessions/session_jobs.h"
#include "domain/sessions/timeline.h"
#include "media/sessions/clock_drift.h"
#include "media/sessions/light_copies.h"
#include "media/sessions/overview.h"
#include "media/sessions/pipeline.h"
#include "media/sessions/recorded_session_fixture.h"
#include "media/sessions/session_state.h"
#include "media/sessions/track_input.h"
#include "media/sessions/track_sound.h"
#include "media/sessions/waveform.h"

#include <numeric>

namespace vellamor::media
{

namespace
{

// The seconds in which something is heard in a film, as "11001100".
std::string heard(const std::filesystem::path& film)
{
    const TemporaryFolder folder;
    std::vector<std::string> arguments = file_input_args(film);
    std::ranges::move(samples_output_args(folder.path() / "samples"), std::back_inserter(arguments));
    run_ffmpeg({.arguments = std::move(arguments)});
    const auto peaks = waveform_of(folder.path() / "samples", "").peaks;
    std::string seconds;
    for (std::size_t second = 0; second + 1 <= peaks.size() / 25; ++second) {
        // Without the blocks at the edges, where the coder fades.
        const auto first = peaks.begin() + static_cast<std::ptrdiff_t>(second * 25);
        seconds += *std::max_element(first + 3, first + 22) > 8 ? '1' : '0';
    }
    return seconds;
}

std::vector<std::string> made_files(const std::filesystem::path& folder)
{
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        names.push_back(entry.path().filename());
    std::ranges::sort(names);
    return names;
}

}

TEST_F(RecordedSession, KeepsItsPlaceWhereSegmentsAreLost)
{
    const auto saved = folder.path() / "saved";
    std::filesystem::rename(file(1, 0), saved);
    overwrite(file(1, 2));
    std::filesystem::remove(file(0, 0));

    const Job processed = done("media.pipeline_start");
    ASSERT_EQ(processed.state, JobState::SUCCEEDED) << to_json(processed);
    const auto overview = session_overview(context, session.id);
    EXPECT_EQ(overview.pipeline.steps[0].message, "De la grabación original: 1 archivo cambiado, 2 archivos "
                                                  "perdidos, 1 archivo ilegible. Se continúa con el resto.");
    EXPECT_EQ(overview.pipeline.steps[1].state, PipelineStepState::DONE);
    EXPECT_EQ(overview.pipeline.steps[2].state, PipelineStepState::SKIPPED);
    const Derivatives copies = overview.derivatives.value();
    EXPECT_EQ(heard(*copies.preview), "00110011");
    EXPECT_EQ(copies.thumbs.at(0).count, 2u);

    TrackSound sound(context);
    const auto wav = sound.wav(session.id, "", {});
    const Sound before = read_wav(wav);
    EXPECT_EQ(before.samples.size(), 8u * 16'000);
    EXPECT_EQ(std::accumulate(before.samples.begin(), before.samples.begin() + 30'000, 0.0F), 0);

    // Once a file is back, it is heard again.
    std::filesystem::rename(saved, file(1, 0));
    ASSERT_EQ(done("media.pipeline_start").state, JobState::SUCCEEDED);
    EXPECT_EQ(heard(*copies.preview), "11110011");
    EXPECT_NE(read_wav(sound.wav(session.id, "", {})).samples, before.samples);
    for (const std::string part : {"proxies", "derivados"})
        for (const auto& name : made_files(std::filesystem::path(project.root_dir) / part))
            EXPECT_FALSE(name.starts_with(".")) << name;
}

TEST_F(RecordedSession, GoesOnWithTheTranscriptThatItHasWhenANewOneFails)
{
    bool has_key = false;
    context.jobs.add(TRANSCRIBE,
                     [&](AppContext&, const JobHandle&, const TranscribeArgs&) -> TranscriptionReport {
                         if (has_key)
                             return {};
                         throw AppError(ErrorCode::PERMISSION_DENIED, "Falta la clave.");
                     });
    context.jobs.add(DETECT_CUTS,
                     [](AppContext&, const JobHandle&, const SessionArg&) { return CutReport(); });
    const auto states = [&] {
        EXPECT_EQ(done("media.pipeline_start").state, JobState::SUCCEEDED);
        const auto steps = session_overview(context, session.id).pipeline.steps;
        return std::pair(steps[2].state, steps[3].state);
    };
    EXPECT_EQ(states(), std::pair(PipelineStepState::FAILED, PipelineStepState::SKIPPED));
    store::save(context, TimecodedTranscript{.id = "t", .session_id = session.id});
    EXPECT_EQ(states(), std::pair(PipelineStepState::FAILED, PipelineStepState::DONE));

    // Done alone later, it is done.
    has_key = true;
    const Job job = context.jobs.enqueue(
        TRANSCRIBE, {.title = "", .subject = sessions::job_subject(session.id)}, {.session_id = session.id});
    wait_for_job(job.id, [](const Job& now) { return now.state == JobState::SUCCEEDED; });
    const PipelineStep step = session_overview(context, session.id).pipeline.steps[2];
    EXPECT_EQ(step.state, PipelineStepState::DONE);
    EXPECT_FALSE(step.message);
}

TEST_F(RecordedSession, NamesTheFolderThatIsAway)
{
    EXPECT_EQ(session_overview(context, session.id).missing_folder, std::nullopt);
    const std::filesystem::path root = project.root_dir;
    const auto away = root.parent_path() / "unplugged";
    std::filesystem::rename(root, away);
    EXPECT_EQ(session_overview(context, session.id).missing_folder, root.string());
    // The place of a disk may stay without it.
    std::filesystem::create_directory(root);
    EXPECT_EQ(session_overview(context, session.id).missing_folder, root.string());
    std::filesystem::remove(root);
    std::filesystem::rename(away, root);
    EXPECT_EQ(session_overview(context, session.id).missing_folder, std::nullopt);
}

TEST_F(RecordedSession, GivesUpOnlyWhenNothingCanBeSeenOrHeard)
{
    for (std::size_t segment = 0; segment < 4; ++segment)
        std::filesystem::remove(file(0, segment));
    for (std::size_t segment = 0; segment < 3; ++segment)
        overwrite(file(1, segment));
    ASSERT_EQ(done("media.pipeline_start").state, JobState::SUCCEEDED);
    EXPECT_EQ(valid_copies(context, session).value().preview_has_video, false);

    overwrite(file(1, 3));
    const Job failed = done("media.pipeline_start");
    EXPECT_EQ(failed.error.value().message, "La sesión no tiene ninguna pista legible.");
    const auto status = call<PipelineStatus>("media.pipeline_status", argument());
    EXPECT_FALSE(status.running);
    EXPECT_EQ(status.steps[0].state, PipelineStepState::FAILED);
    EXPECT_EQ(status.steps[1].state, PipelineStepState::PENDING);
}

TEST_F(RecordedSession, TakesWhatAnImportedFileHolds)
{
    // As of a recorder that was switched off: the end is missing, and the header doesn't know.
    const auto cut_off = folder.path() / "media/charla.wav";
    std::filesystem::create_directories(cut_off.parent_path());
    run_ffmpeg({.arguments = {"-f", "lavfi", "-i", "sine=d=8:r=16000", cut_off}});
    std::filesystem::resize_file(cut_off, std::filesystem::file_size(cut_off) / 2 + 1);
    RecordingSession talk = session;
    talk.root_dir = folder.path();
    talk.tracks = {{.id = "charla",
                    .kind = TrackKind::MICROPHONE,
                    .backend = CaptureBackend::IMPORTED,
                    .dir = "media",
                    .segments = {{.file = "charla.wav"}}}};
    for (const auto& [seconds, state] :
         {std::pair(4, PipelineStepState::DONE), {8, PipelineStepState::WARNING}}) {
        talk.tracks[0].segments[0].end_ns = seconds * 1'000'000'000LL;
        store::save(context, talk);
        ASSERT_EQ(done("media.pipeline_start").state, JobState::SUCCEEDED);
        const auto step = session_overview(context, session.id).pipeline.steps[0];
        EXPECT_EQ(step.state, state) << step.message.value_or("");
    }
}

TEST_F(RecordedSession, HasPicturesInTheColoursOfItsFilm)
{
    // As telephones keep them. A JPEG file that takes them as they are shows a darker red.
    for (std::size_t segment = 0; segment < session.tracks[0].segments.size(); ++segment)
        run_ffmpeg({.arguments = {"-y", "-f", "lavfi", "-i", "color=c=red:s=160x90:d=2", "-vf",
                                  "scale=out_color_matrix=bt709,format=yuv420p", "-colorspace", "bt709",
                                  file(0, segment)}});
    const auto picture = from_value<std::string>(call("media.session_picture", argument()));
    const auto pixel = folder.path() / "pixel";
    run_ffmpeg(
        {.arguments = {"-i", picture, "-vf", "scale=1:1", "-pix_fmt", "rgb24", "-f", "rawvideo", pixel}});
    EXPECT_GT(static_cast<unsigned char>(read_file(pixel).at(0)), 245);
}

TEST_F(RecordedSession, UsesItsCopiesUntilItChanges)
{
    const auto build = [&] {
        return from_value<Derivatives>(done("media.build_derivatives").result.value());
    };
    const Derivatives first = build();
    EXPECT_EQ(build().built_at, first.built_at);

    write_file_atomic(std::filesystem::path(session.root_dir) / "sync.json",
                      R"({"tracks": [{"track_id": "x"}]})");
    const Derivatives second = build();
    EXPECT_NE(second.built_at, first.built_at);

    const std::filesystem::path made[] = {*second.preview, second.waveforms.at(0).path,
                                          second.thumbs.at(0).dir};
    for (const auto& lost : made) {
        std::filesystem::remove_all(lost);
        EXPECT_EQ(call("media.derivatives", argument()), Json()) << lost;
        build();
        EXPECT_TRUE(std::filesystem::exists(lost)) << lost;
    }
}

TEST_F(RecordedSession, LosesNothingButItsCopies)
{
    const Derivatives copies = from_value<Derivatives>(done("media.build_derivatives").result.value());
    const auto proxies = std::filesystem::path(*copies.preview).parent_path();
    const auto clean = [&] { return failure_of([&] { call("media.clean_proxies", argument()); }); };

    context.database.write([&](Transaction& transaction) {
        transaction.execute("UPDATE jobs SET state = 'RUNNING' WHERE subject = ?",
                            sessions::job_subject(session.id));
    });
    EXPECT_EQ(clean().code, ErrorCode::CONFLICT);
    context.database.write(
        [&](Transaction& transaction) { transaction.execute("UPDATE jobs SET state = 'SUCCEEDED'"); });

    const auto elsewhere = folder.path() / "elsewhere";
    std::filesystem::rename(proxies, elsewhere);
    std::filesystem::create_directory_symlink(elsewhere, proxies);
    EXPECT_EQ(clean().code, ErrorCode::PERMISSION_DENIED);
    EXPECT_TRUE(std::filesystem::exists(elsewhere / "previa.mp4"));

    std::filesystem::remove(proxies);
    std::filesystem::rename(elsewhere, proxies);
    EXPECT_EQ(clean().message, "");
    EXPECT_TRUE(std::filesystem::is_empty(proxies));
    EXPECT_TRUE(std::filesystem::exists(file(0, 0)));

    RecordingSession hostile = session;
    hostile.id = "..";
    store::save(context, hostile);
    EXPECT_EQ(failure_of([&] { call("media.clean_proxies", R"({"session_id": ".."})"); }).code,
              ErrorCode::INVALID_INPUT);
}

TEST_F(RecordedSession, TellsOfWorkThatTheEndOfTheProgramCutOff)
{
    PipelineStatus status = call<PipelineStatus>("media.pipeline_status", argument());
    status.running = true;
    status.job_id = "gone";
    status.steps[1].state = PipelineStepState::RUNNING;
    context.database.write([&](Transaction& transaction) { store_state(transaction, status); });
    status = call<PipelineStatus>("media.pipeline_status", argument());
    EXPECT_FALSE(status.running);
    EXPECT_EQ(status.steps[1].message,
              "Interrumpido al cerrarse la aplicación. Vuelve a procesar la sesión.");
}

TEST_F(RecordedSession, IsReadFromAnyMoment)
{
    struct {
        TimeRange stretch;
        std::string first;
        std::string second;
    } const cases[] = {
        {{2'500'000'000, 3'000'000'000}, "-ss", "0.500"},
        {{1'999'999'999, 3'000'000'000}, "-ss", "1.999"},
        {{2'000'000'000, 3'000'000'000}, "-t", "1.250000"},
        {{-1'500'000'000, 1}, "-itsoffset", "1.500000"},
    };

    for (const auto& [stretch, first, second] : cases) {
        const auto arguments =
            track_input_args(context, session, session.tracks[0], stretch, folder.path(), "x.ffconcat");
        EXPECT_EQ(arguments[0], first);
        EXPECT_EQ(arguments[1], second);
    }
    EXPECT_EQ(failure_of([&] {
                  track_input_args(context, session, session.tracks[0], {8'000'000'000, 9'000'000'000},
                                   folder.path(), "x.ffconcat");
              }).code,
              ErrorCode::NOT_FOUND);
}

TEST(ClockDrift, IsCorrectedWhereItIsKnownAndHeard)
{
    struct {
        double drift_ppm;
        double span_s;
        bool reliable;
        std::string expected;
    } const cases[] = {
        {100, 600, true, "aresample=16000:async=20:min_comp=0.001:first_pts=0:flags=res"},
        {5, 10'000, true, "aresample=16000:async=10:min_comp=0.001:first_pts=0:flags=res"},
        {30, 600, true, "aresample=16000:async=1:first_pts=0"},
        {100, 600, false, "aresample=16000:async=1:first_pts=0"},
        {25'000, 600, true, "aresample=16000:async=1:first_pts=0"},
    };

    for (const auto& [drift_ppm, span_s, reliable, expected] : cases) {
        const TrackSync track = {
            .track_id = "t", .reliable = reliable, .span_s = span_s, .drift_ppm = drift_ppm};
        const SessionSync sync = {.tracks = {track}};
        EXPECT_EQ(resample_filter(sync, {.id = "t", .sample_rate = 48'000}, 16'000), expected);
    }
}

TEST(Peaks, TakeSamplesInPiecesOfAnySize)
{
    Peaks peaks(2);
    for (const std::string_view piece : {std::string_view("\x00", 1), std::string_view("\x80\x01\x00\x00", 4),
                                         std::string_view("\x00\x00\x7f\x05", 4)})
        peaks.add(piece);
    // -32768 and 1; 0 and 32512; half a sample.
    EXPECT_EQ(peaks.take(), (std::vector<std::uint8_t>{255, 253, 0}));
}

}
