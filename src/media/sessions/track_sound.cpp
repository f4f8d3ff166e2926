#include "media/sessions/track_sound.h"

#include "core/hash.h"
#include "core/process/ffmpeg.h"
#include "domain/sessions/film_form.h"
#include "domain/sessions/timeline.h"
#include "media/sessions/clock_drift.h"
#include "media/sessions/light_copies.h"
#include "media/sessions/track_input.h"

namespace vellamor::media
{

namespace
{

constexpr std::uint32_t SAMPLE_RATE = 16'000;

bool has_sound(const Track& track)
{
    return track.kind != TrackKind::CLICKS && !track.segments.empty() &&
           (!sessions::has_picture(track) || track.sample_rate);
}

const Track& chosen_track(const RecordingSession& session, const std::string& track_id)
{
    const Track* track = sessions::audio_track(session);
    if (!track_id.empty()) {
        const auto found = std::ranges::find(session.tracks, track_id, &Track::id);
        if (found == session.tracks.end())
            throw AppError::not_found("pista de la sesión");
        track = &*found;
    }
    if (!track || !has_sound(*track))
        throw AppError::invalid_input("La pista indicada no contiene audio.");
    return *track;
}

// What the file was made from is written down beside it.
bool is_made_from(const std::filesystem::path& wav, const std::filesystem::path& note,
                  const std::string& source)
{
    try {
        return std::filesystem::is_regular_file(wav) && read_file(note) == source;
    } catch (const std::system_error&) {
        return false;
    }
}

}

std::filesystem::path TrackSound::wav(const std::string& session_id, const std::string& track_id,
                                      const JobHandle& job)
{
    const SessionMedia media = open_session_media(context, session_id);
    const RecordingSession readable = readable_session(context, media, job.token);
    const Track& track = chosen_track(readable, track_id);
    const std::string name = "analisis-" + as_path_part(track.id);
    const auto wav = media.derivados_dir / (name + ".wav");
    const auto note = media.derivados_dir / (name + ".origen");
    const std::string source = source_fingerprint(media, readable);

    const Turns::Turn turn(turns, wav, job.token);
    if (is_made_from(wav, note, source))
        return wav;
    const WorkFolder work(media.derivados_dir, "audio-" + track.id);
    const TimeRange whole = {0, sessions::media_end_ns(media.session)};
    const std::string length = seconds_of(whole.end_ns);
    std::vector<std::string> arguments = {"-y"};
    std::ranges::move(track_input_args(context, readable, track, whole, work.path, "analisis.ffconcat"),
                      std::back_inserter(arguments));
    arguments.insert(arguments.end(), {"-map", "0:" + sessions::heard_stream(track), "-af",
                                       fmt::format("{},apad=whole_dur={}",
                                                   resample_filter(media.sync, track, SAMPLE_RATE), length),
                                       "-ac", "1", "-c:a", "pcm_s16le", "-t", length, "analisis.wav"});
    run_ffmpeg({.arguments = std::move(arguments),
                .folder = work.path,
                .total_ms = static_cast<double>(whole.end_ns) / 1e6,
                .job = job.stretch(0, 1, "Preparando audio para análisis local")});
    std::filesystem::remove(note);
    std::filesystem::rename(work.path / "analisis.wav", wav);
    write_file_atomic(note, source);
    return wav;
}

}
