#pragma once

#include "core/context.h"
#include "core/store/listing.h"
#include "domain/records/pieces.h"

// Content pieces, which have a table with a column for each member. A write keeps the search index and is
// announced once it is committed.
namespace vellamor::store
{

// An existing piece keeps its created_at; updated_at is always the time of the save.
void save_piece(AppContext& context, Transaction& transaction, const ContentPiece& piece);
void save_piece(AppContext& context, const ContentPiece& piece);
// Its history stays.
void delete_piece(AppContext& context, Transaction& transaction, const std::string& id);
void delete_piece(AppContext& context, const std::string& id);

std::optional<ContentPiece> find_piece(Queries& database, const std::string& id);
ContentPiece get_piece(Queries& database, const std::string& id);
// The last saved first.
std::vector<ContentPiece> list_pieces(Queries& database, const std::optional<Filter>& filter = {});

}
