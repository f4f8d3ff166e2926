#include "media/render/render.h"

#include "core/fonts.h"
#include "core/id.h"
#include "core/process/ffmpeg.h"
#include "core/process/probed_file.h"
#include "core/text.h"
#include "core/time.h"
#include "core/version.h"
#include "domain/sessions/click_log.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"
#include "domain/subtitle_script/visual_style.h"
#include "domain/time_ranges.h"
#include "domain/timeline/reading.h"
#include "media/edls/validation.h"
#include "media/render/graph.h"
#include "media/sessions/session_media.h"
#include "media/sessions/track_input.h"

#include <cmath>
#include <future>

namespace vellamor::media
{

namespace
{

constexpr std::string_view GRAPH_FILE = "grafo.txt";

void require_frame(const ExportSettings& settings)
{
    const auto is_fine = [](std::uint32_t side) { return side >= 16 && side % 2 == 0; };
    if (!is_fine(settings.width) || !is_fine(settings.height))
        throw AppError::invalid_input("Las dimensiones de exportación deben ser pares.");
    if (!(settings.fps >= 1 && settings.fps <= 120))
        throw AppError::invalid_input("La cadencia de fotogramas debe estar entre 1 y 120 fps.");
}

bool is_played(const EdlTrack& track, const MediaItem& media)
{
    return track.kind == EdlTrackKind::AUDIO ? !track.muted && !media.muted : !track.hidden;
}

// Of a file that was cut off since it was recorded, the beginning can still be read.
TimeRange lost_end(const Segment& segment, const std::filesystem::path& file, const std::stop_token& stop)
{
    constexpr double TOLERANCE_S = 0.5;
    TimeRange lost = {segment.end_ns, segment.end_ns};
    std::error_code unreachable;
    const std::uintmax_t size = std::filesystem::file_size(file, unreachable);
    if (!unreachable && size < static_cast<std::uintmax_t>(segment.size_bytes))
        if (const auto length = sessions::length_by_packets(file, stop))
            lost.start_ns = std::min<std::int64_t>(
                lost.end_ns, segment.start_ns + std::llround((*length + TOLERANCE_S) * 1e9));
    return lost;
}

// What the piece leaves out may be missing.
void require_whole(const EditDecisionList& edl, const RecordingSession& recorded,
                   const RecordingSession& readable, const std::stop_token& stop)
{
    for (std::size_t index = 0; index < recorded.tracks.size(); ++index) {
        const Track& track = recorded.tracks[index];
        for (const Segment& segment : track.segments) {
            const bool is_readable =
                std::ranges::find(readable.tracks[index].segments, segment.file, &Segment::file) !=
                readable.tracks[index].segments.end();
            const TimeRange lost =
                is_readable
                    ? lost_end(segment, sessions::file_in_session(recorded, track, segment.file), stop)
                    : TimeRange{segment.start_ns, segment.end_ns};
            if (lost.start_ns == lost.end_ns)
                continue;
            for (const auto& [lane, item, media] :
                 timeline::items<MediaItem>(edl, timeline::Hidden::INCLUDED))
                if (media.track_id == track.id && is_played(lane, media) &&
                    ranges::overlap(media.source, lost))
                    throw AppError(ErrorCode::NOT_FOUND,
                                   "Falta parte de la grabación original que usa esta pieza.")
                        .with_detail(segment_label(track, segment))
                        .with_recovery("Si está en otro disco, conéctalo. Si se ha perdido, corta ese tramo "
                                       "de la pieza.");
        }
    }
}

// The picture's size tells how it is framed. Imported recordings may not say it.
void find_sizes(AppContext& context, RecordingSession& session, const std::stop_token& stop)
{
    for (Track& track : session.tracks) {
        if (!sessions::has_picture(track) || track.segments.empty() || (track.width && track.height))
            continue;
        const auto file = context.folders.authorize_path(
            sessions::file_in_session(session, track, track.segments.front().file));
        const ProbedFile probed = probe_file(file, stop);
        if (const ProbedStream* picture = probed.stream("video"))
            std::tie(track.width, track.height) = picture->shown_size();
    }
}

// "ffmpeg version n7.1 …": since 7, a graph is read from a file by another option.
std::string_view graph_option()
{
    const std::string line = ffmpeg_version().value_or("");
    const auto words = text::split_white_space(line);
    std::string_view version = words.size() > 2 ? words[2] : std::string_view();
    version = version.substr(0, version.find('.'));
    version.remove_prefix(std::min(version.find_first_not_of('n'), version.size()));
    return text::to_number<std::uint32_t>(version).value_or(0) >= 7 ? "-/filter_complex"
                                                                    : "-filter_complex_script";
}

void append(std::vector<std::string>& arguments, std::vector<std::string> more)
{
    std::ranges::move(more, std::back_inserter(arguments));
}

std::vector<std::string> output_args(const EditDecisionList& edl, const ExportSettings& settings,
                                     std::string_view preset)
{
    return {"-map", "[vout]", "-map", "[aout]", "-c:v", "libx264", "-preset", std::string(preset), "-crf",
            fmt::format("{}", std::clamp<int>(settings.crf, 10, 40)), "-profile:v", "high", "-pix_fmt",
            "yuv420p", "-r", fmt::format("{:.6f}", settings.fps), "-g",
            fmt::format("{}", std::lround(settings.fps * 2)), "-c:a", "aac",
            // Better than the usual one at these bit rates, in half the time.
            "-aac_coder", "fast", "-b:a", fmt::format("{}k", std::clamp(settings.audio_kbps, 64U, 320U)),
            "-ar", fmt::format("{}", settings.audio_sample_rate), "-ac", "2", "-movflags", "+faststart",
            "-metadata", "title=" + edl.title, "-metadata",
            fmt::format("comment=Vellamor {} · pieza {} · montaje {}, versión {}", APP_VERSION, edl.piece_id,
                        edl.id, edl.revision),
            "-metadata", "creation_time=" + now_rfc3339(), "-t", seconds_of(edl.duration_ns)};
}

}

std::string_view export_preset()
{
    static constexpr std::string_view PRESETS[] = {"ultrafast", "superfast", "veryfast", "faster",
                                                   "fast",      "medium",    "slow"};
    const char* wanted = std::getenv("VELLAMOR_X264_PRESET");
    const auto found = std::ranges::find(PRESETS, std::string_view(wanted ? wanted : ""));
    return found == std::end(PRESETS) ? "medium" : *found;
}

FfmpegRun prepare_render(AppContext& context, const JobHandle& job, const EditDecisionList& edl,
                         const ExportSettings& settings, const std::filesystem::path& output,
                         std::string_view preset, const std::filesystem::path& folder,
                         const std::optional<VisualIdentity>& wanted)
{
    // A program is started for it, which takes as long as everything else here.
    auto option = std::async(std::launch::async, graph_option);
    const SessionMedia media = open_session_media(context, edl.session_id);
    check_list(edl, media.session);
    RecordingSession session = readable_session(context, media, job.token);
    require_whole(edl, media.session, session, job.token);
    find_sizes(context, session, job.token);
    const std::vector<ClickEvent> clicks = sessions::read_clicks(context, media.session);
    const VisualIdentity visual =
        wanted ? *wanted : context.database.write(subtitle_script::author_style).visual;
    const FilterGraph graph = filter_graph(edl, settings, {session, media.sync, clicks, visual});

    auto environment = write_fonts(context.paths, folder / FONTS_FOLDER);
    for (const auto& [name, text] : graph.files)
        write_file_atomic(folder / name, text);
    write_file_atomic(folder / GRAPH_FILE, graph.filters);
    std::vector<std::string> arguments = {"-y"};
    for (std::size_t index = 0; index < graph.inputs.size(); ++index)
        append(arguments,
               track_input_args(context, session, *graph.inputs[index].track, graph.inputs[index].source,
                                folder, fmt::format("in{}.ffconcat", index)));
    append(arguments, {std::string(option.get()), std::string(GRAPH_FILE)});
    append(arguments, output_args(edl, settings, preset));
    arguments.push_back(output);
    return {.arguments = std::move(arguments),
            .folder = folder,
            .environment = std::move(environment),
            .total_ms = static_cast<double>(edl.duration_ns) / 1e6,
            .job =
                job.stretch(0, 1, graph.has_texts ? "Creando el vídeo con sus textos" : "Creando el vídeo")};
}

void render_list(AppContext& context, const JobHandle& job, const EditDecisionList& edl,
                 const ExportSettings& settings, const std::filesystem::path& output, std::string_view preset,
                 const std::optional<VisualIdentity>& visual)
{
    require_frame(settings);
    if (edl.duration_ns <= 0)
        throw AppError::invalid_input("La pieza no tiene duración.");
    const WorkFolder work(output.parent_path(), "render-" + new_id());
    run_ffmpeg(prepare_render(context, job, edl, settings, output, preset, work.path, visual));
}

}
