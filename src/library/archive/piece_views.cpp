#include "library/archive/piece_views.h"

#include "domain/projects.h"

namespace vellamor::library
{

std::vector<PieceView> piece_views(AppContext& context, std::vector<ContentPiece> pieces)
{
    std::map<std::string, Project> projects;
    for (Project& project : projects::list(context, true))
        projects.emplace(project.id, std::move(project));
    std::vector<PieceView> views;
    for (ContentPiece& piece : pieces)
        if (const auto project = projects.find(piece.project_id); project != projects.end())
            views.push_back({std::move(piece), project->second.name, project->second.line_id});
    return views;
}

}
