#pragma once

#include "core/context.h"
#include "domain/records/pieces.h"

// What goes along with a piece into another project, and what stays when a project goes for good.
namespace vellamor::library
{

using FinishMove = std::function<void(Transaction&)>;

// Copies the files of the piece's decks into the other project. What it returns is called in the transaction
// that moves the piece.
FinishMove move_decks(AppContext& context, const std::string& piece_id, const std::string& project_id);
// Its text goes along too, unless other pieces have the same. To be saved by the caller.
void move_piece(AppContext& context, Transaction& transaction, ContentPiece& piece,
                const std::string& project_id);

// Of what a project has, what pieces of other projects are made of.
struct UsedElsewhere {
    // These go to the projects that use them. The text of a publication is counted with its piece.
    std::uint32_t scripts = 0;
    std::uint32_t decks = 0;
    // The titles of pieces that show its recordings, which go with it.
    std::vector<std::string> films;
};
RECORD(UsedElsewhere, scripts, decks, films)

UsedElsewhere used_elsewhere(Queries& database, const std::string& project_id);
// Gives scripts and decks to the projects that use them, as above.
FinishMove leave_behind(AppContext& context, const std::string& project_id);

}
