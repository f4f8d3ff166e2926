#pragma once

#include "domain/records/sessions.h"

#include <map>

namespace vellamor::capture
{

// A track as the recorder's ffmpeg sees it. Its place among the others is the number of its input.
struct TrackPlan {
    std::string track_id;
    TrackKind kind{};
    std::vector<std::string> input;
    double fps = 30;
};

struct RunPlan {
    std::uint32_t run = 1;
    std::uint32_t segment_ms = 2000;
    // By the id of the track.
    std::map<std::string, std::uint32_t> first_index;
    bool has_old_vsync = false;
};

// One process records all tracks of a run, each into segments in a folder of its own, and gives pictures and
// levels on the side. It runs in the session's folder.
std::vector<std::string> recording_arguments(const std::vector<TrackPlan>& tracks, const RunPlan& plan);
// Pictures and levels alone.
std::vector<std::string> preview_arguments(const std::vector<TrackPlan>& tracks);

bool is_picture(TrackKind kind);
bool is_sound(TrackKind kind);

std::string_view segment_extension(TrackKind kind);

// Relative to the session's folder. Run 0 is the preview.
std::string list_file(TrackKind kind, std::uint32_t run);
std::string segment_file(TrackKind kind, std::uint32_t run, std::uint32_t index);
std::string level_file(std::uint32_t run);
std::string progress_file(std::uint32_t run);
std::string thumbnail_file(TrackKind kind);

// The track whose pictures come over the standard output. Null when nothing is filmed.
const TrackPlan* main_picture(const std::vector<TrackPlan>& tracks);

// Before version 5.1, ffmpeg knew -fps_mode by another name.
bool has_old_vsync(std::string_view ffmpeg_version);

}
