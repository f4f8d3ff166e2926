#pragma once

#include "editorial/publications/storage.h"

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

struct NewPublication {
    std::string title;
    PieceKind kind{};
    Audience audience{};
    std::string project_id;
    std::optional<std::string> line_id;
    std::optional<std::string> derived_from_piece_id;
    Units units;
    PublicationMeta meta;
};

// The piece, its script and its settings, with the first version of each under these words.
Publication add_publication(AppContext& context, Transaction& transaction, NewPublication publication,
                            std::string_view summary);

// What the user has typed, in one line. One without a title is called after its kind.
std::string publication_title(std::string_view typed, PieceKind kind);
// Nothing when there is no such line any more.
std::optional<std::string> known_line(Queries& database, const std::optional<std::string>& id);

AppError not_created_here();

void register_creation(Router& router);

}
