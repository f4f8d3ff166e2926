#pragma once

#include "domain/services/sentence_evidence.h"
#include "editorial/publications/storage.h"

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
    TextOrigin text_origin;
};

// The piece, its script and its settings, with the first version of each under these words.
Publication add_publication(AppContext& context, Transaction& transaction, NewPublication publication,
                            std::string_view summary);

// Begins the text of a piece that was only planned: a publication or a script, in its project.
ContentPiece write_planned_piece(AppContext& context, const IdArg& args);

// What the user has typed, in one line. One without a title is called after its kind.
std::string publication_title(std::string_view typed, PieceKind kind);
// Nothing when there is no such line any more.
std::optional<std::string> known_line(Queries& database, const std::optional<std::string>& id);

AppError not_created_here();

struct PublicationCreateArgs {
    PieceKind kind{};
    std::optional<std::string> title;
    std::optional<Audience> audience;
    std::optional<std::string> line_id;
    std::optional<std::string> project_id;
    std::optional<LengthGoal> length_goal;
    std::optional<PublicationOriginKind> origin_kind;
    std::optional<std::string> origin_id;
    std::string brief;
};
RECORD(PublicationCreateArgs, kind, title, audience, line_id, project_id, length_goal, origin_kind, origin_id,
       DEFAULTED(brief))

// From nothing, or from what the author has: a source, an idea, a script or a talk.
Publication create_publication(AppContext& context, const PublicationCreateArgs& args);

}
