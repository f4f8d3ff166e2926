#include "editorial/scripts/comments.h"

#include "core/context.h"
#include "core/id.h"
#include "core/records/arguments.h"
#include "core/records/events.h"
#include "core/router.h"
#include "core/store/store.h"
#include "core/text.h"
#include "core/time.h"
#include "domain/records/scripts.h"

namespace vellamor::editorial
{

namespace
{

struct ScriptComment {
    std::string id;
    std::string script_id;
    // Nothing when it is about the whole script.
    std::optional<std::string> block_id;
    std::string body;
    bool resolved = false;
    std::string created_at;
    std::string updated_at;
};
RECORD(ScriptComment, id, script_id, block_id, body, resolved, created_at, updated_at)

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

std::vector<ScriptComment> comments(AppContext& context, const IdArg& script)
{
    return context.database.query<ScriptComment>(
        "SELECT * FROM script_comments WHERE script_id = ? ORDER BY created_at, id", script.id);
}

ScriptComment add(AppContext& context, const ScriptCommentAddArgs& args)
{
    const std::string_view body = text::trim(args.body);
    if (body.empty())
        throw AppError::invalid_input("El comentario está vacío.");
    ScriptComment comment{.id = new_id(),
                          .script_id = args.script_id,
                          .block_id = args.block_id,
                          .body = std::string(body),
                          .created_at = now_rfc3339()};
    comment.updated_at = comment.created_at;
    context.database.write([&](Transaction& transaction) {
        store::get<Script>(transaction, args.script_id);
        transaction.insert("script_comments", comment);
    });
    entity_changed(context.events, EntityKind::SCRIPT_COMMENT, comment.script_id);
    return comment;
}

void resolve(AppContext& context, const ScriptCommentResolveArgs& args)
{
    if (context.database.execute("UPDATE script_comments SET resolved = ?, updated_at = ? WHERE id = ?",
                                 args.resolved, now_rfc3339(), args.id) == 0)
        throw AppError::not_found("comentario");
    entity_changed(context.events, EntityKind::SCRIPT_COMMENT, args.id);
}

void remove(AppContext& context, const IdArg& comment)
{
    context.database.execute("DELETE FROM script_comments WHERE id = ?", comment.id);
    entity_changed(context.events, EntityKind::SCRIPT_COMMENT, comment.id);
}

}

void register_comments(Router& router)
{
    router.add("editorial.comments", comments);
    router.add("editorial.comment_add", add);
    router.add("editorial.comment_resolve", resolve);
    router.add("editorial.comment_delete", remove);
}

}
