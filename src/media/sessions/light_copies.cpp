#include "media/sessions/light_copies.h"

#include "core/folder_usage.h"
#include "core/hash.h"
#include "core/process/ffmpeg.h"
#include "core/process/probed_file.h"
#include "core/records/events.h"
#include "core/store/store.h"
#include "domain/records/kinds.h"
#include "domain/sessions/film_form.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/session_jobs.h"
#include "domain/sessions/timeline.h"
#include "media/sessions/clock_drift.h"
#include "media/sessions/session_state.h"
#include "media/sessions/track_input.h"
#include "media/sessions/waveform.h"

namespace vellamor::media
{

namespace
{

constexpr std::uint32_t LIGHT_HEIGHT = 540;
constexpr std::uint32_t THUMBNAIL_EVERY_MS = 5000;
// What is heard in the preview, for its waveform: written in the same run too.
constexpr std::string_view HEARD = "onda.raw";

// Also gives the thumbnails, each of which stands for five seconds and shows their middle: decoding the
// finished copy for them would take a sixth as long as making it. They fill places that are wider than high,
// also those of upright films.
std::string picture_filter(const Track& track)
{
    return fmt::format("[0:v]fps=30:start_time=0,{},scale=-2:'trunc(min({},ih)/2)*2',format=yuv420p,"
                       "split[v][t];[t]fps=1000/{},"
                       "scale=128:72:force_original_aspect_ratio=increase:force_divisible_by=2:{}[m]",
                       sessions::shown_picture(track, LIGHT_HEIGHT), LIGHT_HEIGHT, THUMBNAIL_EVERY_MS,
                       JPEG_COLORS);
}

// For a pattern of ffmpeg's, which takes a "%" of the path for a counter.
std::string numbered_files(const std::filesystem::path& folder)
{
    std::string pattern;
    for (const char character : folder.native())
        pattern += character == '%' ? std::string("%%") : std::string(1, character);
    return pattern;
}

bool is_file(const std::filesystem::path& path)
{
    std::error_code ignored;
    return std::filesystem::symlink_status(path, ignored).type() == std::filesystem::file_type::regular;
}

bool are_all_there(const Derivatives& copies)
{
    const auto has_pictures = [](const ThumbsRef& thumbs) {
        return thumbs.count == 0 ||
               is_file(std::filesystem::path(thumbs.dir) / fmt::format("m_{:05}.jpg", thumbs.count));
    };
    return (!copies.preview || is_file(*copies.preview)) &&
           std::ranges::all_of(copies.tracks, is_file, &TrackProxy::path) &&
           std::ranges::all_of(copies.waveforms, is_file, &WaveformRef::path) &&
           std::ranges::all_of(copies.thumbs, has_pictures);
}

const Track* first_picture(const RecordingSession& session)
{
    for (const TrackKind kind : {TrackKind::CAMERA, TrackKind::SCREEN})
        for (const Track& track : session.tracks)
            if (track.kind == kind && !track.segments.empty())
                return &track;
    return nullptr;
}

class Copies
{
public:
    Copies(AppContext& context, const JobHandle& job, const SessionMedia& media,
           const RecordingSession& readable)
        : context(context), job(job), media(media),
          session(readable), whole{0, sessions::media_end_ns(media.session)}, picture(first_picture(session)),
          sound(sessions::audio_track(session)), videos(media.proxies_dir, "derivados"),
          drawings(media.derivados_dir, "derivados")
    {
        for (const Track& track : session.tracks)
            if (sessions::has_picture(track) && !track.segments.empty() && &track != picture)
                further_pictures.push_back(&track);
    }

    Derivatives make()
    {
        copies.session_id = session.id;
        copies.duration_ns = whole.end_ns;
        const double stages = static_cast<double>(further_pictures.size()) + 1;
        const auto stage = [&](std::size_t number, std::string step) {
            return job.stretch(static_cast<double>(number) / stages, static_cast<double>(number + 1) / stages,
                               std::move(step));
        };
        if (picture || sound)
            make_preview(stage(0, "Creando la copia ligera para verla"));
        for (std::size_t index = 0; index < further_pictures.size(); ++index)
            make_track_copy(*further_pictures[index],
                            stage(index + 1, "Creando la copia ligera de una pista"));
        job.stretch(1, 1, "Calculando forma de onda y miniaturas").progress(0);
        if (sound)
            make_waveform();
        return copies;
    }

    // What was made before goes. Until here nothing of it has changed.
    void put_in_place() const
    {
        for (const auto& [made, place] : finished) {
            if (std::filesystem::is_directory(place))
                std::filesystem::remove_all(place);
            std::filesystem::rename(made, place);
        }
    }

private:
    std::vector<std::string> input(const Track& track, const std::string& list_name) const
    {
        return track_input_args(context, session, track, whole, videos.path, list_name);
    }

    // Says where the result will lie.
    std::filesystem::path finish(const std::filesystem::path& made, const std::filesystem::path& folder)
    {
        return finished.emplace_back(made, folder / made.filename()).second;
    }

    // Runs ffmpeg in the work folder. Pictures come from [v] and, if the copy has any, thumbnails from [m].
    std::filesystem::path make(std::vector<std::string> arguments, const std::string& name,
                               const Track* pictures_of, const JobHandle& stage)
    {
        const std::string length = seconds_of(whole.end_ns);
        arguments.insert(arguments.begin(), "-y");
        arguments.insert(arguments.end(), {"-movflags", "+faststart", "-t", length, name});
        std::filesystem::path thumbnails;
        if (pictures_of) {
            thumbnails = drawings.path / ("miniaturas-" + as_path_part(pictures_of->id));
            std::filesystem::create_directory(thumbnails);
            arguments.insert(arguments.end(), {"-map", "[m]", "-q:v", "6", "-t", length,
                                               numbered_files(thumbnails) + "/m_%05d.jpg"});
        }
        run_ffmpeg({.arguments = std::move(arguments),
                    .folder = videos.path,
                    .total_ms = static_cast<double>(whole.end_ns) / 1e6,
                    .job = stage});
        if (pictures_of) {
            const auto count = std::distance(std::filesystem::directory_iterator(thumbnails), {});
            copies.thumbs.push_back({.track_id = pictures_of->id,
                                     .dir = finish(thumbnails, media.derivados_dir),
                                     .interval_ms = THUMBNAIL_EVERY_MS,
                                     .count = static_cast<std::uint32_t>(count)});
        }
        return finish(videos.path / name, media.proxies_dir);
    }

    void make_preview(const JobHandle& stage)
    {
        std::vector<std::string> arguments;
        std::vector<std::string> filters;
        std::vector<std::string> outputs;
        const auto add = [](std::vector<std::string>& list, std::vector<std::string> more) {
            std::ranges::move(more, std::back_inserter(list));
        };
        if (picture) {
            add(arguments, input(*picture, "previa-v.ffconcat"));
            filters.push_back(picture_filter(*picture));
            add(outputs, {"-map", "[v]", "-c:v", "libx264", "-preset", "veryfast", "-crf", "27", "-g", "15",
                          "-pix_fmt", "yuv420p"});
        }
        if (sound) {
            if (sound != picture)
                add(arguments, input(*sound, "previa-a.ffconcat"));
            filters.push_back(fmt::format("[{}:{}]{},asplit[a][w]", picture && sound != picture ? 1 : 0,
                                          sessions::heard_stream(*sound),
                                          resample_filter(media.sync, *sound, 48'000)));
            add(outputs, {"-map", "[a]", "-c:a", "aac", "-b:a", "128k", "-ar", "48000"});
        }
        add(arguments, {"-filter_complex", fmt::format("{}", fmt::join(filters, ";"))});
        if (sound) {
            add(arguments, {"-map", "[w]", "-t", seconds_of(whole.end_ns)});
            add(arguments, samples_output_args(HEARD));
        }
        add(arguments, std::move(outputs));
        copies.preview = make(std::move(arguments), picture ? "previa.mp4" : "previa.m4a", picture, stage);
        copies.preview_has_video = picture != nullptr;
        if (picture)
            copies.preview_track_id = picture->id;
    }

    void make_track_copy(const Track& track, const JobHandle& stage)
    {
        const std::string name = "pista-" + as_path_part(track.id);
        std::vector<std::string> arguments = input(track, name + ".ffconcat");
        arguments.insert(arguments.end(), {"-filter_complex", picture_filter(track), "-map", "[v]", "-c:v",
                                           "libx264", "-preset", "veryfast", "-crf", "27", "-g", "15"});
        const auto path = make(std::move(arguments), name + ".mp4", &track, stage);
        const auto [width, height] = picture_size(videos.path / path.filename());
        copies.tracks.push_back(
            {.track_id = track.id, .kind = track.kind, .path = path, .width = width, .height = height});
    }

    std::pair<std::uint32_t, std::uint32_t> picture_size(const std::filesystem::path& path) const
    {
        const ProbedFile probed = probe_file(path, job.token);
        const ProbedStream* picture = probed.stream("video");
        if (!picture || !picture->width || !picture->height)
            throw AppError::io("una copia ligera sin imagen");
        return {*picture->width, *picture->height};
    }

    void make_waveform()
    {
        const auto made = drawings.path / fmt::format("onda-{}.json", as_path_part(sound->id));
        write_file_atomic(made, to_json(waveform_of(videos.path / HEARD, sound->id)));
        copies.waveforms.push_back({.track_id = sound->id,
                                    .path = finish(made, media.derivados_dir),
                                    .bucket_ms = WAVEFORM_BUCKET_MS});
    }

    AppContext& context;
    const JobHandle& job;
    const SessionMedia& media;
    const RecordingSession& session;
    const TimeRange whole;
    const Track* const picture;
    const Track* const sound;
    const WorkFolder videos;
    const WorkFolder drawings;
    std::vector<const Track*> further_pictures;
    std::vector<std::pair<std::filesystem::path, std::filesystem::path>> finished;
    Derivatives copies;
};

// Somebody else's files may lie behind a link.
void require_no_link(const std::filesystem::path& proxies)
{
    if (leads_elsewhere(proxies, proxies.parent_path().parent_path()))
        throw AppError(ErrorCode::PERMISSION_DENIED,
                       "La carpeta de copias ligeras no es la esperada; no se limpia nada.")
            .with_detail(normalize_path(proxies));
}

}

std::string recording_fingerprint(const RecordingSession& session)
{
    std::string fingerprint;
    for (const Track& track : session.tracks)
        fingerprint +=
            fmt::format("{}{}:{}:{}", fingerprint.empty() ? "" : "|", track.id, track.segments.size(),
                        track.segments.empty() ? 0 : track.segments.back().end_ns);
    return fingerprint;
}

std::string source_fingerprint(const SessionMedia& media, const RecordingSession& readable)
{
    std::string source = media.sync ? to_json(*media.sync) : "";
    for (const Track& track : readable.tracks)
        for (const Segment& segment : track.segments)
            source +=
                fmt::format("\n{}:{}:{}", segment_label(track, segment), segment.start_ns, segment.end_ns);
    return fmt::format("{}|{}", recording_fingerprint(media.session), sha256(source));
}

std::optional<Derivatives> valid_copies(Queries& database, const RecordingSession& session)
{
    auto copies = stored_state<Derivatives>(database, session.id);
    if (!copies || !copies->fingerprint.starts_with(recording_fingerprint(session) + "|") ||
        !are_all_there(*copies))
        return std::nullopt;
    return copies;
}

Derivatives build_light_copies(AppContext& context, const JobHandle& job, const std::string& session_id)
{
    const SessionMedia media = open_session_media(context, session_id);
    const RecordingSession readable = readable_session(context, media, job.token);
    if (std::ranges::all_of(readable.tracks, [](const Track& track) {
            return track.kind == TrackKind::CLICKS || track.segments.empty();
        }))
        throw nothing_readable(media.session);
    const std::string fingerprint = source_fingerprint(media, readable);
    if (auto stored = valid_copies(context, media.session); stored && stored->fingerprint == fingerprint)
        return *std::move(stored);
    Copies work(context, job, media, readable);
    Derivatives copies = work.make();
    copies.fingerprint = fingerprint;
    copies.built_at = now_rfc3339();
    job.check_cancelled();
    // Whoever is cut off between the two has no copies rather than some of each.
    context.database.write(
        [&](Transaction& transaction) { clear_state<Derivatives>(transaction, session_id); });
    work.put_in_place();
    context.database.write([&](Transaction& transaction) {
        store_state(transaction, copies);
        transaction.after_commit([&] { entity_changed(context.events, EntityKind::SESSION, session_id); });
    });
    return copies;
}

std::uint64_t remove_light_copies(AppContext& context, const std::string& session_id)
{
    const SessionMedia media = open_session_media(context, session_id);
    if (sessions::count_missing_files(media.session) > 0)
        throw AppError::conflict(
            "No se encuentran todos los originales de esta grabación: sus copias ligeras son lo "
            "único que queda para verla.")
            .with_recovery(
                "Conecta el disco en el que están, o devuélvelos a su carpeta. Mientras, las copias se "
                "quedan.");
    require_no_link(media.proxies_dir);
    context.database.write([&](Transaction& transaction) {
        if (transaction.query_first<std::string>(
                "SELECT id FROM jobs WHERE subject = ? AND state IN ('QUEUED', 'RUNNING') LIMIT 1",
                sessions::job_subject(session_id)))
            throw AppError::conflict(
                "Hay tareas en curso que pueden estar usando las copias ligeras. Espera a que terminen.")
                .with_recovery(
                    "Consulta las tareas en la barra de estado y vuelve a intentarlo cuando acaben.");
        clear_state<Derivatives>(transaction, session_id);
        transaction.after_commit([&] { entity_changed(context.events, EntityKind::SESSION, session_id); });
    });
    if (!std::filesystem::is_directory(media.proxies_dir))
        return 0;
    return empty_folder(media.proxies_dir).bytes;
}

}
