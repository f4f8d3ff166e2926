#pragma once

#include "core/context.h"
#include "domain/records/backups.h"

#include <filesystem>

namespace vellamor::library
{

inline constexpr std::string_view MANIFEST = "manifest.json";
inline constexpr std::string_view DATABASE = "vellamor.sqlite";
inline constexpr std::string_view PROJECTS = "proyectos";
// The author's logos and fonts, in the data folder as in a copy.
inline constexpr std::string_view BRAND = "marca";

struct BackupSummary {
    std::string dir;
    std::string created_at;
    bool include_media = false;
    std::uint32_t files = 0;
    std::int64_t total_bytes = 0;
    std::uint32_t projects = 0;
    std::vector<MissingMedia> missing;
};
RECORD(BackupSummary, dir, created_at, include_media, files, total_bytes, projects, DEFAULTED(missing))

// Where copies lie unless the user wants them elsewhere.
std::filesystem::path copies_folder(const AppContext& context);

// Fails unless the folder holds a copy.
BackupManifest read_manifest(AppContext& context, const std::filesystem::path& folder);
BackupSummary summarize(const std::filesystem::path& folder, const BackupManifest& manifest);

// Those in the copies folder, the newest first.
std::vector<BackupSummary> list_copies(AppContext& context);

// The copy that the folder is or lies in. Nobody may work in there.
std::optional<std::filesystem::path> copy_around(const std::filesystem::path& folder);

// What the database has been through. A copy can be restored where all of that is known.
std::vector<std::int64_t> applied_migrations(Queries& database);

// A manifest may come from anywhere: only a plain path below its folder is followed.
bool is_plain_path(std::string_view rel);

// A path below a copy's folder as such a plain one, which is also where the file lies.
std::string plain_path(const std::filesystem::path& path);

// One part of such a path, as a disk of any kind takes it.
std::string name_on_any_disk(std::string_view name);

// A file of a copy below the folder of its project, where it came from and goes to.
std::string place_below(const BackupFile& file, std::string_view folder);

// Where a recording that lies outside its project's folder has its place in a copy, below the project's.
std::string place_in_project(const std::filesystem::path& recording);

}
