#include "domain/sessions/session_folder.h"

#include "core/error.h"
#include "core/files.h"
#include "core/hash.h"
#include "core/json.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/sessions/segment_files.h"

#include <fcntl.h>
#include <fmt/chrono.h>

namespace vellamor::sessions
{

namespace
{

constexpr std::size_t LONGEST_TITLE = 60;
constexpr std::size_t ID_DIGITS = 8;

bool has_control_character(std::string_view text)
{
    return std::any_of(text.begin(), text.end(),
                       [](unsigned char character) { return character < ' ' || character == 0x7f; });
}

bool leads_out(const std::filesystem::path& path)
{
    return path.has_root_path() || std::find(path.begin(), path.end(), "..") != path.end();
}

// Those whose names a manifest may hold.
std::vector<std::filesystem::path> track_folders(const RecordingSession& session)
{
    std::vector<std::filesystem::path> folders;
    for (const Track& track : session.tracks) {
        try {
            folders.push_back(file_in_session(session, track, {}));
        } catch (const AppError&) {
            // Nothing of the recording lies there.
        }
    }
    return folders;
}

bool is_material(const std::filesystem::directory_entry& entry)
{
    return entry.symlink_status().type() == std::filesystem::file_type::regular && entry.file_size() > 0 &&
           entry.path().extension() != ".csv";
}

bool is_recorders(const std::filesystem::path& file)
{
    const std::string name = file.filename();
    return parse_segment_name(name) || name == CLICK_LOG ||
           (name.starts_with("lista_r") && name.ends_with(".csv")) ||
           (name.starts_with("medidor_r") && name.ends_with(".log")) ||
           (name.starts_with("progreso_r") && name.ends_with(".txt")) || name == "vista_camara.jpg" ||
           name == "vista_pantalla.jpg";
}

// What isn't there or can't be removed stays unmentioned: nothing depends on it.
void remove_recorders_files(const std::filesystem::path& folder)
{
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator(folder, ignored))
        if (is_recorders(entry.path()) && !entry.is_directory(ignored))
            std::filesystem::remove(entry.path(), ignored);
    std::filesystem::remove(folder, ignored);
}

}

std::string folder_name(std::string_view title, std::string_view session_id,
                        std::chrono::sys_seconds prepared_at)
{
    const std::string name = projects::folder_name(title);
    return fmt::format("{:%Y%m%d-%H%M%S} {} [{}]", prepared_at,
                       text::trim(text::first_characters(name, LONGEST_TITLE)),
                       session_id.substr(session_id.size() - std::min(session_id.size(), ID_DIGITS)));
}

std::string_view track_folder(TrackKind kind)
{
    switch (kind) {
    case TrackKind::CAMERA:
        return "camara";
    case TrackKind::SCREEN:
        return "pantalla";
    case TrackKind::MICROPHONE:
        return "microfono";
    case TrackKind::SYSTEM_AUDIO:
        return "audio-sistema";
    case TrackKind::CLICKS:
        return "clics";
    }
    return "";
}

std::filesystem::path file_in_session(const RecordingSession& session, const Track& track,
                                      const std::string& file)
{
    const std::filesystem::path path = std::filesystem::path(track.dir) / file;
    if (leads_out(path) || has_control_character(path.native()))
        throw AppError(ErrorCode::INTEGRITY,
                       "Los datos de esta grabación están dañados: nombran un archivo que no puede ser suyo.")
            .with_detail(path);
    return session.root_dir / path;
}

RecordingSession load_manifest(const std::filesystem::path& folder)
{
    const std::string text = read_file(folder / MANIFEST);
    try {
        auto session = from_json<RecordingSession>(text);
        session.root_dir = folder;
        return session;
    } catch (const JsonError& error) {
        throw AppError(ErrorCode::INTEGRITY, "Los datos de esta grabación están dañados.")
            .with_detail(error.what());
    }
}

std::uint32_t count_missing_files(const RecordingSession& session)
{
    std::uint32_t missing = 0;
    for (const Track& track : session.tracks)
        for (const Segment& segment : track.segments) {
            std::error_code unreachable;
            const auto size =
                std::filesystem::file_size(file_in_session(session, track, segment.file), unreachable);
            missing += unreachable || static_cast<std::int64_t>(size) != segment.size_bytes;
        }
    return missing;
}

void save_manifest(const RecordingSession& session)
{
    write_file_atomic(std::filesystem::path(session.root_dir) / MANIFEST, to_indented_json(session));
}

SealedFile seal(const std::filesystem::path& path, const std::stop_token& stop)
{
    const FileHandle file(path, O_RDONLY | O_NONBLOCK);
    const auto size = file.size();
    if (!size)
        throw AppError::io(fmt::format("no es un archivo: {}", path.string()));
    file.flush();
    return {static_cast<std::int64_t>(*size), sha256_file(file, stop)};
}

bool has_recorded_material(const RecordingSession& session)
{
    try {
        if (!std::filesystem::is_directory(session.root_dir))
            return true;
        for (const auto& folder : track_folders(session)) {
            if (!std::filesystem::exists(folder))
                continue;
            const std::filesystem::directory_iterator entries(folder);
            if (std::any_of(begin(entries), end(entries), is_material))
                return true;
        }
        return false;
    } catch (const std::filesystem::filesystem_error&) {
        return true;
    }
}

bool discard_if_empty(const RecordingSession& session)
{
    if (has_recorded_material(session))
        return false;
    const std::filesystem::path folder = session.root_dir;
    for (const auto& track : track_folders(session))
        remove_recorders_files(track);
    remove_recorders_files(folder / WORK_FOLDER);
    std::error_code ignored;
    // The manifest goes last: what is cut off here is found again by it.
    for (const auto name : {PROCESS_ID, CLOCK_SYNC, JOURNAL, MANIFEST})
        std::filesystem::remove(folder / name, ignored);
    std::filesystem::remove(folder, ignored);
    return true;
}

}
