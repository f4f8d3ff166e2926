#include "core/bench.h"
#include "core/temporary_folder.h"
#include "domain/projects.h"
#include "domain/timeline/edits.h"
#include "domain/timeline/reading.h"
#include "media/render/render.h"
#include "media/sessions/synthetic_session.h"
#include "media/sessions/track_input.h"

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MILLISECOND = 1'000'000;
constexpr std::int64_t LENGTH = 30'000 * MILLISECOND;

// Half a minute, of which a fifth of a second was left out behind each take.
EditDecisionList piece_of(std::int64_t takes, const RecordingSession& session)
{
    EditDecisionList edl = {.id = "e", .session_id = session.id, .width = 1280, .height = 720};
    edl.aspect = AspectPreset::HORIZONTAL16X9;
    edl.audio = {.normalize = false, .limiter = false};
    for (const auto& [kind, recorded] : {std::pair(EdlTrackKind::WEBCAM, TrackKind::CAMERA),
                                         std::pair(EdlTrackKind::AUDIO, TrackKind::MICROPHONE)}) {
        const Track& track = *std::ranges::find(session.tracks, recorded, &Track::kind);
        EdlTrack& lane = timeline::track_of(edl, kind);
        for (std::int64_t take = 0; take < takes; ++take) {
            const TimeRange time = {LENGTH * take / takes, LENGTH * (take + 1) / takes};
            const std::int64_t left_out = take * 200 * MILLISECOND;
            lane.items.push_back(timeline::new_item(
                time, MediaItem{.session_id = session.id,
                                .track_id = track.id,
                                .source = {time.start_ns + left_out, time.end_ns + left_out}}));
        }
    }
    edl.duration_ns = timeline::duration_ns(edl);
    return edl;
}

const Bench render_bench("A piece of half a minute, beside ffmpeg alone", [] {
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path() / "data", .secrets = std::make_shared<MemoryStore>()});
    const RecordingSession session = generate_session(
        context, {.title = "Charla", .seconds = 60, .project_id = projects::default_project(context).id});
    const ExportSettings settings = {.aspect = AspectPreset::HORIZONTAL16X9,
                                     .width = 1280,
                                     .height = 720,
                                     .fps = 30,
                                     .crf = 20,
                                     .audio_kbps = 192,
                                     .audio_sample_rate = 48'000,
                                     .burn_subtitles = true};
    const auto output = folder.path() / "pieza.mp4";
    const EditDecisionList whole = piece_of(1, session);
    const EditDecisionList cut = piece_of(150, session);
    const auto prepare = [&](const EditDecisionList& edl) {
        return prepare_render(context, {}, edl, settings, output, "medium", folder.path());
    };
    const auto run_bare = [&](std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), {"-nostdin", "-benchmark"});
        const ToolOutput run =
            run_tool({.program = ffmpeg_path(), .arguments = std::move(arguments), .folder = folder.path()});
        if (!run.succeeded())
            throw std::runtime_error(run.errors);
        return run.errors;
    };
    const auto megabytes = [&](const EditDecisionList& edl) {
        const std::string told = run_bare(prepare(edl).arguments);
        return std::stod(told.substr(told.rfind("maxrss=") + 7)) / 1024;
    };

    compare("150 cuts, in memory (MB)", megabytes(cut), megabytes(whole), 1.1);

    const std::vector<std::string> same = prepare(cut).arguments;
    compare(
        "150 cuts, and the same arguments",
        [&] { render_list(context, {}, cut, settings, output, "medium"); }, [&] { run_bare(same); }, 1.05, 2);

    std::vector<std::string> plain = {"-y"};
    for (const Track& track : session.tracks)
        if (track.kind != TrackKind::CLICKS)
            std::ranges::move(track_input_args(context, session, track, {0, LENGTH}, folder.path(), track.id),
                              std::back_inserter(plain));
    plain.insert(plain.end(), {"-t", "30", "-c:v", "libx264", "-preset", "medium", "-crf", "20", "-g", "60",
                               "-c:a", "aac", "-b:a", "192k", "-ac", "2", "-movflags", "+faststart", output});
    compare(
        "150 cuts, and a plain encoding", [&] { render_list(context, {}, cut, settings, output, "medium"); },
        [&] { run_bare(plain); }, 1.2, 2);
});

}

}
