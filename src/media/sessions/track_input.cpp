#include "media/sessions/track_input.h"

#include "core/process/ffmpeg.h"
#include "domain/sessions/session_folder.h"

namespace vellamor::media
{

namespace
{

// More than is asked for, since the last picture or block of sound may end beyond it.
constexpr std::int64_t MARGIN_NS = 250'000'000;
// Packets that are read ahead, so that nothing waits while the next file is opened.
constexpr std::string_view READ_AHEAD = "32";

std::vector<Segment> segments_in(const Track& track, TimeRange stretch)
{
    std::vector<Segment> segments;
    std::ranges::copy_if(track.segments, std::back_inserter(segments), [&](const Segment& segment) {
        return segment.start_ns < stretch.end_ns && stretch.start_ns < segment.end_ns;
    });
    if (segments.empty())
        throw AppError(ErrorCode::NOT_FOUND, "No hay material grabado en ese tramo de la pista.");
    std::ranges::stable_sort(segments, {}, &Segment::start_ns);
    return segments;
}

std::string list_of(const AppContext& context, const RecordingSession& session, const Track& track,
                    const std::vector<Segment>& segments)
{
    std::string list = "ffconcat version 1.0\n";
    for (std::size_t index = 0; index < segments.size(); ++index) {
        const Segment& segment = segments[index];
        const auto file = sessions::file_in_session(session, track, segment.file);
        list += concat_line(context.folders.authorize_path(file));
        // Up to the next one, so that a gap between them stays one.
        const bool is_last = index + 1 == segments.size();
        const std::int64_t end = is_last ? segment.end_ns : segments[index + 1].start_ns;
        if (end > segment.start_ns)
            list += fmt::format("duration {}\n", seconds_of(end - segment.start_ns));
    }
    return list;
}

}

TimeRange recorded_range(const Track& track)
{
    return {std::ranges::min(track.segments, {}, &Segment::start_ns).start_ns,
            std::ranges::max(track.segments, {}, &Segment::end_ns).end_ns};
}

std::string seconds_of(std::int64_t nanoseconds)
{
    return fmt::format("{:.6f}", static_cast<double>(nanoseconds) / 1e9);
}

std::vector<std::string> track_input_args(const AppContext& context, const RecordingSession& session,
                                          const Track& track, TimeRange stretch,
                                          const std::filesystem::path& folder, const std::string& list_name)
{
    const auto segments = segments_in(track, stretch);
    std::vector<std::string> arguments;
    const std::int64_t skipped_ns = stretch.start_ns - segments.front().start_ns;
    if (skipped_ns > 0) {
        // In whole milliseconds: ffmpeg finds nothing from a time that is rounded up to the next one.
        const std::int64_t milliseconds = skipped_ns / 1'000'000;
        arguments = {"-ss", fmt::format("{}.{:03}", milliseconds / 1000, milliseconds % 1000)};
    } else if (skipped_ns < 0) {
        arguments = {"-itsoffset", seconds_of(-skipped_ns)};
    }
    arguments.insert(arguments.end(), {"-t", seconds_of(stretch.end_ns - stretch.start_ns + MARGIN_NS),
                                       "-thread_queue_size", std::string(READ_AHEAD)});
    std::vector<std::string> input;
    if (track.backend == CaptureBackend::IMPORTED) {
        // One file. Read through a list, it would come as much later as its coded sound has silence in front.
        input = file_input_args(
            context.folders.authorize_path(sessions::file_in_session(session, track, segments.front().file)));
    } else {
        write_file_atomic(folder / list_name, list_of(context, session, track, segments));
        input = concat_input_args(list_name);
    }
    std::ranges::move(input, std::back_inserter(arguments));
    return arguments;
}

}
