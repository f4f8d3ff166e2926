#include "editorial/scripts/methods.h"

#include "core/store/history.h"
#include "editorial/scripts/comments.h"
#include "editorial/scripts/scripts.h"
#include "editorial/scripts/templates.h"
#include "editorial/scripts/transcript_scripts.h"
#include "editorial/scripts/versions.h"

namespace vellamor::editorial
{

namespace
{

struct ScriptSaveArgs {
    Script script;
};
RECORD(ScriptSaveArgs, script)

struct ScriptSnapshotArgs {
    std::string id;
    std::string summary;
};
RECORD(ScriptSnapshotArgs, id, DEFAULTED(summary))

struct ScriptVersionArgs {
    std::string id;
    std::uint32_t version = 0;
};
RECORD(ScriptVersionArgs, id, version)

}

void register_script_methods(Router& router)
{
    router.add("editorial.templates", [](AppContext&) { return script_templates(); });
    router.add("editorial.script_create", create_script);
    router.add("editorial.script_save", [](AppContext& context, const ScriptSaveArgs& args) {
        return context.database.write(
            [&](Transaction& transaction) { return save_script(context, transaction, args.script); });
    });
    router.add("editorial.script_set_status", set_script_status);
    router.add("editorial.script_duplicate", duplicate_script);
    router.add("editorial.script_delete", [](AppContext& context, const IdArg& args) {
        return context.database.write([&](Transaction& transaction) {
            if (transaction.query_first<std::string>(
                    "SELECT piece_id FROM publication_meta WHERE script_id = ? AND piece_id NOT IN (SELECT "
                    "id FROM content_pieces WHERE deleted_at IS NOT NULL)",
                    args.id))
                throw AppError::conflict("Este guion es el texto de una publicación.")
                    .with_recovery("Elimina la publicación: su texto se elimina con ella.");
            return delete_script(context, transaction, args.id);
        });
    });

    router.add("editorial.script_snapshot", [](AppContext& context, const ScriptSnapshotArgs& args) {
        return context.database.write(
            [&](Transaction& transaction) { return snapshot(context, transaction, args.id, args.summary); });
    });
    router.add("editorial.script_version_get", [](AppContext& context, const ScriptVersionArgs& args) {
        return store::history_version<Script>(context.database, "script", args.id, args.version);
    });
    router.add("editorial.script_restore", [](AppContext& context, const ScriptVersionArgs& args) {
        return context.database.write([&](Transaction& transaction) {
            return restore_version(context, transaction, args.id, args.version);
        });
    });
    router.add("editorial.script_diff", compare_versions);

    router.add("editorial.comments", list_comments);
    router.add("editorial.comment_add", add_comment);
    router.add("editorial.comment_resolve", resolve_comment);
    router.add("editorial.comment_delete", [](AppContext& context, const IdArg& comment) {
        store::remove<ScriptComment>(context, comment.id);
    });

    router.add("editorial.reuse_transcript", reuse_transcript);
    router.add("editorial.script_provenance", script_provenance);
}

}
