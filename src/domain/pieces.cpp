#include "domain/pieces.h"

#include "core/error.h"
#include "core/store/search_index.h"
#include "core/time.h"

#include <fmt/format.h>

namespace vellamor::store
{

namespace
{

constexpr std::string_view KEYS[] = {"project_id", "status", "script_id", "session_id",
                                     "derived_from_piece_id"};
const Listing PIECES = {
    .columns = WITH_READABLE_TAGS,
    .table = "content_pieces",
    .keys = KEYS,
};

void announce(AppContext& context, Transaction& transaction, const std::string& id)
{
    transaction.after_commit([&context, id] { entity_changed(context.events, EntityKind::PIECE, id); });
}

}

void save_piece(AppContext& context, Transaction& transaction, const ContentPiece& piece)
{
    ContentPiece stored = piece;
    stored.updated_at = now_rfc3339();
    transaction.insert_or_update("content_pieces", stored);
    projects::reindex(transaction, "piece", piece.id,
                      {.title = piece.title, .body = "", .project_id = piece.project_id});
    announce(context, transaction, piece.id);
}

void save_piece(AppContext& context, const ContentPiece& piece)
{
    context.database.write([&](Transaction& transaction) { save_piece(context, transaction, piece); });
}

void delete_piece(AppContext& context, Transaction& transaction, const std::string& id)
{
    transaction.execute("DELETE FROM content_pieces WHERE id = ?", id);
    projects::unindex(transaction, "piece", id);
    announce(context, transaction, id);
}

void delete_piece(AppContext& context, const std::string& id)
{
    context.database.write([&](Transaction& transaction) { delete_piece(context, transaction, id); });
}

std::optional<ContentPiece> find_piece(Queries& database, const std::string& id)
{
    return database.query_first<ContentPiece>(
        fmt::format("SELECT {} FROM {} WHERE id = ?", PIECES.columns, PIECES.table), id);
}

ContentPiece get_piece(Queries& database, const std::string& id)
{
    auto piece = find_piece(database, id);
    if (!piece)
        throw AppError::not_found("pieza");
    return std::move(*piece);
}

std::vector<ContentPiece> list_pieces(Queries& database, const std::optional<Filter>& filter)
{
    return list_rows<ContentPiece>(database, PIECES, filter);
}

}
