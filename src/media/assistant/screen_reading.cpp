#include "media/assistant/screen_reading.h"

#include "core/platform.h"
#include "core/process/ffmpeg.h"
#include "core/text.h"
#include "media/sessions/light_copies.h"
#include "media/sessions/track_input.h"

#include <spdlog/spdlog.h>

#include <deque>

namespace vellamor::media
{

namespace
{

constexpr std::string_view FAILURE = "no se pudo leer un fotograma de la pantalla";

// So near, it costs less to decode what lies between two pictures than to begin anew: most are taken before
// and after a click.
constexpr std::int64_t LONGEST_GROUP_NS = 1'500'000'000;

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

void ScreenReading::begin(const std::vector<std::int64_t>& times, ScreenTextReader& reader)
{
    // The next ones are decoded while the last ones are read.
    const std::size_t ahead = platform::processors();
    std::deque<std::pair<std::vector<std::int64_t>, std::unique_ptr<PictureStream>>> decoded;
    const auto hand_over = [&] {
        const auto [group, pictures] = std::move(decoded.front());
        decoded.pop_front();
        attempt(FAILURE, [&] {
            for (const std::int64_t time : group)
                if (auto picture = pictures->next(stop))
                    readings[time] = reader.read(*std::move(picture), stop);
        });
    };
    // What failed isn't tried again.
    std::vector<std::int64_t> wanted;
    std::ranges::copy_if(times, std::back_inserter(wanted),
                         [&](std::int64_t time) { return track && readings.try_emplace(time).second; });
    for (auto first = wanted.begin(); first != wanted.end();) {
        const auto next = std::find_if(first, wanted.end(),
                                       [&](std::int64_t time) { return time - *first > LONGEST_GROUP_NS; });
        if (decoded.size() == ahead)
            hand_over();
        const std::vector group(first, next);
        attempt(FAILURE, [&] { decoded.emplace_back(group, pictures_at(group)); });
        first = next;
    }
    while (!decoded.empty())
        hand_over();
}

std::unique_ptr<PictureStream> ScreenReading::pictures_at(const std::vector<std::int64_t>& group) const
{
    // Long enough to hold a picture, whatever the frame rate is.
    constexpr std::int64_t LOOK_NS = 2'000'000'000;
    // One thread each, as there are as many at once as processors.
    std::vector<std::string> input = {"-threads", "1"};
    std::ranges::move(track_input_args(context, session, *track, {group.front(), group.back() + LOOK_NS},
                                       work.path, fmt::format("{}.ffconcat", group.front())),
                      std::back_inserter(input));
    // Of each time the first picture from then on.
    std::string wanted = "isnan(prev_selected_t)";
    for (const std::int64_t time : std::span(group).subspan(1))
        wanted += fmt::format("+gte(t,{0})*lt(prev_selected_t,{0})", seconds_of(time - group.front()));
    return std::make_unique<PictureStream>(
        PictureStream::Options{.input = std::move(input),
                               .filter = fmt::format("select='{}',trim=end_frame={}", wanted, group.size()),
                               .folder = work.path});
}

std::vector<ReadFrame> ScreenReading::frames()
{
    std::vector<ReadFrame> frames;
    for (auto& [time, reading] : readings)
        if (reading.valid())
            attempt(FAILURE, [&] { frames.push_back({time, reading.get()}); });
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
