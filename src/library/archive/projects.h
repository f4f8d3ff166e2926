#pragma once

#include "core/context.h"
#include "domain/records/lines.h"
#include "domain/records/pieces.h"
#include "domain/records/projects.h"
#include "domain/records/summaries.h"
#include "library/archive/project_folders.h"
#include "library/archive/series.h"

// The tree of lines, series and projects, and what one project holds.
namespace vellamor::library
{

struct TreeArgs {
    bool include_archived = false;
};
RECORD(TreeArgs, DEFAULTED(include_archived))

struct ProjectNode {
    Project project;
    std::uint32_t pieces = 0;
    std::uint32_t scripts = 0;
    std::uint32_t sessions = 0;
    std::uint32_t decks = 0;
};
RECORD(ProjectNode, project, pieces, scripts, sessions, decks)

struct SeriesNode {
    Series series;
    std::vector<ProjectNode> projects;
};
RECORD(SeriesNode, series, projects)

struct LineNode {
    EditorialLine line;
    std::vector<SeriesNode> series;
    std::vector<ProjectNode> projects;
};
RECORD(LineNode, line, series, projects)

struct LibraryTree {
    std::vector<LineNode> lines;
    std::vector<ProjectNode> unassigned;
};
RECORD(LibraryTree, lines, unassigned)

struct AssetClassUsage {
    std::string class_;
    std::uint32_t count = 0;
    std::int64_t bytes = 0;
    std::uint32_t missing = 0;
};
RECORD(AssetClassUsage, class_, count, bytes, missing)

struct ProjectFolder {
    std::string folder;
    std::int64_t files = 0;
    std::int64_t bytes = 0;
};
RECORD(ProjectFolder, folder, files, bytes)

struct ProjectDetail {
    Project project;
    bool root_present = false;
    std::uint32_t missing_recordings = 0;
    std::vector<ContentPiece> pieces;
    std::vector<ScriptSummary> scripts;
    std::vector<SessionSummary> sessions;
    MissingOnDisk missing;
    std::vector<AssetClassUsage> assets;
    std::vector<ProjectFolder> folders;
};
RECORD(ProjectDetail, project, root_present, missing_recordings, pieces, scripts, sessions, missing, assets,
       folders)

LibraryTree library_tree(AppContext& context, const TreeArgs& args);
ProjectDetail project_detail(AppContext& context, const IdArg& args);

}
