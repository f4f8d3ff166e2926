#include "media/assistant/screen_reading.h"

#include "core/platform.h"
#include "core/process/ffmpeg.h"
#include "core/process/picture_stream.h"
#include "core/text.h"
#include "media/light_copies.h"
#include "media/track_input.h"

#include <spdlog/spdlog.h>

namespace vellamor::media
{

namespace
{

std::optional<std::string> light_copy_of(AppContext& context, const RecordingSession& session)
{
    const Track* track = screen_track(session);
    const auto copies = valid_copies(context, session);
    if (!track || !copies)
        return std::nullopt;
    if (copies->preview_track_id == track->id)
        return copies->preview;
    const auto copy = std::ranges::find(copies->tracks, track->id, &TrackProxy::track_id);
    return copy == copies->tracks.end() ? std::nullopt : std::optional(copy->path);
}

// Of a line such as "frame:3 pts:48128 pts_time:3.76".
std::optional<double> seconds_in(std::string_view line)
{
    constexpr std::string_view LABEL = "pts_time:";
    const std::size_t label = line.find(LABEL);
    if (label == std::string_view::npos)
        return std::nullopt;
    const auto words = text::split_white_space(line.substr(label + LABEL.size()));
    return words.empty() ? std::nullopt : text::to_number<double>(words.front());
}

}

const Track* screen_track(const RecordingSession& session)
{
    const auto found = std::ranges::find_if(session.tracks, [](const Track& track) {
        return track.kind == TrackKind::SCREEN && !track.segments.empty();
    });
    return found == session.tracks.end() ? nullptr : &*found;
}

ScreenReading::ScreenReading(AppContext& context, const SessionMedia& media, std::stop_token stop)
    : context(context), session(readable_session(context, media, stop)), track(screen_track(session)),
      light_copy(light_copy_of(context, media.session)), work(media.derivados_dir, "mapa-pantalla"),
      stop(std::move(stop))
{
}

std::vector<std::int64_t> ScreenReading::changes(const std::vector<TimeRange>& stretches) const
{
    std::vector<std::int64_t> found;
    for (const TimeRange& stretch : stretches)
        attempt("no se pudieron buscar cambios en la pantalla", [&] { find_changes(stretch, found); });
    return found;
}

void ScreenReading::find_changes(const TimeRange& stretch, std::vector<std::int64_t>& found) const
{
    std::string filter = "scale=320:-2,select='gt(scene,0.08)',metadata=print:file=-";
    std::vector<std::string> arguments = {"-hide_banner", "-nostdin", "-nostats", "-loglevel", "error"};
    if (light_copy) {
        // It begins with the recording and has two key frames a second, which are enough.
        std::ranges::copy(std::initializer_list<std::string>{"-discard", "nokey", "-ss",
                                                             seconds_of(stretch.start_ns), "-t",
                                                             seconds_of(stretch.end_ns - stretch.start_ns)},
                          std::back_inserter(arguments));
        std::ranges::move(file_input_args(*light_copy), std::back_inserter(arguments));
    } else if (track) {
        std::ranges::move(track_input_args(context, session, *track, stretch, work.path, "cambios.ffconcat"),
                          std::back_inserter(arguments));
        filter = "fps=2," + filter;
    }
    std::ranges::copy(std::initializer_list<std::string>{"-an", "-vf", filter, "-f", "null", "-"},
                      std::back_inserter(arguments));
    run_tool({.program = ffmpeg_path(), .arguments = std::move(arguments), .folder = work.path},
             {.stop = stop, .on_line = [&](std::string_view line) {
                  if (const auto seconds = seconds_in(line))
                      found.push_back(stretch.start_ns + std::llround(*seconds * 1e9));
              }});
}

std::vector<ReadFrame> ScreenReading::frames(const std::vector<std::int64_t>& times,
                                             ScreenTextReader& reader) const
{
    // The next ones are decoded while the last ones are read.
    const std::size_t ahead = platform::processors();
    // Long enough to hold a picture, whatever the frame rate is.
    constexpr std::int64_t LOOK_NS = 2'000'000'000;
    std::vector<std::unique_ptr<PictureStream>> streams(times.size());
    std::vector<std::future<std::vector<ScreenPhrase>>> readings(times.size());
    const auto decode = [&](std::size_t index) {
        const std::int64_t time = times[index];
        const std::string list = fmt::format("f{}.ffconcat", index);
        // One thread each, as there are as many at once as processors.
        std::vector<std::string> input = {"-threads", "1"};
        std::ranges::move(track_input_args(context, session, *track, {time, time + LOOK_NS}, work.path, list),
                          std::back_inserter(input));
        streams[index] = std::make_unique<PictureStream>(PictureStream::Options{
            .input = std::move(input), .filter = "trim=end_frame=1", .folder = work.path});
    };
    const auto read = [&](std::size_t index) {
        if (const auto stream = std::move(streams[index]))
            if (auto picture = stream->next(stop))
                readings[index] = reader.read(*std::move(picture), stop);
    };
    constexpr std::string_view FAILURE = "no se pudo leer un fotograma de la pantalla";
    for (std::size_t index = 0; track && index < times.size() + ahead; ++index) {
        if (index < times.size())
            attempt(FAILURE, [&] { decode(index); });
        if (index >= ahead)
            attempt(FAILURE, [&] { read(index - ahead); });
    }
    std::vector<ReadFrame> frames;
    for (std::size_t index = 0; index < times.size(); ++index)
        if (readings[index].valid())
            attempt(FAILURE, [&] { frames.push_back({times[index], readings[index].get()}); });
    return frames;
}

void ScreenReading::attempt(std::string_view what, const std::function<void()>& work) const
{
    try {
        work();
    } catch (const std::exception& failure) {
        if (stop.stop_requested())
            throw;
        spdlog::warn("{}: {}", what, failure.what());
    }
}

}
