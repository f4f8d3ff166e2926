#include "core/context_fixture.h"
#include "core/json.h"
#include "core/process/ffmpeg.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/records/events.h"
#include "domain/sessions/film_form.h"
#include "domain/time_ranges.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/keys.h"
#include "domain/timeline/reading.h"
#include "media/component.h"
#include "media/render/render.h"
#include "media/sessions/turned_film_fixture.h"

#include <ranges>

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::uint32_t WIDTH = 64;
constexpr std::uint32_t HEIGHT = 36;

std::int64_t ms(double milliseconds)
{
    return std::llround(milliseconds * MILLISECOND);
}

timeline::Keys key(double value)
{
    return {{0, value, Easing::LINEAR}};
}

class Render : public ContextFixture
{
protected:
    Render() { register_component(context, router); }

    // Twelve seconds of a small picture, or of sound, made by ffmpeg.
    Track record(TrackKind kind, const std::string& source, std::int64_t start_ns = 0, int seconds = 12)
    {
        const bool is_picture = kind != TrackKind::MICROPHONE;
        Track track = {.id = std::string(to_text(kind)),
                       .session_id = "s",
                       .kind = kind,
                       .dir = std::string(to_text(kind))};
        const auto folder = std::filesystem::path(session.root_dir) / track.dir;
        std::filesystem::create_directories(folder);
        std::vector<std::string> arguments = {"-f", "lavfi", "-i", source, "-t", std::to_string(seconds)};
        const std::vector<std::string> picture = {"-c:v", "libx264", "-preset",  "ultrafast",
                                                  "-qp",  "4",       "-bf",      "0",
                                                  "-g",   "30",      "-pix_fmt", "yuv420p"};
        if (is_picture)
            arguments.insert(arguments.end(), picture.begin(), picture.end());
        arguments.push_back("0.mkv");
        run_ffmpeg({.arguments = arguments, .folder = folder});
        track.segments = {
            {.file = "0.mkv",
             .start_ns = start_ns,
             .end_ns = start_ns + ms(seconds * 1000),
             .size_bytes = static_cast<std::int64_t>(std::filesystem::file_size(folder / "0.mkv"))}};
        if (is_picture) {
            track.width = WIDTH;
            track.height = HEIGHT;
        } else {
            track.sample_rate = 48'000;
        }
        return track;
    }

    void keep(std::vector<Track> tracks)
    {
        session.tracks = std::move(tracks);
        store::save(context, session);
    }

    static EdlItem take(const Track& track, double start_ms, double length_ms, double source_ms)
    {
        const TimeRange time = {ms(start_ms), ms(start_ms + length_ms)};
        return timeline::new_item(time, MediaItem{.session_id = "s",
                                                  .track_id = track.id,
                                                  .source = {ms(source_ms), ms(source_ms + length_ms)}});
    }

    EditDecisionList list(std::vector<EdlTrack> tracks) const
    {
        EditDecisionList edl = {.id = "e",
                                .piece_id = "p",
                                .session_id = "s",
                                .title = "El 25%d de los casos",
                                .aspect = AspectPreset::HORIZONTAL16X9,
                                .width = WIDTH,
                                .height = HEIGHT,
                                .tracks = std::move(tracks)};
        edl.duration_ns = timeline::duration_ns(edl);
        return edl;
    }

    static EdlTrack lane(EdlTrackKind kind, std::vector<EdlItem> items)
    {
        EdlTrack track = timeline::new_track(kind, "");
        track.items = std::move(items);
        return track;
    }

    std::filesystem::path render(const EditDecisionList& edl, std::uint32_t width = WIDTH,
                                 std::uint32_t height = HEIGHT)
    {
        const ExportSettings settings = {.aspect = edl.aspect,
                                         .width = width,
                                         .height = height,
                                         .fps = 30,
                                         .crf = 10,
                                         .audio_kbps = 128,
                                         .audio_sample_rate = 48'000,
                                         .burn_subtitles = true};
        const auto output = outputs.path() / "pieza.mp4";
        render_list(context, {}, edl, settings, output, "ultrafast");
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(outputs.path()), {}), 1);
        return output;
    }

    // The brightness of every pixel, picture after picture.
    std::string brightness(const std::filesystem::path& video, const std::string& filter = "null")
    {
        return raw(video, {"-vf", filter + ",extractplanes=y", "-f", "rawvideo"});
    }

    std::string raw(const std::filesystem::path& video, const std::vector<std::string>& options)
    {
        std::vector<std::string> arguments = {"-y", "-i", video};
        arguments.insert(arguments.end(), options.begin(), options.end());
        const auto file = std::filesystem::path(session.root_dir) / "raw";
        arguments.push_back(file);
        run_ffmpeg({.arguments = arguments});
        return read_file(file);
    }

    const TemporaryFolder outputs;
    RecordingSession session = {.id = "s", .title = "Prueba", .root_dir = context.paths.projects_dir / "s"};
};

// Each picture is as bright as its number in the recording tells.
const std::string COUNTING = fmt::format("color=c=black:s={}x{}:r=30,format=yuv420p,"
                                         "geq=lum='20+mod(N,200)':cb=128:cr=128",
                                         WIDTH, HEIGHT);

}

TEST_F(Render, CutsShowAndPlayWhatTheyTookFromTheRecording)
{
    const std::int64_t late = ms(400);
    const Track camera = record(TrackKind::CAMERA, COUNTING, late);
    const Track microphone =
        record(TrackKind::MICROPHONE, "aevalsrc='if(lt(mod(t,1),0.05),0.8*sin(2*PI*1000*t),0)':s=48000");
    keep({camera, microphone});

    // No cut falls on a picture, and the second takes out less than one.
    struct Cut {
        double start;
        double length;
        double source;
    };

    const Cut cuts[] = {{0, 711, 0}, {711, 1234, 730}, {1945, 505, 2900}, {2450, 3333, 6789}};
    std::vector<EdlItem> pictures;
    std::vector<EdlItem> sounds;
    for (const auto& [start, length, source] : cuts) {
        pictures.push_back(take(camera, start, length, source));
        sounds.push_back(take(microphone, start, length, source));
    }
    EditDecisionList edl = list({lane(EdlTrackKind::WEBCAM, pictures), lane(EdlTrackKind::AUDIO, sounds)});
    edl.audio = {.normalize = false, .limiter = false};
    const auto video = render(edl);

    const std::string seen = brightness(video);
    const std::size_t size = std::size_t{WIDTH} * HEIGHT;
    ASSERT_NEAR(static_cast<double>(seen.size() / size), 5.783 * 30, 1);
    for (std::size_t picture = 0; picture < seen.size() / size; ++picture) {
        const double time = static_cast<double>(picture) * 1000 / 30;
        const Cut* cut = std::find_if(std::rbegin(cuts), std::rend(cuts),
                                      [&](const Cut& cut) { return cut.start <= time + 0.01; })
                             .base() -
                         1;
        const double recorded = std::max((cut->source + time - cut->start - 400) * 30 / 1000, 0.0);
        const int shown = static_cast<unsigned char>(seen[picture * size + size / 2]) - 20;
        const double number = shown + 200 * std::round((recorded - shown) / 200);
        ASSERT_NEAR(number, recorded, 1.1) << picture;
        // What was cut out may be what nobody must see.
        ASSERT_LT(number * 1000 / 30 + 400, cut->source + cut->length) << picture;
    }

    // Second 7 of the recording is heard 211 ms after the last cut.
    const std::string heard = raw(video, {"-f", "u8", "-ac", "1", "-ar", "8000"});
    const auto from = heard.begin() + 8 * 2450;
    const auto beep = std::find_if(from, heard.end(), [](char sample) {
        return std::abs(static_cast<unsigned char>(sample) - 128) > 40;
    });
    EXPECT_NEAR(static_cast<double>(beep - from) / 8, 211, 10);
}

// Coded sound begins with a little silence, which players leave out.
TEST_F(Render, ImportedFilmsShowEachPictureAtItsTime)
{
    Track film = record(TrackKind::CAMERA, "color=s=16x16:r=30", 0, 2);
    film.backend = CaptureBackend::IMPORTED;
    const auto folder = std::filesystem::path(session.root_dir) / film.dir;
    run_ffmpeg(
        {.arguments = {"-y", "-f", "lavfi", "-i",
                       "color=s=64x36:r=30,geq=lum='20+mod(N,10)*20':cb=128:cr=128", "-f", "lavfi", "-i",
                       "sine", "-t", "2", "-c:v", "libx264", "-qp", "4", "-c:a", "aac", "film.mp4"},
         .folder = folder});
    film.segments.front().file = "film.mp4";
    film.segments.front().size_bytes =
        static_cast<std::int64_t>(std::filesystem::file_size(folder / "film.mp4"));
    keep({film});
    const std::string seen = brightness(
        render(list({lane(EdlTrackKind::WEBCAM, {take(film, 0, 200, 0), take(film, 200, 200, 1100)})})));
    for (const auto& [picture, number] : {std::pair(0, 0), {1, 1}, {5, 5}, {6, 3}, {8, 5}})
        EXPECT_NEAR(static_cast<unsigned char>(seen.at(std::size_t{WIDTH} * HEIGHT * picture)),
                    20 + 20 * number, 5)
            << picture;
}

TEST_F(Render, SoundThatWasCutOffBecomesNoSilence)
{
    const Track microphone = record(TrackKind::MICROPHONE, "anoisesrc=r=48000");
    keep({microphone});
    const auto file = std::filesystem::path(session.root_dir) / microphone.dir / "0.mkv";
    std::filesystem::resize_file(file, std::filesystem::file_size(file) / 2);
    const auto piece = [&](double from) {
        return list({lane(EdlTrackKind::AUDIO, {take(microphone, 0, 2000, from)})});
    };
    EXPECT_NO_THROW(render(piece(1000)));
    EXPECT_EQ(failure_of([&] { render(piece(9000)); }).code, ErrorCode::NOT_FOUND);
}

// A flash and a beep come together again and again, and what lies between them is cut out.
TEST_F(Render, PictureAndSoundStayTogetherThroughHundredsOfCuts)
{
    constexpr int CUTS = 150;
    constexpr double PERIOD = 400;
    // No multiple of a picture or a block of sound.
    constexpr double LENGTH = 251;
    constexpr double SIGNAL = 80;
    const Track camera =
        record(TrackKind::CAMERA,
               fmt::format("color=c=black:s={}x{}:r=30,"
                           "drawbox=color=white:t=fill:enable='lt(mod(t+0.3001,0.4),0.1)',format=yuv420p",
                           WIDTH, HEIGHT),
               ms(300), 61);
    const Track microphone = record(
        TrackKind::MICROPHONE, "aevalsrc='if(lt(mod(t,0.4),0.1),0.8*sin(2*PI*1000*t),0)':s=48000", 0, 61);
    keep({camera, microphone});
    std::vector<EdlItem> pictures;
    std::vector<EdlItem> sounds;
    for (int number = 0; number < CUTS; ++number) {
        const double source = (number + 1) * PERIOD - SIGNAL;
        pictures.push_back(take(camera, number * LENGTH, LENGTH, source));
        sounds.push_back(take(microphone, number * LENGTH, LENGTH, source));
    }
    EditDecisionList edl = list({lane(EdlTrackKind::WEBCAM, pictures), lane(EdlTrackKind::AUDIO, sounds)});
    edl.audio = {.normalize = false, .limiter = false};
    const auto video = render(edl);
    const std::string seen = brightness(video, "format=gray,crop=1:1");
    const std::string heard = raw(video, {"-f", "u8", "-ac", "1", "-ar", "8000"});
    for (int number = 0; number < CUTS; ++number) {
        const double start = number * LENGTH;
        const auto flash = std::find_if(seen.begin() + std::lround(std::ceil(start * 30 / 1000)), seen.end(),
                                        [](char pixel) { return static_cast<unsigned char>(pixel) > 120; });
        const auto beep = std::find_if(heard.begin() + std::lround(start * 8), heard.end(), [](char sample) {
            return std::abs(static_cast<unsigned char>(sample) - 128) > 40;
        });
        const double beep_ms = static_cast<double>(beep - heard.begin()) / 8;
        EXPECT_NEAR(beep_ms, start + SIGNAL, 5) << number;
        EXPECT_NEAR(static_cast<double>(flash - seen.begin()) * 1000 / 30, beep_ms, 34) << number;
    }
}

// A white patch on black: whatever is bright is what the mask should have hidden.
TEST_F(Render, WhatAMaskHidesIsSeenInNoFormat)
{
    const Track camera =
        record(TrackKind::CAMERA,
               fmt::format("color=c=black:s={}x{}:r=30,drawbox=x=30:y=16:w=8:h=6:color=white:t=fill", WIDTH,
                           HEIGHT));
    keep({camera});
    EdlItem small = take(camera, 0, 2011, 6000);
    std::get<MediaItem>(small.kind).placement = {0.6, 0.6, 0.4, 0.4};
    std::get<MediaItem>(small.kind).shape = MediaShape::CIRCLE;
    const auto mask = [](double start, double end, MaskItem box) {
        return timeline::new_item({ms(start), ms(end)}, std::move(box));
    };
    // In the whole picture, and in the small one. The first ends where a crossfade begins to mix both sides.
    const MaskItem on_picture = {MaskEffect::SOLID, key(0.38), key(0.42), key(0.44), key(0.22)};
    const MaskItem on_small = {MaskEffect::SOLID, key(0.75), key(0.77), key(0.18), key(0.09)};
    EdlTrack transitions =
        lane(EdlTrackKind::TRANSITIONS,
             {timeline::new_item({ms(900), ms(1100)}, TransitionItem{TransitionStyle::CROSSFADE, 400})});
    EditDecisionList edl =
        list({lane(EdlTrackKind::SCREEN, {take(camera, 0, 1011, 0), take(camera, 1011, 1000, 3000)}),
              lane(EdlTrackKind::WEBCAM, {small}),
              lane(EdlTrackKind::MASKS, {mask(0, 1011, on_picture), mask(1011, 2011, on_picture),
                                         mask(500, 1500, on_picture), mask(0, 2011, on_small)}),
              transitions});
    edl.aspect = AspectPreset::VERTICAL9X16;
    edl.width = 36;
    edl.height = 64;
    const auto brightest = [&](const EditDecisionList& shown, std::uint32_t width, std::uint32_t height) {
        const std::string pixels = brightness(render(shown, width, height));
        return std::ranges::max(
            pixels | std::views::transform([](char pixel) { return static_cast<unsigned char>(pixel); }));
    };
    EXPECT_LT(brightest(edl, 64, 36), 60);
    EXPECT_LT(brightest(edl, 64, 80), 60);
    EditDecisionList bare = edl;
    bare.tracks[2].hidden = true;
    EXPECT_GT(brightest(bare, 64, 36), 200);
}

// Of four bright corners, masks hide one at the top and one at the bottom.
TEST_F(Render, FilmsOfTelephonesLeaveAsTheyAreSeen)
{
    struct Kept {
        std::string name;
        std::string how;
        std::array<std::int32_t, 4> matrix;
        std::string transfer = "bt709";
    };

    const Kept films[] = {
        {"upright", "null", {1, 0, 0, 1}},
        {"quarter", "transpose=cclock", {0, 1, -1, 0}},
        {"half", "hflip,vflip", {-1, 0, 0, -1}},
        {"three quarters", "transpose=clock", {0, -1, 1, 0}},
        {"mirrored", "hflip", {-1, 0, 0, 1}},
        {"mirrored quarter", "transpose=cclock_flip", {0, 1, 1, 0}},
        {"wide pixels", "scale=iw/2:ih,setsar=2", {1, 0, 0, 1}},
        {"many colours",
         "setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709:range=tv,zscale=t=linear:npl=203,"
         "format=gbrpf32le,zscale=p=bt2020:t=arib-std-b67:m=bt2020nc:r=tv:npl=203",
         {1, 0, 0, 1},
         "arib-std-b67"}};
    const Track recorded = record(TrackKind::CAMERA, "color=c=black:s=16x16:r=30", 0, 2);
    for (const auto& [name, how, matrix, transfer] : films) {
        Track camera = recorded;
        const auto folder = std::filesystem::path(session.root_dir) / camera.dir;
        run_ffmpeg({.arguments = {"-y", "-f", "lavfi", "-i",
                                  "color=c=0x303030:s=72x128:r=30,drawbox=w=24:h=24:color=0xff8080:t=fill,"
                                  "drawbox=x=48:w=24:h=24:color=0x80ff80:t=fill,"
                                  "drawbox=y=104:w=24:h=24:color=0x8080ff:t=fill,"
                                  "drawbox=x=48:y=104:w=24:h=24:color=white:t=fill," +
                                      how,
                                  "-t", "2", "-c:v", "libx264", "-qp", "4", "-pix_fmt", "yuv420p",
                                  "-color_trc", transfer, "film.mp4"},
                    .folder = folder});
        turn(folder / "film.mp4", matrix);
        camera.segments.front().file = "film.mp4";
        camera.segments.front().size_bytes =
            static_cast<std::int64_t>(std::filesystem::file_size(folder / "film.mp4"));
        sessions::take_form(camera, probe_file(folder / "film.mp4"));
        EXPECT_EQ(camera.width, 72) << name;
        EXPECT_EQ(camera.height, 128) << name;
        keep({camera});
        const auto mask = [](double x, double y) {
            return timeline::new_item({0, ms(1000)},
                                      MaskItem{MaskEffect::SOLID, key(x), key(y), key(0.4), key(0.25)});
        };
        EditDecisionList edl = list({lane(EdlTrackKind::WEBCAM, {take(camera, 0, 1000, 0)}),
                                     lane(EdlTrackKind::MASKS, {mask(0, 0), mask(0.6, 0.75)})});
        edl.aspect = AspectPreset::VERTICAL9X16;
        edl.width = 72;
        edl.height = 128;
        const std::string pixels =
            raw(render(edl, 72, 128), {"-frames:v", "1", "-vf", "format=rgb24", "-f", "rawvideo"});
        const auto expect = [&](int x, int y, std::array<int, 3> color) {
            for (std::size_t part = 0; part < 3; ++part)
                EXPECT_NEAR(static_cast<unsigned char>(pixels[(y * 72 + x) * 3 + part]), color[part], 45)
                    << name << " " << x << "," << y << " " << part;
        };
        expect(12, 12, {0, 0, 0});
        expect(60, 12, {128, 255, 128});
        expect(12, 116, {128, 128, 255});
        expect(60, 116, {0, 0, 0});
        expect(36, 64, {48, 48, 48});
    }
}

// The list shows the middle of the picture, and other formats what lies on the left.
TEST_F(Render, WhatTheListDoesNotShowCanBeHiddenInOtherFormats)
{
    const Track camera =
        record(TrackKind::CAMERA,
               fmt::format("color=c=black:s={}x{}:r=30,drawbox=x=6:y=16:w=6:h=6:color=white:t=fill,"
                           "drawbox=x=22:y=16:w=4:h=6:color=white:t=fill",
                           WIDTH, HEIGHT));
    keep({camera});
    const double shown = 36.0 * 36 / 64 / 64;
    const auto across = [&](double pixel) { return (pixel / 64 - (1 - shown) / 2) / shown; };
    const auto mask = [&](timeline::Keys x) {
        return timeline::new_item({0, ms(1000)}, MaskItem{MaskEffect::SOLID, std::move(x), key(0.4),
                                                          key(8 / 64.0 / shown), key(0.26)});
    };
    EditDecisionList edl = list({lane(EdlTrackKind::SCREEN, {take(camera, 0, 1000, 0)}),
                                 lane(EdlTrackKind::MASKS, {mask(key(across(5)))})});
    edl.aspect = AspectPreset::VERTICAL9X16;
    edl.width = 36;
    edl.height = 64;
    const auto brightest = [&](int x, std::uint32_t width, std::uint32_t height) {
        const std::string pixels =
            brightness(render(edl, width, height), fmt::format("crop=12:{}:{}:0", height, x));
        return std::ranges::max(
            pixels | std::views::transform([](char pixel) { return static_cast<unsigned char>(pixel); }));
    };
    EXPECT_LT(brightest(0, 64, 36), 60);
    // Beside it nothing is hidden, and in the list's own format nothing at all.
    EXPECT_GT(brightest(18, 64, 36), 200);
    EXPECT_GT(brightest(0, 36, 64), 200);
    edl.tracks[1].items = {mask({{0, across(3), Easing::LINEAR}, {ms(1000), across(5), Easing::LINEAR}})};
    EXPECT_LT(brightest(0, 64, 36), 60);
}

TEST_F(Render, HundredsOfKeysMasksZoomsAndFadesAreNotTooMany)
{
    const Track camera = record(TrackKind::CAMERA, COUNTING);
    keep({camera});
    MaskItem mask = {MaskEffect::BLUR, {}, key(0.1), key(0.2), key(0.2)};
    std::vector<EdlItem> masks;
    std::vector<EdlItem> zooms;
    std::vector<EdlItem> fades;
    for (int number = 0; number < 400; ++number) {
        const std::int64_t start = ms(number * 5);
        mask.x.push_back({start, number % 2 * 0.5, number % 3 == 0 ? Easing::EASE_IN_OUT : Easing::LINEAR});
        // As a list of patients needs them.
        for (const double x : {0.1, 0.6})
            masks.push_back(timeline::new_item(
                {start, ms(2000)},
                MaskItem{MaskEffect::BLUR, key(x), key(number % 20 * 0.05), key(0.2), key(0.04), x}));
        if (number % 2 == 0)
            zooms.push_back(timeline::new_item(
                {start, start + ms(10)},
                ZoomItem{{{start, 1, Easing::EASE_IN_OUT}, {start + ms(10), 2}}, key(0.4), {}}));
        if (number % 4 == 0)
            fades.push_back(timeline::new_item({start, start + ms(10)},
                                               TransitionItem{TransitionStyle::DIP_TO_BLACK, 100}));
    }
    masks.push_back(timeline::new_item({0, ms(2000)}, mask));
    render(list({lane(EdlTrackKind::SCREEN, {take(camera, 0, 2000, 0)}), lane(EdlTrackKind::MASKS, masks),
                 lane(EdlTrackKind::OVERLAYS, zooms), lane(EdlTrackKind::TRANSITIONS, fades)}));
}

TEST_F(Render, AFewSecondsCanBeSeenAsTheyWillBeExported)
{
    const Track camera = record(TrackKind::CAMERA, COUNTING);
    keep({camera});
    EditDecisionList edl = list({lane(EdlTrackKind::SCREEN, {take(camera, 0, 10'000, 0)})});
    const auto preview = [&](double start, double end) {
        return fmt::format(R"({{"edl": {}, "range": {}}})", to_json(edl),
                           to_json(TimeRange{ms(start), ms(end)}));
    };
    EXPECT_EQ(failure_of([&] { call("media.preview_render", preview(9900, 11'000)); }).code,
              ErrorCode::INVALID_INPUT);
    const Job job =
        wait_for_job(call<Job>("media.preview_render", preview(9000, 11'000)).id, [](const Job& job) {
            return job.state != JobState::QUEUED && job.state != JobState::RUNNING;
        });
    ASSERT_EQ(job.state, JobState::SUCCEEDED) << to_json(job);
    const std::filesystem::path file(job.result->at("path").as_string().c_str());
    EXPECT_EQ(file.filename(), "previa-exacta-e.mp4");
    EXPECT_EQ(job.result->at("duration_ms").to_number<double>(), 1000);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(file.parent_path()), {}), 1);

    edl.id = "../e";
    EXPECT_EQ(failure_of([&] { call("media.preview_render", preview(0, 1000)); }).code,
              ErrorCode::INVALID_INPUT);
}

}
