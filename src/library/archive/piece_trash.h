#pragma once

#include "core/context.h"
#include "domain/records/pieces.h"

namespace vellamor::library
{

struct TrashedPiece {
    std::string id;
    std::string title;
    PieceKind kind{};
    std::string project_name;
    std::string deleted_at;
};
RECORD(TrashedPiece, id, title, kind, project_name, deleted_at)

// The last one first.
std::vector<TrashedPiece> trashed_pieces(AppContext& context);
bool delete_piece(AppContext& context, const IdArg& args);
ContentPiece undelete_piece(AppContext& context, const IdArg& args);
bool purge_piece(AppContext& context, const IdArg& args);

}
