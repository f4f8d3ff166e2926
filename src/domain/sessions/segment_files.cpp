#include "domain/sessions/segment_files.h"

#include "core/process/ffmpeg.h"
#include "core/text.h"

#include <fmt/format.h>

namespace vellamor::sessions
{

namespace
{

std::optional<ListedSegment> parse_listed_segment(std::string_view line)
{
    line = text::trim(line);
    const std::size_t end = line.rfind(',');
    if (end == std::string_view::npos || end == 0)
        return std::nullopt;
    const std::size_t start = line.rfind(',', end - 1);
    if (start == std::string_view::npos || start == 0)
        return std::nullopt;
    const auto start_s = text::to_number<double>(line.substr(start + 1, end - start - 1));
    const auto end_s = text::to_number<double>(line.substr(end + 1));
    if (!start_s || !end_s || !(*end_s >= *start_s))
        return std::nullopt;
    return ListedSegment{std::string(line.substr(0, start)), *start_s, *end_s};
}

}

std::optional<SegmentName> parse_segment_name(std::string_view name)
{
    const std::size_t underscore = name.find('_');
    const std::size_t dot = name.find('.');
    if (!name.starts_with('r') || underscore == std::string_view::npos || dot == std::string_view::npos ||
        dot < underscore)
        return std::nullopt;
    const auto run = text::to_number<std::uint32_t>(name.substr(1, underscore - 1));
    const auto index = text::to_number<std::uint32_t>(name.substr(underscore + 1, dot - underscore - 1));
    return run && index ? std::optional(SegmentName{*run, *index}) : std::nullopt;
}

std::string run_prefix(std::uint32_t run)
{
    return fmt::format("r{:02}_", run);
}

std::string seconds_text(std::uint32_t milliseconds)
{
    return fmt::format("{}", milliseconds / 1000.0);
}

std::vector<std::string> segment_output_args(const SegmentOutput& output)
{
    std::vector<std::string> arguments = {"-f",
                                          "segment",
                                          "-segment_time",
                                          seconds_text(output.segment_ms),
                                          "-segment_format",
                                          "matroska",
                                          "-segment_format_options",
                                          "cluster_time_limit=500:flush_packets=1",
                                          "-reset_timestamps",
                                          "1"};
    if (!output.list.empty())
        arguments.insert(arguments.end(), {"-segment_list", output.list, "-segment_list_type", "csv",
                                           "-segment_list_flags", "+live"});
    arguments.insert(arguments.end(),
                     {"-segment_start_number", std::to_string(output.first_index), output.pattern});
    return arguments;
}

std::vector<ListedSegment> take_listed_segments(std::string_view& text)
{
    std::vector<ListedSegment> segments;
    for (std::size_t end = text.find('\n'); end != std::string_view::npos; end = text.find('\n')) {
        if (auto segment = parse_listed_segment(text.substr(0, end)))
            segments.push_back(*std::move(segment));
        text.remove_prefix(end + 1);
    }
    return segments;
}

std::optional<double> length_by_packets(const std::filesystem::path& file, const std::stop_token& stop,
                                        const WantedPackets& wanted)
{
    double length = 0;
    const auto read_packet = [&](std::string_view line) {
        const auto fields = text::split(line, ',');
        const auto time = text::to_number<double>(text::trim(fields[0]));
        const auto duration =
            fields.size() > 1 ? text::to_number<double>(text::trim(fields[1])) : std::nullopt;
        if (time)
            length = std::max(length, *time + duration.value_or(0));
    };
    std::vector<std::string> arguments = {"-v",        "error",         "-protocol_whitelist",
                                          "file,pipe", "-show_entries", "packet=pts_time,duration_time",
                                          "-of",       "csv=p=0"};
    if (wanted.from_s > 0)
        arguments.insert(arguments.end(), {"-read_intervals", fmt::format("{}%", wanted.from_s)});
    if (!wanted.streams.empty())
        arguments.insert(arguments.end(), {"-select_streams", wanted.streams});
    arguments.insert(arguments.end(), {"-i", file});
    const ToolOutput run = run_tool({.program = ffprobe_path(), .arguments = std::move(arguments)},
                                    {.stop = stop, .on_line = read_packet});
    return run.succeeded() && length > 0 && std::isfinite(length) ? std::optional(length) : std::nullopt;
}

}
