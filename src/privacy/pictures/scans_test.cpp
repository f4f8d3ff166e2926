#include "core/audit.h"
#include "domain/records/kinds.h"
#include "domain/services/text_scanner.h"
#include "domain/shown_data.h"
#include "privacy/findings.h"
#include "privacy/pictures/mask_proposals.h"
#include "privacy/pictures/scan_fixture.h"
#include "privacy/pictures/scan_jobs.h"

namespace vellamor::privacy
{

TEST_F(Scans, FindDataByTheLabelThatStandsFarBesideIt)
{
    const auto file = video({{40, 10, "Paciente Teresa Molina Sanz"},
                             {40, 60, "Nombre"},
                             {400, 60, "Rosario García Molina"},
                             {40, 100, "NHC"},
                             {400, 100, "458213", 0.9, 1.9},
                             {40, 140, "Fecha de nacimiento"},
                             {400, 140, "14/03/1957"}},
                            "1280x720");
    exported(file);
    EXPECT_EQ(review().unread.at(0).file, file);
    constexpr TimeRange WHOLE = {0, 2'400'000'000};
    store::save(context, RecordingSession{.id = "s", .tracks = {{.id = "t", .width = 1280, .height = 720}}});
    store::save(context, EditDecisionList{
                             .id = "e",
                             .piece_id = "pieza",
                             .session_id = "s",
                             .width = 1280,
                             .height = 720,
                             .tracks = {{.kind = EdlTrackKind::SCREEN,
                                         .items = {{.timeline = WHOLE,
                                                    .kind = MediaItem{.track_id = "t", .source = WHOLE}}}}}});
    const Job job = scan({.piece_id = "pieza", .file = file, .edl_id = "e", .edl_revision = 1});
    ASSERT_EQ(job.state, JobState::SUCCEEDED) << to_json(job);
    const auto summary = from_value<ExportScanSummary>(job.result.value());
    EXPECT_EQ(summary.frames_analyzed, 3);
    EXPECT_EQ(summary.critical, 4) << to_json(review());

    const ExportPrivacyReview found = review();
    EXPECT_TRUE(found.unread.empty());
    EXPECT_EQ(found.last_scan.value().format, "16:9");
    const auto number = std::ranges::find(found.findings, PrivacyCategory::MEDICAL_RECORD_NUMBER,
                                          [](const auto& item) { return item.finding.category; });
    ASSERT_NE(number, found.findings.end());
    const auto& place = std::get<FrameLocation>(number->finding.location);
    // Between the last picture without it and the first.
    EXPECT_EQ(place.range.start_ns, 880'000'000);
    EXPECT_EQ(place.range.end_ns, 1'920'000'000);
    EXPECT_NEAR(place.rect.y, 100 / 720.0, 0.01);
    EXPECT_GT(place.rect.x + place.rect.w, 450 / 1280.0);
    EXPECT_LT(place.rect.x + place.rect.w, 500 / 1280.0);
    EXPECT_LT(place.rect.h, 0.04);
    EXPECT_EQ(audit::list(context, {.kind = AuditKind::PRIVACY_BLOCKED}).at(0).subject, "piece:pieza");

    const auto masks = mask_proposals(context, {"export", "pieza", "16:9"});
    const auto mask = std::ranges::find(masks, number->finding.id, &MaskProposal::finding_id);
    ASSERT_NE(mask, masks.end());
    // On the picture that the film has shown.
    EXPECT_EQ(mask->track_id, "t");
    EXPECT_EQ(mask->range.start_ns, 880'000'000);
    EXPECT_EQ(mask->range.end_ns, 1'920'000'000);
    // It stands still, and so does its mask, however large somebody makes it.
    EXPECT_EQ(mask->w.size(), 1);
}

// It is read once a second, and must be hidden in every picture.
TEST_F(Scans, FollowWhatMoves)
{
    const auto file = context.paths.exports_dir / "lista.mp4";
    std::filesystem::create_directories(file.parent_path());
    run_ffmpeg({.arguments = {"-f", "lavfi", "-i", "color=white:s=1280x720:r=25:d=3", "-vf",
                              "format=yuv420p,drawtext=font='DejaVu Sans':fontsize=20:x=200:y='60+150*t':"
                              "text='NHC 458213':enable='between(t,0.4,2.6)'",
                              "-preset", "ultrafast", file}});
    exported(file);
    ASSERT_EQ(scan({.piece_id = "pieza", .file = file}).state, JobState::SUCCEEDED);
    const auto found = review().findings;
    ASSERT_EQ(found.size(), 1) << to_json(review());
    const auto track = frame_track(context, found[0].finding.id);
    ASSERT_GE(track.size(), 2);
    // It is looked at every 40 ms.
    EXPECT_NEAR(track.front().at_ns, 0.4e9, 0.05e9);
    EXPECT_NEAR(track.back().at_ns, 2.6e9, 0.05e9);
    for (const auto& [at_ns, rect] : track) {
        const double top = (60 + 150 * static_cast<double>(at_ns) / 1e9) / 720;
        EXPECT_NEAR(rect.y, top, 0.01) << at_ns;
        EXPECT_GT(rect.y + rect.h, top + 15 / 720.0) << at_ns;
    }
    EXPECT_LT(track.size(), 12);
}

TEST_F(Scans, ReadWhatIsSeenBetweenTwoReadings)
{
    for (const auto& [from, to, seconds] :
         {std::tuple(0.3, 0.8, 2.4), {1.3, 1.7, 2.4}, /*the last picture*/ {2.3, 9.0, 2.8}}) {
        const auto file =
            video({{40, 60, "Nombre Rosario García Molina"}, {40, 120, "DNI 12345678Z", from, to}},
                  "1280x720", seconds);
        exported(file);
        const Job job = scan({.piece_id = "pieza", .file = file});
        EXPECT_EQ(from_value<ExportScanSummary>(job.result.value()).findings, 2) << from;
    }
}

// The picture that is made ready for Tesseract turns the letter into a digit.
TEST_F(Scans, ReadALabelInTwoWays)
{
    const auto file = context.paths.exports_dir / "label.pgm";
    std::filesystem::create_directories(file.parent_path());
    run_ffmpeg(
        {.arguments = {"-f", "lavfi", "-i", "color=0x303840:s=960x540:r=1:d=1", "-vf",
                       "noise=alls=12:all_seed=1,drawbox=x=180:y=160:w=560:h=220:color=white:t=fill,"
                       "drawtext=font='DejaVu Sans':fontsize=56:x=210:y=190:text='María López García',"
                       "drawtext=font='DejaVu Sans':fontsize=56:x=210:y=280:text='DNI 12345678Z',format=gray",
                       "-frames:v", "1", file}});
    const std::string picture = read_file(file);
    constexpr int WIDTH = 960;
    constexpr int HEIGHT = 540;
    const auto phrases = context.services.find<ScreenTextReader>()
                             ->read({.width = WIDTH,
                                     .height = HEIGHT,
                                     .pixels = picture.substr(picture.size() - std::size_t{WIDTH} * HEIGHT)},
                                    {})
                             .get();
    EXPECT_TRUE(std::ranges::any_of(phrases, [](const ScreenPhrase& phrase) {
        return phrase.is_sensitive && phrase.text.ends_with("12345678Z");
    }));
}

// The letters are dark or light, and what lies around them is the slide.
TEST_F(Scans, ReadWhatStandsOnNothing)
{
    const auto scanner = context.services.find<TextScanner>();
    for (const std::string_view form : {"rgba", "ya8", "rgba64be"})
        for (const std::string_view ink : {"black", "white"}) {
            const auto picture = folder.path() / fmt::format("{}-{}.png", form, ink);
            run_ffmpeg({.arguments = {"-f", "lavfi", "-i", fmt::format("color={}:s=640x120:r=1:d=1", ink),
                                      "-f", "lavfi", "-i",
                                      "color=black:s=640x120:r=1:d=1,drawtext=font='DejaVu Sans':fontsize=30:"
                                      "fontcolor=white:x=30:y=40:text='DNI 12345678Z',format=gray",
                                      "-filter_complex", fmt::format("[0][1]alphamerge,format={}", form),
                                      "-frames:v", "1", picture}});
            const ScanSubject subject = {"deck", picture.stem()};
            EXPECT_TRUE(scanner->keep_picture_findings(subject, {picture}).empty()) << picture;
            EXPECT_EQ(list_findings(context, {subject.type, subject.id}).size(), 1) << picture;
        }
}

TEST_F(Scans, ReadPicturesThatLieAskewOrAreFaint)
{
    const auto scanner = context.services.find<TextScanner>();
    const std::string letters = "drawtext=font='DejaVu Sans':fontsize=26:";
    const std::string paper = "color=0xf4f4ee:s=900x600:r=1:d=1," + letters +
                              "x=60:y=80:text='Paciente Rosario García Molina'," + letters +
                              "x=60:y=140:text='Refiere disnea de esfuerzo desde hace días'," + letters +
                              "x=60:y=200:text='DNI 12345678Z'";
    for (const std::string& filter :
         {paper + ",rotate=12*PI/180:ow=1100:oh=900:c=0x8a6a4c", paper + ",transpose=1",
          paper + ",transpose=2,rotate=-8*PI/180:ow=900:oh=1100:c=0x8a6a4c", paper + ",hflip,vflip",
          // Beside other text
          paper + ",rotate=-14*PI/180:ow=1100:oh=900:c=0x8a6a4c[photo];color=0x8a6a4c:s=2300x1500:r=1:d=1," +
              letters + "x=100:y=200:text='Taller de cocina sin sal'," + letters +
              "x=100:y=260:text='Jueves a las seis en el salón de actos'[rest];[rest][photo]overlay=1150:300",
          std::string(
              "color=white:s=1080x600:r=1:d=1,drawtext=font='DejaVu Sans':fontsize=15:fontcolor=0xaaaaaa:"
              "x=60:y=500:text='DNI 12345678Z'")}) {
        const auto picture = folder.path() / fmt::format("{}.png", std::hash<std::string>()(filter));
        run_ffmpeg({.arguments = {"-f", "lavfi", "-i", filter, "-frames:v", "1", picture}});
        const ScanSubject subject = {"deck", picture.stem()};
        EXPECT_TRUE(scanner->keep_picture_findings(subject, {picture}).empty()) << filter;
        const auto found = list_findings(context, {subject.type, subject.id});
        EXPECT_TRUE(std::ranges::any_of(found, [](const PrivacyFinding& finding) {
            return finding.category == PrivacyCategory::NIF_NIE;
        })) << filter;
    }
}

TEST_F(Scans, LeaveTheVideoUnreadWhenTheyFail)
{
    answer_with_line("DNI 12345678Z");
    const auto file = video();
    exported(file);
    ASSERT_EQ(scan({.piece_id = "pieza", .file = file}).state, JobState::SUCCEEDED);
    ASSERT_EQ(review().pending, 1);

    const auto other = video();
    const auto whole = video({{40, 60, "Nada"}}, "320x180", 4);
    const auto half = [&](const std::filesystem::path& file) {
        std::filesystem::resize_file(file, std::filesystem::file_size(file) / 2);
        return file;
    };
    const auto mkv = context.paths.exports_dir / "video.mkv";
    run_ffmpeg({.arguments = {"-i", whole, "-c", "copy", mkv}});

    struct Case {
        std::string_view tesseract;
        std::filesystem::path file;
        std::string_view reason;
    };

    const Case cases[] = {
        {"exit 1", other, "Tesseract ha terminado con error."},
        {"cat > /dev/null", other, "Tesseract ha terminado con error."},
        {"echo level", other, "Tesseract ha terminado con error."},
        {"", half(whole), "FFmpeg ha terminado con error."},
        {"", half(mkv), "FFmpeg ha terminado con error."},
    };
    for (const auto& [tesseract, video, reason] : cases) {
        if (tesseract.empty())
            answer_with_line("Nada");
        else
            answer_with(tesseract);
        exported(video);
        const Job job = scan({.piece_id = "pieza", .file = video});
        EXPECT_EQ(job.state, JobState::FAILED) << to_json(job);
        EXPECT_EQ(job.error.value_or(AppError()).message, reason);
        const ExportPrivacyReview left = review();
        EXPECT_EQ(left.pending, 1);
        const auto unread = std::ranges::find(left.unread, video.string(), &UnreadExport::file);
        ASSERT_NE(unread, left.unread.end());
        EXPECT_EQ(unread->job.value().id, job.id);
    }
}

TEST_F(Scans, EndAtOnceWhenTheyAreCancelled)
{
    const auto waits = folder.path() / "waits";
    answer_with(fmt::format("touch '{}'; exec sleep 100", waits.string()));
    const auto file = video();
    exported(file);
    const auto id = call<Job>("privacy.scan_export_start", to_json(ScanExportArgs{"pieza", file})).id;
    while (!std::filesystem::exists(waits))
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    const auto begin = std::chrono::steady_clock::now();
    context.jobs.cancel(id);
    EXPECT_EQ(ended(id).state, JobState::CANCELLED);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10));
    EXPECT_EQ(review().unread.at(0).job.value().id, id);
}

TEST_F(Scans, BeginNoPictureWhileARecordingRuns)
{
    using namespace std::chrono_literals;
    answer_with_line("Nada");
    const auto reader = context.services.find<ScreenTextReader>();
    context.recording_active = true;
    auto read = reader->read({.width = 8, .height = 8, .pixels = std::string(64, ' ')}, {});
    EXPECT_EQ(read.wait_for(500ms), std::future_status::timeout);
    context.recording_active = false;
    EXPECT_EQ(read.get().size(), 1);
}

TEST_F(Scans, KeepWhatWasDecidedAndWhatOtherFormatsShow)
{
    answer_with_line("DNI 12345678Z");
    const auto wide = video();
    const auto upright = video({}, "180x320");
    const auto scan_version = [&](const std::filesystem::path& file, std::uint32_t revision) {
        const Job job =
            scan({.piece_id = "pieza", .file = file, .edl_id = "montaje", .edl_revision = revision});
        return from_value<ExportScanSummary>(job.result.value());
    };
    scan_version(wide, 2);
    const auto first = review().findings;
    call("privacy.finding_resolve",
         fmt::format(R"({{"id": "{}", "resolution": "ACCEPTED_RISK", "note": "Es un ejemplo"}})",
                     first.at(0).finding.id));
    EXPECT_FALSE(scan_version(upright, 1).superseded);
    EXPECT_EQ(review().findings.size(), 2);
    EXPECT_EQ(scan_version(wide, 2).critical, 0);
    EXPECT_EQ(review().findings.at(0).finding.id, first.at(0).finding.id);

    answer_with_line("Nada");
    EXPECT_TRUE(scan_version(wide, 1).superseded);
    EXPECT_EQ(review().findings.size(), 2);
    scan_version(wide, 3);
    const auto left = review();
    ASSERT_EQ(left.findings.size(), 1);
    EXPECT_EQ(left.findings.at(0).format, "9:16");
    EXPECT_EQ(left.last_scans.size(), 2);
}

// A mask, a cut or the next film changes nothing in a film that somebody may still send.
TEST_F(Scans, KeepWhatEachFilmShows)
{
    const auto scan_film = [&](std::string_view line, std::uint32_t revision) {
        answer_with_line(line);
        const auto file = video();
        ExportJob record = exported(file);
        record.edl_id = "montaje";
        record.edl_revision = revision;
        store::save(context, record);
        EXPECT_EQ(scan({.piece_id = "pieza", .file = file}).state, JobState::SUCCEEDED);
        return file;
    };
    const auto privacy_of = [&](const std::filesystem::path& file) {
        const auto films = review().films;
        return std::ranges::find(films, file.string(), &ExportedFilm::file)->privacy;
    };
    const auto draft = scan_film("DNI 12345678Z", 1);
    EXPECT_EQ(review().pending, 1);
    const auto masked = scan_film("Nada", 2);
    EXPECT_EQ(review().pending, 0);
    EXPECT_EQ(privacy_of(draft), FilmPrivacy::SHOWS_DATA);
    EXPECT_EQ(privacy_of(masked), FilmPrivacy::CLEAN);

    // Searched again, the old one blocks nothing, and it is still known what it shows.
    answer_with_line("DNI 12345678Z");
    const Job again = scan({.piece_id = "pieza", .file = draft});
    EXPECT_TRUE(from_value<ExportScanSummary>(again.result.value()).superseded);
    EXPECT_EQ(review().pending, 0);
    EXPECT_EQ(privacy_of(draft), FilmPrivacy::SHOWS_DATA);

    const auto newest = scan_film("DNI 12345678Z", 3);
    call("privacy.finding_resolve",
         fmt::format(R"({{"id": "{}", "resolution": "ACCEPTED_RISK", "note": "Es un ejemplo"}})",
                     review().findings.at(0).finding.id));
    EXPECT_EQ(privacy_of(draft), FilmPrivacy::CLEAN);
    EXPECT_EQ(privacy_of(newest), FilmPrivacy::CLEAN);
    std::filesystem::remove(newest);
    EXPECT_EQ(privacy_of(newest), FilmPrivacy::GONE);
    // Of searches that were made before this was kept, nobody knows what they have seen.
    context.database.execute("UPDATE privacy_export_scans SET shown = NULL");
    EXPECT_EQ(privacy_of(draft), FilmPrivacy::UNREAD);
}

TEST_F(Scans, SetAsideOnlyTitlesWhoseDataIsKnown)
{
    answer_with_line("DNI 12345678Z");
    ScanExportArgs args{.piece_id = "pieza",
                        .file = video(),
                        .edl_id = "montaje",
                        .burned_text = {{{{0, 10'000'000'000}, "Su DNI: 12345678Z"}}}};
    // The title was deleted after the export, and its findings with it.
    scan(args);
    EXPECT_EQ(review().pending, 1);
    call("privacy.scan_text",
         R"({"subject_type": "edl", "subject_id": "montaje", "text": "Su DNI: 12345678Z", "persist": true})");
    const auto summary = from_value<ExportScanSummary>(scan(args).result.value());
    EXPECT_EQ(summary.discounted_burned, 3);
    EXPECT_EQ(review().pending, 0);
    args.burned_text->front().range = {9'000'000'000, 10'000'000'000};
    scan(args);
    EXPECT_EQ(review().pending, 1);
}

// What is read on a wristband tells whose the rest of it is.
TEST_F(Scans, HideAPhotographedLabelWhole)
{
    const auto file = context.paths.exports_dir / "pulsera.mp4";
    std::filesystem::create_directories(file.parent_path());
    const auto line = [](int y, std::string_view words) {
        return fmt::format(",drawtext=font='DejaVu Sans':fontsize=22:x=440:y={}:text='{}'", y, words);
    };
    run_ffmpeg({.arguments = {"-f", "lavfi", "-i", "color=0x8a6a50:s=1280x720:r=5:d=1", "-vf",
                              "drawbox=x=400:y=300:w=420:h=130:color=0xf0f0ea:t=fill" +
                                  line(312, "Paciente Teresa Molina Sanz") + line(350, "NHC 458213") +
                                  line(388, "Cama 12 Planta 3"),
                              file}});
    exported(file);
    scan({.piece_id = "pieza", .file = file});
    const auto found = review().findings;
    ASSERT_FALSE(found.empty());
    for (const auto& [finding, scan_id, revision, path, draft, format, width, height] : found) {
        const NormRect& rect = std::get<FrameLocation>(finding.location).rect;
        EXPECT_LT(rect.x, 405 / 1280.0);
        EXPECT_GT(rect.x + rect.w, 815 / 1280.0);
        EXPECT_GT(rect.y + rect.h, 425 / 720.0);
        EXPECT_LT(rect.w * rect.h, 0.09);
    }
}

}
