#pragma once

#include "domain/records/sessions.h"

#include <chrono>
#include <filesystem>
#include <stop_token>

// The folder that every recording has for itself. Its names are a stored format.
namespace vellamor::sessions
{

inline constexpr std::string_view MANIFEST = "session.json";
inline constexpr std::string_view JOURNAL = "journal.jsonl";
inline constexpr std::string_view CLOCK_SYNC = "sync.json";
inline constexpr std::string_view PROCESS_ID = "captura.pid";
// For what the capture processes write beside the recording.
inline constexpr std::string_view WORK_FOLDER = ".tmp";
inline constexpr std::string_view CLICK_LOG = "clics.jsonl";

std::string folder_name(std::string_view title, std::string_view session_id,
                        std::chrono::sys_seconds prepared_at);
std::string_view track_folder(TrackKind kind);

// Where a file of a track lies. A manifest may come from anywhere: what would lead out of the session's
// folder is refused. Whoever opens the file does so through context.folders.
std::filesystem::path file_in_session(const RecordingSession& session, const Track& track,
                                      const std::string& file);

// A session lies where its manifest was read, whatever that says: projects are moved.
RecordingSession load_manifest(const std::filesystem::path& folder);
// How many of its files aren't where they belong now, or have another size than they were left with. As many
// as there are where a disk was taken out.
std::uint32_t count_missing_files(const RecordingSession& session);
// Into the session's folder.
void save_manifest(const RecordingSession& session);

struct SealedFile {
    std::int64_t size_bytes = 0;
    std::string sha256;
};

// Returns once the file is on the storage device.
SealedFile seal(const std::filesystem::path& file, const std::stop_token& stop = {});

// Whether a track's folder holds more than lists and empty files. A folder that can't be read now, as on a
// drive that isn't plugged in, counts as one that does.
bool has_recorded_material(const RecordingSession& session);

// Takes away what the recorder has made for a session of which nothing was recorded, and the folder if
// nothing is left in it. Does nothing when there is recorded material. Says whether it was discarded.
bool discard_if_empty(const RecordingSession& session);

}
