#pragma once

#include "capture/devices.h"

namespace vellamor::capture
{

// What ffmpeg must know of a track to record it.
struct TrackPlan {
    std::string track_id;
    TrackKind kind{};
    std::vector<std::string> input;
    double fps = 30;
    std::shared_ptr<DeviceSource> source = {};
    // Of the pictures that the user sees meanwhile.
    int preview_fps = 10;
    // As its DeviceInput says.
    bool learns_delay = false;
    // What the user calls its device.
    std::string label = {};
    // As its DeviceInput says, from when it was opened in another way.
    std::string fitting = {};
    bool is_reopened = false;
};

struct RunPlan {
    std::uint32_t run = 1;
    std::uint32_t segment_ms = 2000;
    // Of the segments.
    std::uint32_t first_index = 0;
    bool has_old_vsync = false;
};

// A process records one track into segments, and gives pictures or levels on the side. It runs in the
// session's folder. Each track has its own: in one that has several inputs, those wait for each other, and a
// microphone that begins late costs the camera its pictures.
std::vector<std::string> recording_arguments(const TrackPlan& track, const RunPlan& plan);
// Pictures or levels alone.
std::vector<std::string> preview_arguments(const TrackPlan& track);

bool is_picture(TrackKind kind);
bool is_sound(TrackKind kind);

std::string_view segment_extension(TrackKind kind);

// Relative to the session's folder. Run 0 is the preview.
std::string list_file(TrackKind kind, std::uint32_t run);
std::string segment_file(TrackKind kind, std::uint32_t run, std::uint32_t index);
std::string level_file(TrackKind kind, std::uint32_t run);
std::string progress_file(TrackKind kind, std::uint32_t run);

// The track whose pictures are shown large. Null when nothing is filmed.
const TrackPlan* main_picture(const std::vector<TrackPlan>& tracks);

// Before version 5.1, ffmpeg knew -fps_mode by another name.
bool has_old_vsync(std::string_view ffmpeg_version);

}
