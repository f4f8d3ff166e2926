#pragma once

#include "core/context.h"
#include "domain/records/projects.h"
#include "domain/records/summaries.h"

#include <filesystem>

// What lies where on the disk: a user moves, renames and empties folders without telling.
namespace vellamor::library
{

bool is_folder(const std::filesystem::path& path);

struct PlacedProject {
    std::string id;
    std::string name;
    std::string root_dir;
};
RECORD(PlacedProject, id, name, root_dir)

// All of them, those in the trash too.
std::vector<PlacedProject> placed_projects(Queries& database);

struct PlacedRecording {
    std::string title;
    std::string root_dir;
};
RECORD(PlacedRecording, title, root_dir)

// Those of a project that must have files.
std::vector<PlacedRecording> recordings_of(Queries& database, const std::string& project_id);

// The ids of recordings that can't be edited as they were made.
struct MissingOnDisk {
    // Nothing lies in its folder now: its disk is out, or somebody has emptied it.
    std::vector<std::string> away;
    // Some files are gone, or cut short.
    std::vector<std::string> incomplete;
};
RECORD(MissingOnDisk, away, incomplete)

MissingOnDisk missing_on_disk(Queries& database, const std::vector<SessionSummary>& recordings);

// How many of its recordings lack files where they belong, or have some that are cut short. Those in the
// trash count.
std::uint32_t count_incomplete_recordings(Queries& database, const std::string& project_id);

// The folders of the project's recordings that lie outside its own.
std::vector<std::string> recordings_elsewhere(Queries& database, const std::string& project_id,
                                              const std::filesystem::path& root);

// The name of another project whose folder, or one of whose recordings, the folder is or holds; also one that
// holds the folder when that matters. Those in the trash count.
std::optional<std::string> other_project_there(Queries& database, const std::string& project_id,
                                               const std::filesystem::path& folder, bool may_lie_inside);

}
