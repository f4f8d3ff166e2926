#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

// The files into which ffmpeg cuts a track while it writes it.
namespace vellamor::sessions
{

// Such as r02_000014.mkv.
struct SegmentName {
    std::uint32_t run = 0;
    std::uint32_t index = 0;
};

std::optional<SegmentName> parse_segment_name(std::string_view name);
// With which the names of a run's segments begin: "r02_".
std::string run_prefix(std::uint32_t run);

struct SegmentOutput {
    // Relative to the folder in which ffmpeg runs, since a "%" in the rest of the path would be a counter
    // too: "camara/r01_%06d.mkv".
    std::string pattern;
    std::uint32_t segment_ms = 2000;
    // Where ffmpeg tells of each finished segment; nowhere when empty.
    std::string list = {};
    std::uint32_t first_index = 0;
};

// The end of an output's arguments.
std::vector<std::string> segment_output_args(const SegmentOutput& output);
// "2" for 2000, "2.5" for 2500.
std::string seconds_text(std::uint32_t milliseconds);

// A finished segment, in seconds since its run began.
struct ListedSegment {
    std::string file;
    double start_s = 0;
    double end_s = 0;
};

// Takes what ffmpeg has written of the list so far and has not been read yet. Cuts from it the whole lines,
// and leaves the one that is still being written.
std::vector<ListedSegment> take_listed_segments(std::string_view& text);

struct WantedPackets {
    // Those before are not even read.
    double from_s = 0;
    // Such as "V" for the film's pictures; all when empty.
    std::string streams = {};
};

// The end of the last packet of a media file, in seconds. Nothing when ffprobe finds none, as in a file that
// can't be read. A file that was cut off tells how much of it is there.
std::optional<double> length_by_packets(const std::filesystem::path& file, const std::stop_token& stop = {},
                                        const WantedPackets& wanted = {});

}
