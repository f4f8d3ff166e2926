#include "library/archive/projects.h"

#include "core/folder_usage.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/projects.h"
#include "domain/records/decks.h"
#include "domain/summaries.h"

#include <algorithm>

namespace vellamor::library
{

namespace
{

std::vector<LineNode> line_nodes(AppContext& context, bool include_archived)
{
    std::vector<std::pair<std::string, LineNode>> sorted;
    for (EditorialLine& line : store::list_all<EditorialLine>(context))
        if (include_archived || !line.archived)
            sorted.push_back({text::lower(line.name), {.line = std::move(line)}});
    std::ranges::stable_sort(sorted, {}, &std::pair<std::string, LineNode>::first);
    std::vector<LineNode> nodes;
    for (auto& [name, node] : sorted)
        nodes.push_back(std::move(node));
    for (Series& series : list_series(context, {}))
        for (LineNode& node : nodes)
            if (node.line.id == series.line_id)
                node.series.push_back({.series = series});
    return nodes;
}

// Where the project belongs in the tree.
std::vector<ProjectNode>& place_of(const Project& project, LibraryTree& tree)
{
    for (LineNode& line : tree.lines)
        if (line.line.id == project.line_id) {
            for (SeriesNode& series : line.series)
                if (series.series.id == project.series_id)
                    return series.projects;
            return line.projects;
        }
    return tree.unassigned;
}

std::vector<ProjectFolder> measure_folders(const std::filesystem::path& root)
{
    std::vector<ProjectFolder> folders;
    for (const std::string_view name : projects::FOLDERS) {
        const FolderUsage usage = measure_folder(root / name);
        folders.push_back({std::string(name), usage.files, usage.bytes});
    }
    return folders;
}

}

LibraryTree library_tree(AppContext& context, const TreeArgs& args)
{
    auto pieces = store::count_by(context, store::kind_of<ContentPiece>(), "project_id");
    auto scripts = store::count_by(context, store::kind_of<Script>(), "project_id", store::STANDS_FOR_ITSELF);
    auto sessions = store::count_by(context, store::kind_of<RecordingSession>(), "project_id");
    auto decks = store::count_by(context, store::kind_of<Deck>(), "project_id");
    LibraryTree tree = {.lines = line_nodes(context, args.include_archived)};
    for (Project& project : projects::list(context, args.include_archived)) {
        auto& place = place_of(project, tree);
        place.push_back({.project = project,
                         .pieces = pieces[project.id],
                         .scripts = scripts[project.id],
                         .sessions = sessions[project.id],
                         .decks = decks[project.id]});
    }
    return tree;
}

ProjectDetail project_detail(AppContext& context, const IdArg& args)
{
    const Project project = projects::get(context, args.id);
    const StoreListArgs of_project = {.key = "project_id", .value = project.id, .limit = {}};
    const auto sessions = store::session_summaries(context, of_project);
    return {
        .project = project,
        .root_present = projects::is_own_folder(project.id, project.root_dir),
        .missing_recordings = static_cast<std::uint32_t>(std::ranges::count_if(
            recordings_of(context, project.id),
            [](const PlacedRecording& recording) { return !is_folder(recording.root_dir); })),
        .pieces = store::list_by<ContentPiece>(context, "project_id", project.id),
        .scripts = store::script_summaries(context, of_project),
        .sessions = sessions,
        .missing = missing_on_disk(context, sessions),
        .assets = context.database.query<AssetClassUsage>(
            "SELECT class, count(*) AS count, coalesce(sum(size_bytes), 0) AS bytes, sum(NOT present) AS "
            "missing FROM assets WHERE project_id = ? GROUP BY class ORDER BY class",
            project.id),
        .folders = measure_folders(project.root_dir),
    };
}

}
