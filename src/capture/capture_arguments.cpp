#include "capture/capture_arguments.h"

#include "capture/devices.h"
#include "core/text.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace vellamor::capture
{

namespace
{

using Arguments = std::vector<std::string>;

void add(Arguments& arguments, Arguments more)
{
    std::ranges::move(more, std::back_inserter(arguments));
}

Arguments start_arguments(const TrackPlan& track)
{
    Arguments arguments = {"-hide_banner", "-loglevel", "info", "-nostats", "-stats_period", "0.2", "-y"};
    add(arguments, track.input);
    return arguments;
}

Arguments picture_arguments(const TrackPlan& track, const RunPlan& plan)
{
    const bool is_camera = track.kind == TrackKind::CAMERA;
    const bool is_fitted = track.is_reopened && !track.fitting.empty();
    const auto key_interval =
        fmt::format("{:.0f}", std::max(1.0, std::round(track.fps * plan.segment_ms / 1000)));
    return {"-map", "0:v", "-vf", is_fitted ? track.fitting : "null", "-c:v", "libx264", "-preset",
            is_camera ? "veryfast" : "ultrafast", "-tune", "zerolatency", "-crf", is_camera ? "18" : "20",
            "-pix_fmt", "yuv420p", "-r", frame_rate_text(track.fps),
            plan.has_old_vsync ? "-vsync" : "-fps_mode",
            // Each picture once. One that is repeated to fill a gap costs as much as any other, so that an
            // encoder that falls behind would never catch up.
            "vfr", "-g", key_interval, "-keyint_min", key_interval, "-sc_threshold", "0", "-force_key_frames",
            fmt::format("expr:gte(t,n_forced*{})", sessions::seconds_text(plan.segment_ms)), "-an"};
}

// Counts the samples from the first one on, and follows the device's clock once that is known. Else what is
// whole would be recorded with holes in its first second. Only a leap of the clock tells of sound that is
// really missing.
std::string counted_times()
{
    constexpr std::string_view AHEAD = "(PTS-STARTPTS-N)";
    constexpr std::string_view LEARNT = "2*SR";
    constexpr std::string_view LEAP = "SR/5";
    return fmt::format("asetpts='STARTPTS+N+if(lt(N,{1}),0*st(0,{0}),"
                       "st(1,ld(1)+({0}-ld(0)-ld(1))*if(gt(abs({0}-ld(0)-ld(1)),{2}),1,0.01)))'",
                       AHEAD, LEARNT, LEAP);
}

// What the user sees and hears while recording.
void add_preview(Arguments& arguments, const TrackPlan& track, std::uint32_t run)
{
    if (is_picture(track.kind))
        add(arguments, {"-map", "0:v", "-vf", fmt::format("fps={},scale=-2:360", track.preview_fps), "-c:v",
                        "mjpeg", "-q:v", "7", "-an", "-f", "image2pipe", "pipe:1"});
    else
        add(arguments, {"-map", "0:a", "-af",
                        fmt::format("asetnsamples=4800,astats=metadata=1:reset=1:measure_overall=Peak_level+"
                                    "RMS_level:measure_perchannel=none,ametadata=mode=print:file={}:direct=1",
                                    level_file(track.kind, run)),
                        "-f", "null", "-"});
    add(arguments, {"-progress", progress_file(track.kind, run)});
}

}

std::vector<std::string> recording_arguments(const TrackPlan& track, const RunPlan& plan)
{
    Arguments arguments = start_arguments(track);
    if (is_picture(track.kind))
        add(arguments, picture_arguments(track, plan));
    else
        add(arguments, {"-map", "0:a", "-af", track.learns_delay ? counted_times() : "anull", "-c:a",
                        "pcm_s24le", "-ar", "48000", "-vn"});
    add(arguments, sessions::segment_output_args(
                       {.pattern = fmt::format("{}/{}%06d{}", sessions::track_folder(track.kind),
                                               sessions::run_prefix(plan.run), segment_extension(track.kind)),
                        .segment_ms = plan.segment_ms,
                        .list = list_file(track.kind, plan.run),
                        .first_index = plan.first_index}));
    add_preview(arguments, track, plan.run);
    return arguments;
}

std::vector<std::string> preview_arguments(const TrackPlan& track)
{
    Arguments arguments = start_arguments(track);
    add_preview(arguments, track, 0);
    return arguments;
}

bool is_picture(TrackKind kind)
{
    return kind == TrackKind::CAMERA || kind == TrackKind::SCREEN;
}

bool is_sound(TrackKind kind)
{
    return kind == TrackKind::MICROPHONE || kind == TrackKind::SYSTEM_AUDIO;
}

std::string_view segment_extension(TrackKind kind)
{
    return is_picture(kind) ? ".mkv" : ".mka";
}

std::string list_file(TrackKind kind, std::uint32_t run)
{
    return fmt::format("{}/lista_r{:02}.csv", sessions::track_folder(kind), run);
}

std::string segment_file(TrackKind kind, std::uint32_t run, std::uint32_t index)
{
    return fmt::format("{}/{}{:06}{}", sessions::track_folder(kind), sessions::run_prefix(run), index,
                       segment_extension(kind));
}

std::string level_file(TrackKind kind, std::uint32_t run)
{
    return fmt::format("{}/medidor_r{:02}_{}.log", sessions::WORK_FOLDER, run, sessions::track_folder(kind));
}

std::string progress_file(TrackKind kind, std::uint32_t run)
{
    return fmt::format("{}/progreso_r{:02}_{}.txt", sessions::WORK_FOLDER, run, sessions::track_folder(kind));
}

const TrackPlan* main_picture(const std::vector<TrackPlan>& tracks)
{
    for (const TrackKind kind : {TrackKind::CAMERA, TrackKind::SCREEN})
        if (const auto track = std::ranges::find(tracks, kind, &TrackPlan::kind); track != tracks.end())
            return &*track;
    return nullptr;
}

bool has_old_vsync(std::string_view ffmpeg_version)
{
    constexpr std::string_view MARK = "ffmpeg version ";
    const std::size_t start = ffmpeg_version.find(MARK);
    if (start == std::string_view::npos)
        return false;
    std::string_view rest = ffmpeg_version.substr(start + MARK.size());
    rest.remove_prefix(std::min(rest.find_first_not_of('n'), rest.size()));
    const auto take_number = [&] {
        const std::string_view digits = rest.substr(0, rest.find_first_not_of("0123456789"));
        rest.remove_prefix(std::min(digits.size() + 1, rest.size()));
        return text::to_number<std::uint32_t>(digits);
    };
    const auto major = take_number();
    const auto minor = take_number();
    return major && *major >= 1 && (*major < 5 || (*major == 5 && minor.value_or(0) == 0));
}

}
