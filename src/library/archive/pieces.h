#pragma once

#include "core/context.h"
#include "domain/records/pieces.h"
#include "domain/records/scripts.h"

// Every change of a piece leaves a version that says what it was.
namespace vellamor::library
{

struct PieceCreateArgs {
    std::string project_id;
    PieceKind kind{};
    std::string title;
    std::optional<std::string> script_id;
    std::optional<std::string> session_id;
    std::optional<Audience> audience;
    std::optional<std::string> scheduled_for;
    std::vector<std::string> tags;
};
RECORD(PieceCreateArgs, project_id, kind, title, script_id, session_id, audience, scheduled_for,
       DEFAULTED(tags))

// What is absent stays as it is. An empty date takes the piece out of the calendar.
struct PiecePatch {
    std::optional<std::string> title;
    std::optional<WorkflowStatus> status;
    std::optional<std::string> scheduled_for;
    std::optional<std::vector<std::string>> tags;
    std::optional<Audience> audience;
    std::optional<std::string> project_id;
};
RECORD(PiecePatch, title, status, scheduled_for, tags, audience, project_id)

struct PieceUpdateArgs {
    std::string id;
    PiecePatch patch;
};
RECORD(PieceUpdateArgs, id, patch)

ContentPiece create_piece(AppContext& context, const PieceCreateArgs& args);
ContentPiece update_piece(AppContext& context, const PieceUpdateArgs& args);
ContentPiece duplicate_piece(AppContext& context, const IdArg& args);
Script duplicate_script(AppContext& context, const IdArg& args);

}
