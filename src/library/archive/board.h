/*
 * Declares the board of pieces by status, with its filters, and the list of tags with their
 * counts.
 */
#pragma once

#include "domain/records/pieces.h"
#include "library/archive/piece_views.h"

// The pieces by their status, and the tags in use.
namespace vellamor::library
{

struct KanbanArgs {
    // Without a value, pieces are not filtered by project.
    std::optional<std::string> project_id;
    std::optional<std::string> line_id;
    // When false, the answer has no column for archived pieces at all.
    bool include_archived = false;
};
RECORD(KanbanArgs, project_id, line_id, DEFAULTED(include_archived))

struct KanbanColumn {
    WorkflowStatus status{};
    std::vector<PieceView> pieces;
};
RECORD(KanbanColumn, status, pieces)

struct TagCount {
    std::string tag;
    std::uint32_t count = 0;
};
RECORD(TagCount, tag, count)

std::vector<KanbanColumn> pieces_by_status(AppContext& context, const KanbanArgs& args);
std::vector<TagCount> tags_in_use(AppContext& context);

}
