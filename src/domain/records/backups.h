#pragma once

#include "core/describe.h"

namespace vellamor
{

// rel is the path below the backup's folder, with "/" between its parts.
struct BackupFile {
    std::string rel;
    std::int64_t size = 0;
    std::string sha256;
    // Below the folder that was copied, where the disk of the backup may know no such name.
    std::optional<std::string> own_name;
};
RECORD(BackupFile, rel, size, sha256, LEFT_OUT(own_name))

struct BackupProject {
    std::string id;
    std::string name;
    std::string original_root;
    std::optional<std::string> folder;
};
RECORD(BackupProject, id, name, original_root, folder)

// A folder that a full backup should have held whole, and that wasn't there when it was made, as on a disk
// that was unplugged, or lacked something.
struct MissingMedia {
    std::string project;
    std::string path;
    std::vector<std::string> recordings;
    // Where the folder was there: how many of its recording's files weren't.
    std::uint32_t files = 0;
};
RECORD(MissingMedia, project, path, recordings, DEFAULTED(files))

// The file manifest.json of a backup: everything that its folder must hold.
struct BackupManifest {
    std::uint32_t schema_version = 1;
    std::string app_version;
    std::string created_at;
    bool include_media = false;
    std::vector<std::int64_t> migrations;
    BackupFile database;
    std::vector<BackupProject> projects;
    std::vector<BackupFile> files;
    std::int64_t total_bytes = 0;
    std::vector<MissingMedia> missing;
    // Where new projects got their folders on the computer where it was made.
    std::optional<std::string> projects_dir;
};
RECORD(BackupManifest, schema_version, app_version, created_at, include_media, migrations, database, projects,
       files, total_bytes, DEFAULTED(missing), projects_dir)

}
