#pragma once

#include "core/context.h"
#include "domain/records/projects.h"

namespace vellamor::library
{

// A piece with what lists show of its project.
struct PieceView {
    ContentPiece piece;
    std::string project_name;
    std::optional<std::string> line_id;
};
RECORD(PieceView, piece, project_name, line_id)

// In the order of the pieces, without those of projects in the trash.
std::vector<PieceView> piece_views(AppContext& context, std::vector<ContentPiece> pieces);

}
