#include "media/sessions/synthetic_session.h"

#include "core/id.h"
#include "core/process/ffmpeg.h"
#include "core/store/store.h"
#include "core/version.h"
#include "domain/projects.h"
#include "domain/sessions/click_log.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"
#include "media/sessions/synthetic_content.h"

namespace vellamor::media
{

namespace
{

constexpr std::uint32_t SEGMENT_MS = 2000;
constexpr std::int64_t SEGMENT_NS = std::int64_t{SEGMENT_MS} * 1'000'000;
constexpr std::uint32_t FRAME_RATE = 30;
constexpr std::uint32_t SCREEN_WIDTH = 1920;
constexpr std::uint32_t SCREEN_HEIGHT = 1080;
constexpr std::uint32_t SAMPLE_RATE = 48'000;
constexpr std::string_view VOICE = "voz-sintetica.wav";

// Goes again with all it holds, unless it is kept.
class NewFolder
{
public:
    explicit NewFolder(std::filesystem::path path) : path(std::move(path))
    {
        std::filesystem::create_directories(this->path);
    }

    ~NewFolder()
    {
        std::error_code ignored;
        if (!kept)
            std::filesystem::remove_all(path, ignored);
    }

    NewFolder(const NewFolder&) = delete;
    NewFolder& operator=(const NewFolder&) = delete;

    void keep() { kept = true; }

    const std::filesystem::path path;

private:
    bool kept = false;
};

std::vector<std::string> picture_output(std::uint32_t input, TrackKind kind)
{
    std::vector<std::string> arguments = {"-map",
                                          fmt::format("{}:v", input),
                                          "-c:v",
                                          "libx264",
                                          "-preset",
                                          "ultrafast",
                                          "-bf",
                                          "0",
                                          "-crf",
                                          "20",
                                          "-pix_fmt",
                                          "yuv420p",
                                          "-g",
                                          "60",
                                          "-keyint_min",
                                          "60",
                                          "-sc_threshold",
                                          "0",
                                          "-force_key_frames",
                                          "expr:gte(t,n_forced*2)"};
    std::ranges::move(sessions::segment_output_args(
                          {.pattern = fmt::format("{}/seg_%06d.mkv", sessions::track_folder(kind)),
                           .segment_ms = SEGMENT_MS}),
                      std::back_inserter(arguments));
    return arguments;
}

std::vector<std::string> sound_output()
{
    // Blocks of 10 ms, so that the files end where the seconds do.
    std::vector<std::string> arguments = {
        "-map", "1:a",      "-af", "aresample=48000,aformat=channel_layouts=mono,asetnsamples=n=480:p=0",
        "-c:a", "pcm_s16le"};
    std::ranges::move(
        sessions::segment_output_args(
            {.pattern = fmt::format("{}/seg_%06d.mka", sessions::track_folder(TrackKind::MICROPHONE)),
             .segment_ms = SEGMENT_MS}),
        std::back_inserter(arguments));
    return arguments;
}

// False where no voice can be had, which is no failure: a tone does as well.
bool speak(const std::filesystem::path& folder)
{
    const auto program = find_tool("espeak-ng");
    if (!program)
        return false;
    try {
        const ToolOutput run =
            run_tool({.program = *program,
                      .arguments = {"-v", "es", "-s", "150", "-w", std::string(VOICE), spoken_text()},
                      .folder = folder});
        return run.succeeded() && std::filesystem::exists(folder / VOICE);
    } catch (const std::exception&) {
        return false;
    }
}

void render(const SyntheticSession& wanted, const std::filesystem::path& folder)
{
    const std::string length = std::to_string(wanted.seconds);
    std::vector<std::string> arguments = {"-y"};
    const auto add = [&](std::vector<std::string> more) {
        std::ranges::move(more, std::back_inserter(arguments));
    };
    const auto add_pattern = [&](const std::string& pattern) {
        add({"-f", "lavfi", "-t", length, "-i", pattern});
    };
    add_pattern(camera_test_pattern(wanted.camera_width, wanted.camera_height));
    const bool has_voice = speak(folder);
    if (has_voice) {
        add({"-stream_loop", "-1", "-t", length});
        add(file_input_args(VOICE));
    } else {
        add_pattern("sine=frequency=220:sample_rate=48000,tremolo=f=3:d=0.8");
    }
    if (wanted.with_screen)
        add_pattern(wanted.tutorial ? tutorial_screen_pattern(SCREEN_WIDTH, SCREEN_HEIGHT)
                                    : screen_test_pattern(SCREEN_WIDTH, SCREEN_HEIGHT));
    add(picture_output(0, TrackKind::CAMERA));
    add(sound_output());
    if (wanted.with_screen)
        add(picture_output(2, TrackKind::SCREEN));
    run_ffmpeg({.arguments = std::move(arguments), .folder = folder});
    if (has_voice)
        std::filesystem::remove(folder / VOICE);
}

Segment sealed_segment(const std::filesystem::path& file, std::uint32_t index, TimeRange range)
{
    const auto [size, hash] = sessions::seal(file);
    return {.index = index,
            .file = file.filename(),
            .start_ns = range.start_ns,
            .end_ns = range.end_ns,
            .size_bytes = size,
            .sha256 = hash};
}

std::vector<Segment> list_segments(const std::filesystem::path& folder, std::int64_t duration_ns)
{
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        files.push_back(entry.path());
    std::ranges::sort(files);
    std::vector<Segment> segments;
    for (const auto& file : files) {
        const auto index = static_cast<std::uint32_t>(segments.size());
        const std::int64_t start = index * SEGMENT_NS;
        if (start >= duration_ns)
            std::filesystem::remove(file);
        else
            segments.push_back(
                sealed_segment(file, index, {start, std::min(start + SEGMENT_NS, duration_ns)}));
    }
    return segments;
}

Track synthetic_track(const RecordingSession& session, TrackKind kind, std::string label)
{
    const std::string folder(sessions::track_folder(kind));
    return {.id = new_id(),
            .session_id = session.id,
            .kind = kind,
            .backend = CaptureBackend::SYNTHETIC,
            .device_id = "synthetic:" + folder,
            .device_label = std::move(label),
            .dir = folder,
            .clock_source = "synthetic",
            .health = TrackHealth::STOPPED,
            .synthetic = true};
}

Track picture_track(const RecordingSession& session, TrackKind kind, std::string label, std::uint32_t width,
                    std::uint32_t height)
{
    Track track = synthetic_track(session, kind, std::move(label));
    track.codec = "h264";
    track.container = "matroska";
    track.width = width;
    track.height = height;
    track.fps = FRAME_RATE;
    track.segments = list_segments(sessions::file_in_session(session, track, {}), session.duration_ns);
    for (const Segment& segment : track.segments)
        track.frames_captured += (segment.end_ns - segment.start_ns) * FRAME_RATE / 1'000'000'000;
    return track;
}

Track sound_track(const RecordingSession& session)
{
    Track track = synthetic_track(session, TrackKind::MICROPHONE, "Micrófono sintético");
    track.codec = "pcm_s16le";
    track.container = "matroska";
    track.sample_rate = SAMPLE_RATE;
    track.channels = 1;
    track.segments = list_segments(sessions::file_in_session(session, track, {}), session.duration_ns);
    return track;
}

Track click_track(const RecordingSession& session, const SyntheticSession& wanted)
{
    Track track = synthetic_track(session, TrackKind::CLICKS, "Clics sintéticos");
    track.codec = "jsonl";
    track.container = "jsonl";
    const auto file = sessions::file_in_session(session, track, "clicks.jsonl");
    write_file_atomic(file, sessions::click_log_text(
                                synthetic_clicks(session.id, track.id, wanted.seconds, wanted.tutorial)));
    track.segments = {sealed_segment(file, 0, {0, session.duration_ns})};
    return track;
}

}

RecordingSession generate_session(AppContext& context, const SyntheticSession& wanted)
{
    const Project project = projects::get(context, wanted.project_id);
    RecordingSession session = {.id = new_id(),
                                .project_id = project.id,
                                .title = wanted.title,
                                .state = SessionState::READY_TO_EDIT,
                                .duration_ns = std::int64_t{wanted.seconds} * 1'000'000'000,
                                .segment_ms = SEGMENT_MS,
                                .app_version = std::string(APP_VERSION),
                                .platform = "linux/synthetic"};
    NewFolder folder(projects::folder_of(project) / "originales" /
                     fmt::format("{} [{}]", projects::folder_name(wanted.title),
                                 session.id.substr(session.id.size() - 8)));
    session.root_dir = folder.path;
    for (const TrackKind kind : {TrackKind::CAMERA, TrackKind::MICROPHONE, TrackKind::SCREEN})
        if (kind != TrackKind::SCREEN || wanted.with_screen)
            std::filesystem::create_directory(folder.path / sessions::track_folder(kind));
    render(wanted, folder.path);

    session.tracks = {picture_track(session, TrackKind::CAMERA, "Cámara sintética (patrón de prueba)",
                                    wanted.camera_width, wanted.camera_height),
                      sound_track(session)};
    if (wanted.with_screen)
        session.tracks.push_back(picture_track(session, TrackKind::SCREEN,
                                               "Pantalla sintética (patrón de prueba)", SCREEN_WIDTH,
                                               SCREEN_HEIGHT));
    session.tracks.push_back(click_track(session, wanted));
    session.started_at = now_rfc3339();
    session.ended_at = now_rfc3339();
    sessions::save_manifest(session);
    store::save(context, session);
    folder.keep();
    return session;
}

RecordingSession make_example_session(AppContext& context, const DevFixtureArgs& args)
{
    if (!context.dev_mode)
        throw AppError(ErrorCode::UNSUPPORTED,
                       "Las sesiones sintéticas solo existen en el modo de desarrollo.");
    const std::uint32_t seconds = std::clamp(args.seconds.value_or(24), 8u, 600u);
    RecordingSession session =
        generate_session(context, {.title = "Sesión sintética de pruebas",
                                   .seconds = seconds,
                                   .with_screen = args.with_screen || args.tutorial,
                                   .tutorial = args.tutorial,
                                   .project_id = projects::default_project(context).id});
    const TimecodedTranscript transcript = synthetic_transcript(session.id, seconds);
    context.database.write([&](Transaction& transaction) {
        if (seconds >= 16)
            session = store::update<RecordingSession>(
                context, transaction, session.id, [](RecordingSession& stored) {
                    stored.markers.push_back({.id = new_id(),
                                              .at_ns = 10'400'000'000,
                                              .kind = MarkerKind::SCENE_START,
                                              .label = "Escena 2 (sintética)"});
                });
        store::save(context, transaction, transcript);
        for (const ClipCandidate& clip : example_clips(session.id, transcript, seconds))
            store::save(context, transaction, clip);
    });
    return session;
}

}
