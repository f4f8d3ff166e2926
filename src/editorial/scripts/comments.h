#pragma once

#include "core/context.h"
#include "core/records/arguments.h"
#include "domain/records/comments.h"

// What whoever reviews a script notes beside it. The script itself never changes by it.
namespace vellamor::editorial
{

struct ScriptCommentAddArgs {
    std::string script_id;
    std::optional<std::string> block_id;
    std::string body;
};
RECORD(ScriptCommentAddArgs, script_id, block_id, body)

struct ScriptCommentResolveArgs {
    std::string id;
    bool resolved = false;
};
RECORD(ScriptCommentResolveArgs, id, resolved)

// In the order in which they were written.
std::vector<ScriptComment> list_comments(AppContext& context, const IdArg& script);
ScriptComment add_comment(AppContext& context, const ScriptCommentAddArgs& args);
void resolve_comment(AppContext& context, const ScriptCommentResolveArgs& args);

}
