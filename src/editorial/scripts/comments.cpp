#include "editorial/scripts/comments.h"

#include "core/context.h"
#include "core/id.h"
#include "core/records/arguments.h"
#include "core/router.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/comments.h"
#include "domain/records/scripts.h"

namespace vellamor::editorial
{

namespace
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
std::vector<ScriptComment> comments(AppContext& context, const IdArg& script)
{
    auto comments = store::list_by<ScriptComment>(context, "script_id", script.id);
    std::ranges::sort(comments, {},
                      [](const ScriptComment& comment) { return std::tie(comment.created_at, comment.id); });
    return comments;
}

ScriptComment add(AppContext& context, const ScriptCommentAddArgs& args)
{
    const std::string_view body = text::trim(args.body);
    if (body.empty())
        throw AppError::invalid_input("El comentario está vacío.");
    return context.database.write([&](Transaction& transaction) {
        store::get<Script>(transaction, args.script_id);
        const std::string id = new_id();
        store::save(
            context, transaction,
            ScriptComment{
                .id = id, .script_id = args.script_id, .block_id = args.block_id, .body = std::string(body)});
        return store::get<ScriptComment>(transaction, id);
    });
}

void resolve(AppContext& context, const ScriptCommentResolveArgs& args)
{
    store::update<ScriptComment>(context, args.id,
                                 [&](ScriptComment& comment) { comment.resolved = args.resolved; });
}

}

void register_comments(Router& router)
{
    router.add("editorial.comments", comments);
    router.add("editorial.comment_add", add);
    router.add("editorial.comment_resolve", resolve);
    router.add("editorial.comment_delete", [](AppContext& context, const IdArg& comment) {
        store::remove<ScriptComment>(context, comment.id);
    });
}

}
