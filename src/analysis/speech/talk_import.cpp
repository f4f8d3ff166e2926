#include "analysis/speech/talk_import.h"

#include "core/hash.h"
#include "core/id.h"
#include "core/process/probed_file.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/unfinished_folder.h"
#include "core/version.h"
#include "domain/projects.h"
#include "domain/sessions/film_form.h"
#include "domain/sessions/segment_files.h"
#include "domain/sessions/session_folder.h"
#include "domain/sessions/timeline.h"

#include <fcntl.h>

namespace vellamor::analysis
{

namespace
{

AppError not_importable(std::string detail)
{
    return AppError(ErrorCode::INVALID_INPUT, "El archivo no es un audio o vídeo que se pueda importar.")
        .with_detail(std::move(detail))
        .with_recovery(
            "Elige un archivo de audio o vídeo (MP4, MOV, MKV, WebM, MP3, M4A, WAV…). Las listas de "
            "reproducción y los enlaces no se admiten.");
}

// Lists of other files, pictures and addresses are no talk.
bool is_importable(std::string_view format_name)
{
    constexpr std::string_view FORMATS[] = {
        "mov", "mp4", "m4a", "3gp", "3g2",  "mj2",  "mp3",  "wav",  "w64",  "ogg",    "aac",     "avi",
        "asf", "caf", "amr", "ac3", "webm", "flac", "mpeg", "aiff", "opus", "mpegts", "matroska"};
    return std::ranges::all_of(text::split(format_name, ','), [&](std::string_view format) {
        return std::ranges::find(FORMATS, format) != std::end(FORMATS);
    });
}

ProbedFile probe_talk(const std::filesystem::path& file)
{
    ProbedFile probed;
    try {
        probed = probe_file(file);
    } catch (const std::exception& failure) {
        const AppError error = to_app_error(failure);
        // Anything else says itself what it is: a program that is missing, or a film without its end.
        if (error.recovery)
            throw AppError(error);
        throw not_importable(error.detail.value_or(""));
    }
    if (!is_importable(probed.format.format_name))
        throw not_importable("formato no admitido: " + probed.format.format_name);
    if (!probed.stream("audio"))
        throw AppError::invalid_input("El archivo no tiene pista de audio: no hay charla que transcribir.")
            .with_recovery("Elige una grabación con sonido.");
    return probed;
}

// Some sounds have no header that tells their length, which is then guessed by how dense they begin.
bool is_length_guessed(const std::filesystem::path& file, const std::stop_token& stop)
{
    const ToolOutput run = run_tool(
        {.program = ffprobe_path(), .arguments = {"-hide_banner", "-v", "warning", file}}, {.stop = stop});
    return run.errors.find("Estimating duration from bitrate") != std::string::npos;
}

struct Length {
    double seconds = 0;
    // How long the file says that it is, when it was cut off before.
    std::optional<double> whole;
};

Length length_of(const ProbedFile& probed, const std::filesystem::path& file, const std::stop_token& stop)
{
    const auto told = text::to_number<double>(probed.format.duration);
    // Picture and sound may end a little before the file does.
    constexpr double SILENT_END = 2;
    const double least = told ? std::max(0.0, *told - SILENT_END) : 0;
    if (told && sessions::length_by_packets(file, stop, {.from_s = least}).value_or(0) > least)
        return {.seconds = *told};
    // It was written into a pipe, and nobody could go back to say how long it got; or its end is missing.
    const double held = sessions::length_by_packets(file, stop).value_or(0);
    if (held >= least || is_length_guessed(file, stop))
        return {.seconds = held};
    // Up to where there is a picture too.
    const double seen =
        probed.stream("video") ? sessions::length_by_packets(file, stop, {.streams = "V"}).value_or(0) : held;
    return {.seconds = std::min(held, seen), .whole = told};
}

std::int64_t to_ns(double seconds)
{
    return static_cast<std::int64_t>(seconds * 1e9);
}

Length checked_length(const ProbedFile& probed, const std::filesystem::path& file,
                      const std::stop_token& stop)
{
    // Longer than a year, it is no duration.
    constexpr double LONGEST = 366 * 24 * 3600;
    const Length length = length_of(probed, file, stop);
    if (length.whole && length.seconds == 0)
        throw AppError::invalid_input(
            "Del archivo solo hay el comienzo: se cortó al descargarlo o al copiarlo.")
            .with_recovery("Descárgalo o cópialo otra vez, e impórtalo entonces.");
    if (!(length.seconds > 0 && length.seconds < LONGEST))
        throw AppError::invalid_input("No se ha podido determinar la duración del archivo.");
    return length;
}

// A name that a file system takes, with the ending that tells what the file is.
std::string name_of_copy(const std::filesystem::path& source)
{
    constexpr std::size_t LONGEST_ENDING = 10;
    const std::string ending = text::valid_utf8(source.extension().string());
    if (ending.size() <= 1 || ending.size() > LONGEST_ENDING)
        return projects::folder_name(text::valid_utf8(source.filename().string()));
    const std::string stem = projects::folder_name(text::valid_utf8(source.stem().string()));
    return fmt::format("{}.{}", text::first_characters(stem, 120 - ending.size()),
                       projects::folder_name(ending));
}

std::filesystem::path new_session_folder(const Project& project, const std::string& title,
                                         const std::string& id)
{
    // A file system takes names of 255 bytes; four for each character at worst.
    constexpr std::size_t LONGEST_TITLE = 55;
    std::string name = projects::folder_name(title);
    if (name.size() > 4 * LONGEST_TITLE)
        name = projects::folder_name(text::first_characters(name, LONGEST_TITLE));
    const auto originals = projects::folder_of(project) / "originales";
    const std::string wanted = fmt::format("Charla {} [{}]", name, id.substr(id.size() - 8));
    std::filesystem::path folder = originals / wanted;
    for (int number = 2; std::filesystem::exists(folder); ++number)
        folder = originals / fmt::format("{} ({})", wanted, number);
    return folder;
}

std::vector<const ProbedStream*> sounds_of(const ProbedFile& probed)
{
    std::vector<const ProbedStream*> sounds;
    for (const ProbedStream& stream : probed.streams)
        if (stream.codec_type == "audio")
            sounds.push_back(&stream);
    return sounds;
}

bool is_heard(const std::filesystem::path& file, std::size_t sound, const std::stop_token& stop)
{
    constexpr double LEAST_DB = -50;
    std::vector<std::string> arguments = {"-hide_banner", "-nostdin", "-nostats"};
    std::ranges::move(file_input_args(file), std::back_inserter(arguments));
    std::ranges::move(std::initializer_list<std::string>{"-map", fmt::format("0:a:{}", sound), "-af",
                                                         "volumedetect", "-f", "null", "-"},
                      std::back_inserter(arguments));
    const ToolOutput run = run_tool({.program = ffmpeg_path(), .arguments = arguments}, {.stop = stop});
    constexpr std::string_view LOUDEST = "max_volume: ";
    const std::size_t found = run.errors.find(LOUDEST);
    if (found == run.errors.npos)
        return false;
    const std::string_view told = std::string_view(run.errors).substr(found + LOUDEST.size());
    return text::to_number<double>(told.substr(0, told.find(' '))).value_or(LEAST_DB) > LEAST_DB;
}

// Of several the first that isn't silent.
std::size_t heard_sound(const std::filesystem::path& file, std::size_t count, const std::stop_token& stop)
{
    for (std::size_t sound = 0; count > 1 && sound < count; ++sound)
        if (is_heard(file, sound, stop))
            return sound;
    return 0;
}

// "2 («Traducción»)"
std::string name_of_sound(const ProbedStream& sound, std::size_t number)
{
    const std::string_view title = text::trim(sound.tags.title);
    return title.empty() ? fmt::format("{}", number + 1) : fmt::format("{} («{}»)", number + 1, title);
}

CaptureIncident told_sounds(const std::vector<const ProbedStream*>& sounds, const Track& track)
{
    std::vector<std::string> others;
    for (std::size_t number = 0; number < sounds.size(); ++number)
        if (number != track.film->sound)
            others.push_back(name_of_sound(*sounds[number], number));
    return {.wallclock = now_rfc3339(),
            .kind = IncidentKind::OTHER,
            .track_id = track.id,
            .message = fmt::format("El archivo trae {} pistas de sonido.", sounds.size()),
            .outcome = fmt::format("Se usa la {}, la primera que se oye. Sin usar: {}.",
                                   name_of_sound(*sounds[track.film->sound], track.film->sound),
                                   fmt::join(others, ", "))};
}

CaptureIncident told_cut(const Length& length, const Track& track)
{
    return {.at_ns = to_ns(length.seconds),
            .wallclock = now_rfc3339(),
            .kind = IncidentKind::OTHER,
            .track_id = track.id,
            .message = "Al archivo le falta el final: se cortó al descargarlo o al copiarlo.",
            .outcome = fmt::format("De {} hay {}. Si el original está entero, impórtalo otra vez desde allí.",
                                   sessions::clock_text(to_ns(*length.whole)),
                                   sessions::clock_text(to_ns(length.seconds)))};
}

Track to_track(const ProbedFile& probed, const std::string& file_name, std::size_t heard)
{
    const ProbedStream& sound = *sounds_of(probed)[heard];
    const ProbedStream* const picture = probed.stream("video");
    Track track = {.id = new_id(),
                   .kind = picture ? TrackKind::CAMERA : TrackKind::MICROPHONE,
                   .backend = CaptureBackend::IMPORTED,
                   .device_id = "import",
                   .device_label = "Archivo importado: " + file_name,
                   .dir = "media",
                   .codec = picture ? picture->codec_name : sound.codec_name,
                   .container = probed.format.format_name,
                   .sample_rate = text::to_number<std::uint32_t>(sound.sample_rate),
                   .clock_source = "file",
                   .health = TrackHealth::STOPPED,
                   .film = FilmForm{.sound = static_cast<std::uint32_t>(heard)}};
    sessions::take_form(track, probed);
    if (sound.channels && *sound.channels >= 0)
        track.channels = static_cast<std::uint8_t>(std::min<std::int64_t>(*sound.channels, 255));
    if (picture)
        track.fps = picture->fps();
    return track;
}

}

RecordingSession import_talk(AppContext& context, const ImportTalkArgs& args, const std::stop_token& stop)
{
    const auto source_path = context.folders.authorize_path(args.path);
    if (!std::filesystem::is_regular_file(source_path))
        throw AppError::not_found("el archivo a importar");
    const FileHandle source = context.folders.open(source_path, O_RDONLY);
    const ProbedFile probed = probe_talk(source_path);
    const Length length = checked_length(probed, source_path, stop);
    const auto sounds = sounds_of(probed);
    const std::size_t heard = heard_sound(source_path, sounds.size(), stop);
    const Project project =
        args.project_id ? projects::get(context, *args.project_id) : projects::default_project(context);

    const std::string file_name = name_of_copy(source_path);
    const std::string_view title = text::trim(args.title ? std::string_view(*args.title) : "");
    const std::string now = now_rfc3339();
    RecordingSession session = {.id = new_id(),
                                .project_id = project.id,
                                .title = title.empty() ? std::filesystem::path(file_name).stem().string()
                                                       : std::string(title),
                                .state = SessionState::READY_TO_EDIT,
                                .started_at = now,
                                .ended_at = now,
                                .duration_ns = to_ns(length.seconds),
                                .tracks = {to_track(probed, file_name, heard)},
                                .app_version = std::string(APP_VERSION),
                                .platform = "import"};
    Track& track = session.tracks.front();
    track.session_id = session.id;
    if (sounds.size() > 1)
        session.incidents.push_back(told_sounds(sounds, track));
    if (length.whole)
        session.incidents.push_back(told_cut(length, track));

    UnfinishedFolder folder(context, new_session_folder(project, session.title, session.id));
    session.root_dir = folder.path.string();
    const auto copy = folder.path / track.dir / file_name;
    const std::string hash = copy_hashed(source, copy, stop).sha256;
    const sessions::SealedFile sealed = sessions::seal(copy, stop);
    if (sealed.sha256 != hash)
        throw AppError(ErrorCode::INTEGRITY,
                       "La copia del archivo no coincide con el original y se ha descartado.")
            .as_retryable();
    track.segments = {{.file = file_name,
                       .end_ns = session.duration_ns,
                       .size_bytes = sealed.size_bytes,
                       .sha256 = sealed.sha256}};
    sessions::save_manifest(session);
    context.database.write([&](Transaction& transaction) {
        store::save(context, transaction, session);
        folder.keep(transaction);
    });
    return session;
}

}
