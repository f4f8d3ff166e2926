/*
 * Moves pieces into the trash, brings them back and removes them for good. A piece is in the trash
 * when its deleted_at has a value; set_deleted writes or clears it, and the row itself stays until
 * purge_piece. Bringing back and purging first check, in the same transaction, that the piece is
 * there. The two lists also take the state of the piece's project into account.
 */
#include "library/archive/piece_trash.h"

#include "core/store/history.h"
#include "core/store/store.h"
#include "core/time.h"
#include "domain/pieces.h"

namespace vellamor::library
{

namespace
{

// Those of a project that lies there itself come and go with it.
const std::string TRASHED =
    "SELECT content_pieces.id AS id, title, kind, name AS project_name, content_pieces.deleted_at AS "
    "deleted_at FROM content_pieces JOIN projects ON projects.id = project_id WHERE "
    "content_pieces.deleted_at IS NOT NULL AND projects.deleted_at IS NULL";

void set_deleted(AppContext& context, Transaction& transaction, const std::string& id,
                 const std::optional<std::string>& moment)
{
    transaction.execute("UPDATE content_pieces SET deleted_at = ? WHERE id = ?", moment, id);
    // Waits for the commit, so that listeners don't read the old state.
    transaction.after_commit([&context] { everything_changed(context.events); });
}

void require_in_trash(Queries& database, const std::string& id)
{
    // An unknown id and a piece that isn't in the trash end in the same error. This keeps
    // purge_piece from removing a piece in use.
    if (!database.query_first<std::string>(
            "SELECT id FROM content_pieces WHERE id = ? AND deleted_at IS NOT NULL", id))
        throw AppError::not_found("pieza en la papelera");
}

}

std::vector<TrashedPiece> trashed_pieces(AppContext& context)
{
    return context.database.query<TrashedPiece>(TRASHED + " ORDER BY content_pieces.deleted_at DESC, title");
}

std::vector<TrashedText> trashed_texts(AppContext& context)
{
    // The first half lists publications that are in the trash themselves or through their project.
    // The second adds scripts of trashed projects, without those of publications, which would
    // otherwise appear twice. NULLs have to be kept out of the inner list: with one in it, NOT IN
    // is never true and no script would be found.
    return context.database.query<TrashedText>(fmt::format(
        "SELECT title, 1 AS is_publication FROM content_pieces WHERE {0} AND (deleted_at IS NOT NULL OR "
        "project_id IN (SELECT id FROM projects WHERE deleted_at IS NOT NULL)) UNION ALL SELECT data ->> "
        "'title', 0 FROM scripts WHERE project_id IN (SELECT id FROM projects WHERE deleted_at IS NOT NULL) "
        "AND id NOT IN (SELECT script_id FROM content_pieces WHERE script_id IS NOT NULL AND {0})",
        IS_PUBLICATION));
}

bool delete_piece(AppContext& context, const IdArg& args)
{
    context.database.write([&](Transaction& transaction) {
        store::get<ContentPiece>(transaction, args.id);
        // Taken before the mark is set, so the version shows the piece as it was in use.
        store::keep_version<ContentPiece>(transaction, args.id, "Pieza eliminada (los medios se conservan)");
        set_deleted(context, transaction, args.id, now_rfc3339());
    });
    return true;
}

ContentPiece undelete_piece(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        require_in_trash(transaction, args.id);
        set_deleted(context, transaction, args.id, {});
        // Here the version follows the change, and so holds the piece without its deletion date.
        store::keep_version<ContentPiece>(transaction, args.id, "Pieza restaurada desde la papelera");
        return store::get<ContentPiece>(transaction, args.id);
    });
}

bool purge_piece(AppContext& context, const IdArg& args)
{
    return context.database.write([&](Transaction& transaction) {
        require_in_trash(transaction, args.id);
        return pieces::remove(context, transaction, args.id);
    });
}

}
