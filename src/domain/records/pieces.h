#pragma once

#include "core/error.h"
#include "core/store/database.h"

namespace vellamor
{

CHOICE(PieceKind, SHORT_VIDEO_VERTICAL, LONG_VIDEO_HORIZONTAL, SCREEN_TUTORIAL, POST_LINKEDIN, POST_INSTAGRAM,
       POST_X, POST_FACEBOOK, THREAD, NEWSLETTER, CAROUSEL, SLIDE_DECK, RESEARCH_SUMMARY, VIDEO_CAPTION,
       SCRIPT)
CHOICE(WorkflowStatus, PROPOSAL, RESEARCHING, SCRIPT, READY_TO_RECORD, RECORDED, EDITING, REVIEW, APPROVED,
       EXPORTED, ARCHIVED)
CHOICE(ReviewStatus, NO_EVALUADO, VERIFICADO, REVISAR, EVIDENCIA_INSUFICIENTE, BLOQUEADO)
CHOICE(Audience, GENERAL_PUBLIC, PATIENTS, RESIDENTS, SPECIALISTS, RESEARCHERS, PRESS, CONGRESS)

// Pieces of these kinds that have a script are publications. A condition of SQL for content_pieces.
inline constexpr std::string_view IS_PUBLICATION =
    "script_id IS NOT NULL AND kind IN ('POST_LINKEDIN', 'POST_INSTAGRAM', 'POST_X', 'POST_FACEBOOK', "
    "'THREAD', 'NEWSLETTER', 'CAROUSEL', 'RESEARCH_SUMMARY', 'VIDEO_CAPTION')";

// One publishable unit of a project: a video, a post, a thread, a deck.
struct ContentPiece {
    std::string id;
    std::string project_id;
    PieceKind kind{};
    std::string title;
    WorkflowStatus status{};
    ReviewStatus review_status{};
    std::optional<std::string> script_id;
    std::optional<std::string> session_id;
    std::optional<std::string> edl_id;
    std::optional<Audience> audience;
    std::optional<std::string> scheduled_for;
    std::optional<std::string> derived_from_piece_id;
    std::vector<std::string> tags;
    std::string created_at;
    std::string updated_at;
};
RECORD(ContentPiece, id, project_id, kind, title, status, review_status, script_id, session_id, edl_id,
       audience, scheduled_for, derived_from_piece_id, tags, created_at, updated_at)
DOCUMENT(ContentPiece)

// What tells a piece from others with the same title, for lists that show no more of it.
struct PieceName {
    std::string id;
    std::string title;
    PieceKind kind{};
    std::optional<Audience> audience;
    std::string created_at;
};
RECORD(PieceName, id, title, kind, audience, created_at)

// What is said to whoever looks for a piece in the trash, or for its text.
AppError explain_deleted_piece(Queries& database, const std::string& id);

}
