#include "core/bench.h"
#include "core/process/ffmpeg.h"
#include "core/store/store.h"
#include "core/temporary_folder.h"
#include "domain/projects.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"
#include "media/sessions/light_copies.h"
#include "media/sessions/originals_check.h"
#include "media/sessions/synthetic_session.h"
#include "media/sessions/track_input.h"

namespace vellamor::media
{

namespace
{

constexpr std::int64_t MINUTE_NS = 60'000'000'000;
// An hour says the same, and takes six times as long to say it.
constexpr int MINUTES = 10;

// One minute that comes again and again.
RecordingSession long_recording(AppContext& context)
{
    RecordingSession session =
        generate_session(context, {.title = "Diez minutos",
                                   .seconds = 60,
                                   .camera_width = 320,
                                   .camera_height = 180,
                                   .project_id = projects::default_project(context).id});
    for (Track& track : session.tracks) {
        const std::vector<Segment> once = track.segments;
        for (int minute = 1; minute < MINUTES && track.kind != TrackKind::CLICKS; ++minute)
            for (Segment segment : once) {
                segment.start_ns += minute * MINUTE_NS;
                segment.end_ns += minute * MINUTE_NS;
                track.segments.push_back(std::move(segment));
            }
    }
    store::save(context, session);
    return session;
}

void run(const std::filesystem::path& program, std::vector<std::string> arguments,
         const std::filesystem::path& folder)
{
    const ToolOutput output =
        run_tool({.program = program, .arguments = std::move(arguments), .folder = folder});
    if (!output.succeeded())
        throw std::runtime_error(output.errors);
}

std::vector<std::string> joined(std::vector<std::vector<std::string>> parts)
{
    std::vector<std::string> all = {"-v", "error", "-nostdin", "-y"};
    for (auto& part : parts)
        std::ranges::move(part, std::back_inserter(all));
    return all;
}

const Bench media_bench("A long recording, beside ffmpeg and sha256sum alone", [] {
    const TemporaryFolder folder;
    AppContext context({.data_dir = folder.path() / "data", .secrets = std::make_shared<MemoryStore>()});
    const RecordingSession session = long_recording(context);
    const auto input = [&](std::size_t track) {
        return track_input_args(context, session, session.tracks[track], {0, MINUTES * MINUTE_NS},
                                folder.path(), fmt::format("{}.ffconcat", track));
    };

    compare(
        "check of the originals", [&] { check_originals(context, {}, session.id); },
        [&] {
            for (std::size_t track = 0; track < 2; ++track) {
                std::vector<std::string> files;
                for (const Segment& segment : session.tracks[track].segments)
                    files.push_back(sessions::file_in_session(session, session.tracks[track], segment.file));
                run(find_tool("sha256sum").value(), std::move(files), folder.path());
                run(ffmpeg_path(), joined({input(track), {"-c", "copy", "-f", "null", "-"}}), folder.path());
            }
        },
        1, 2);

    compare(
        "light copies",
        [&] {
            remove_light_copies(context, session.id);
            build_light_copies(context, {}, session.id);
        },
        [&] {
            run(ffmpeg_path(),
                joined({input(0),
                        input(1),
                        {"-filter_complex",
                         "[0:v]fps=30:start_time=0,scale=-2:'min(540,ih)',format=yuv420p[v];"
                         "[1:a]aresample=48000:async=1:first_pts=0[a]",
                         "-map",
                         "[v]",
                         "-map",
                         "[a]",
                         "-c:v",
                         "libx264",
                         "-preset",
                         "veryfast",
                         "-crf",
                         "27",
                         "-g",
                         "15",
                         "-c:a",
                         "aac",
                         "-b:a",
                         "128k",
                         "-movflags",
                         "+faststart",
                         "-t",
                         std::to_string(MINUTES * 60),
                         "bare.mp4"}}),
                folder.path());
        },
        1.1, 2);
});

}

}
