/*
 * Sorts the pieces into one column per workflow status, and counts the tags used by projects,
 * pieces and ideas. In both, SQL does the first filtering and the rest is finished in memory: the
 * line filter, the archive marks and the order of the tags.
 */
#include "library/archive/board.h"

#include "core/text.h"
#include "domain/pieces.h"
#include "domain/projects.h"

#include <algorithm>

namespace vellamor::library
{

std::vector<KanbanColumn> pieces_by_status(AppContext& context, const KanbanArgs& args)
{
    std::vector<KanbanColumn> columns;
    // The cast works only while the statuses are numbered from 0 without gaps, as the status also
    // serves as the index of its column below.
    const std::size_t statuses = description<WorkflowStatus>.choices().size();
    for (std::size_t index = 0; index < statuses; ++index)
        columns.push_back({.status = static_cast<WorkflowStatus>(index)});
    // Of thousands, each is read from its columns, which takes a third of the time that its JSON would.
    auto pieces = context.database.query<ContentPiece>(
        fmt::format("SELECT iif(json_valid(tags), tags, '[]') AS tags, * FROM content_pieces WHERE {} AND "
                    "(?1 IS NULL OR project_id = ?1) AND (?2 OR status <> 'ARCHIVED') ORDER BY updated_at "
                    "DESC, id DESC",
                    store::shown<ContentPiece>()),
        args.project_id, args.include_archived);
    for (PieceView& view : piece_views(context, std::move(pieces)))
        if (!args.line_id || view.line_id == args.line_id)
            columns[static_cast<std::size_t>(view.piece.status)].pieces.push_back(std::move(view));
    // The query has already left out the archived pieces. This drops their empty column, so
    // ARCHIVED has to stay the last status.
    if (!args.include_archived)
        columns.pop_back();
    return columns;
}

std::vector<TagCount> tags_in_use(AppContext& context)
{
    std::vector<std::pair<std::string, TagCount>> found;
    // Spellings are grouped exactly, so "Salud" and "salud" are counted apart. Tags that are not
    // valid JSON count as an empty list.
    for (TagCount& used : context.database.query<TagCount>(fmt::format(
             "SELECT tag.value AS tag, count(*) AS count FROM (SELECT tags FROM projects WHERE {} "
             "UNION ALL SELECT tags FROM content_pieces WHERE {} "
             "UNION ALL SELECT data -> 'tags' FROM ideas WHERE json_valid(data)"
             ") AS tagged, json_each(iif(json_valid(tagged.tags), tagged.tags, '[]')) AS tag WHERE tag.type "
             "= 'text' GROUP BY tag.value",
             store::shown<Project>(), store::shown<ContentPiece>())))
        if (!pieces::is_archive_mark(used.tag))
            found.push_back({text::lower(used.tag), std::move(used)});
    // Most used first, then by lower case: for counts of 5 and 3 the comparison is 3 < 5, which
    // puts the 5 in front.
    std::ranges::stable_sort(found, [](const auto& a, const auto& b) {
        return std::tie(b.second.count, a.first) < std::tie(a.second.count, b.first);
    });
    std::vector<TagCount> tags;
    for (auto& [lower, used] : found)
        tags.push_back(std::move(used));
    return tags;
}

}
