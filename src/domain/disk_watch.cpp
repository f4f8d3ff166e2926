#include "domain/disk_watch.h"

#include "core/unfinished_folder.h"
#include "domain/projects.h"
#include "domain/records/kinds.h"

namespace vellamor::projects
{

void DiskWatch::look(AppContext& context)
{
    remove_unfinished_folders(context);
    open_marked_folders(context, context.database);
    std::map<std::string, bool> now;
    for (const Project& project : context.database.query<Project>("SELECT * FROM projects"))
        if (!is_within(project.root_dir, context.paths.projects_dir))
            now[project.id] = is_own_folder(project.id, project.root_dir);
    for (const auto& [id, is_there] : now)
        if (const auto before = were_there.find(id); before != were_there.end() && before->second != is_there)
            entity_changed(context.events, EntityKind::PROJECT, id);
    were_there = std::move(now);
}

}
