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

// What somebody may look for in vain among his scripts or publications.
struct TrashedText {
    std::string title;
    bool is_publication = false;
};
RECORD(TrashedText, title, is_publication)

// Those in the trash, and those of a project that lies there.
std::vector<TrashedText> trashed_texts(AppContext& context);

// The last one first.
std::vector<TrashedPiece> trashed_pieces(AppContext& context);
bool delete_piece(AppContext& context, const IdArg& args);
ContentPiece undelete_piece(AppContext& context, const IdArg& args);
bool purge_piece(AppContext& context, const IdArg& args);

}
