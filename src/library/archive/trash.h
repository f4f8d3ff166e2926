#pragma once

#include "core/context.h"
#include "domain/records/projects.h"
#include "library/archive/moving.h"

// A project goes in two steps: into the trash, from which it comes back whole, and then for good with its
// recordings.
namespace vellamor::library
{

struct ProjectDeleteArgs {
    std::string id;
    std::string confirm_name;
};
RECORD(ProjectDeleteArgs, id, confirm_name)

struct ProjectDeleteResult {
    std::string project_id;
    std::string root_dir;
    std::int64_t originals_bytes_kept = 0;
    std::string note;
};
RECORD(ProjectDeleteResult, project_id, root_dir, originals_bytes_kept, note)

struct ProjectPurgeArgs {
    std::string id;
    std::string confirm_name;
    std::string confirm_phrase;
    // What was told to whoever confirms it: whether the project's files go too.
    std::optional<bool> root_present;
};
RECORD(ProjectPurgeArgs, id, confirm_name, confirm_phrase, root_present)

struct PurgeResult {
    std::int64_t files_removed = 0;
    std::int64_t bytes_freed = 0;
};
RECORD(PurgeResult, files_removed, bytes_freed)

struct ProjectContents {
    std::uint32_t pieces = 0;
    // Without the texts of publications.
    std::uint32_t scripts = 0;
    std::uint32_t sessions = 0;
    std::uint32_t decks = 0;
};
RECORD(ProjectContents, pieces, scripts, sessions, decks)

struct TrashedProject {
    std::string id;
    std::string name;
    std::string root_dir;
    std::string deleted_at;
    bool root_present = false;
    std::uint32_t incomplete_recordings = 0;
    // Folders that a purge leaves where they are.
    std::vector<std::string> recordings_elsewhere;
    ProjectContents contents;
    UsedElsewhere used_elsewhere;
};
RECORD(TrashedProject, id, name, root_dir, deleted_at, DEFAULTED(root_present),
       DEFAULTED(incomplete_recordings), DEFAULTED(recordings_elsewhere), DEFAULTED(contents),
       DEFAULTED(used_elsewhere))

std::vector<TrashedProject> trashed_projects(AppContext& context);
ProjectDeleteResult delete_project(AppContext& context, const ProjectDeleteArgs& args);
Project undelete_project(AppContext& context, const IdArg& args);
PurgeResult purge_project(AppContext& context, const ProjectPurgeArgs& args);
// The folders of projects whose purge was interrupted.
void put_back_after_kill(AppContext& context);

}
