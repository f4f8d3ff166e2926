#include "media/sessions/track_pictures.h"

#include "core/process/picture_stream.h"
#include "domain/sessions/film_form.h"
#include "domain/sessions/timeline.h"
#include "media/sessions/session_media.h"
#include "media/sessions/track_input.h"

namespace vellamor::media
{

namespace
{

// The last picture of a recording may lie this much before its end.
constexpr std::int64_t LONGEST_PICTURE_NS = 250'000'000;

const Track& picture_track(const RecordingSession& session, const std::string& track_id)
{
    const auto track = std::ranges::find(session.tracks, track_id, &Track::id);
    if (track == session.tracks.end())
        throw AppError::not_found("pista de la sesión");
    if (!sessions::has_picture(*track))
        throw AppError::invalid_input("La pista indicada no contiene imagen.");
    if (track->segments.empty())
        throw AppError(ErrorCode::NOT_FOUND, "No hay material grabado en esa pista.");
    return *track;
}

// The moment that a picture shows, of those which ffmpeg gives for every interval of the recording: it fills
// what was not recorded with the picture before it, and the beginning with the first.
std::optional<std::int64_t> shown_moment(const std::vector<TimeRange>& recorded, std::int64_t at_ns,
                                         std::int64_t interval_ns)
{
    const std::int64_t begin = recorded.front().start_ns;
    if (at_ns < begin)
        return begin < at_ns + interval_ns ? std::optional(begin) : std::nullopt;
    const bool was_recorded = std::ranges::any_of(
        recorded, [&](const TimeRange& range) { return range.start_ns <= at_ns && at_ns < range.end_ns; });
    return was_recorded ? std::optional(at_ns) : std::nullopt;
}

}

void TrackPictures::each(const std::string& session_id, const std::string& track_id,
                         const std::optional<TimeRange>& stretch, std::uint32_t every_ms,
                         const JobHandle& job,
                         const std::function<void(std::int64_t at_ns, GreyPicture picture)>& use)
{
    const SessionMedia media = open_session_media(context, session_id);
    const Track& track = picture_track(media.session, track_id);
    const auto recorded = sessions::recorded_ranges(track);
    const std::int64_t begin_ns = stretch ? stretch->start_ns : 0;
    const std::int64_t end_ns =
        std::min(recorded.back().end_ns, stretch ? stretch->end_ns : recorded.back().end_ns);
    const WorkFolder work(media.derivados_dir, "imagenes-" + as_path_part(track.id));
    PictureStream pictures({.input = track_input_args(context, media.session, track, {begin_ns, end_ns},
                                                      work.path, "imagenes.ffconcat"),
                            .filter = fmt::format("fps=1000/{}:round=up:start_time=0,{},{}", every_ms,
                                                  sessions::shown_picture(track), LIGHT_ONLY),
                            .folder = work.path,
                            .may_break_off = true,
                            .gives_way = true});
    const std::int64_t interval_ns = std::int64_t{every_ms} * 1'000'000;
    std::int64_t at_ns = begin_ns;
    for (; auto picture = pictures.next(job.token); at_ns += interval_ns)
        if (const auto moment = shown_moment(recorded, at_ns, interval_ns)) {
            job.progress(static_cast<double>(at_ns - begin_ns) / static_cast<double>(end_ns - begin_ns));
            use(*moment, *std::move(picture));
        }
    if (at_ns < end_ns - LONGEST_PICTURE_NS)
        throw AppError(ErrorCode::INTEGRITY, "No se ha podido leer la grabación hasta el final.")
            .with_detail(fmt::format("{} de {} s", seconds_of(at_ns), seconds_of(end_ns)));
}

}
