#include "editorial/scripts/comments.h"

#include "core/id.h"
#include "core/store/store.h"
#include "core/text.h"
#include "domain/records/scripts.h"

namespace vellamor::editorial
{

std::vector<ScriptComment> list_comments(AppContext& context, const IdArg& script)
{
    auto comments = store::list_by<ScriptComment>(context, "script_id", script.id);
    std::ranges::sort(comments, {},
                      [](const ScriptComment& comment) { return std::tie(comment.created_at, comment.id); });
    return comments;
}

ScriptComment add_comment(AppContext& context, const ScriptCommentAddArgs& args)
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

void resolve_comment(AppContext& context, const ScriptCommentResolveArgs& args)
{
    store::update<ScriptComment>(context, args.id,
                                 [&](ScriptComment& comment) { comment.resolved = args.resolved; });
}

}
