/*
 * Takes a piece's decks and script along into another project, and hands over what other projects
 * need before a project goes. Decks are handled in two steps: move_decks and leave_behind prepare
 * the move outside the transaction and return a FinishMove, which the caller runs inside the one
 * that changes the rest. Scripts are rows in the database and change wholly within that
 * transaction. If no DeckMoves service is registered, decks stay where they are.
 */
#include "library/archive/moving.h"

#include "core/store/history.h"
#include "core/store/store.h"
#include "core/time.h"
#include "domain/projects.h"
#include "domain/scripts.h"
#include "domain/services/deck_moves.h"

#include <set>

namespace vellamor::library
{

namespace
{

// A record, and another project of which a piece needs it.
struct Needed {
    std::string id;
    std::string project_id;
};
RECORD(Needed, id, project_id)

// Each once. What lies in the trash needs it too.
std::vector<Needed> needed_scripts(Queries& database, const std::string& project_id)
{
    // A script has one project, so one has to be chosen when several need it: with pieces in
    // projects "b" and "c", min gives "b". GROUP BY makes that a single row.
    return database.query<Needed>("SELECT scripts.id AS id, min(content_pieces.project_id) AS project_id "
                                  "FROM scripts JOIN content_pieces ON "
                                  "script_id = scripts.id WHERE scripts.project_id = ?1 AND "
                                  "content_pieces.project_id <> ?1 GROUP BY scripts.id",
                                  project_id);
}

std::vector<Needed> needed_decks(Queries& database, const std::string& project_id)
{
    // A deck names a single piece, so it needs no grouping to come out once.
    return database.query<Needed>(
        "SELECT decks.id AS id, content_pieces.project_id AS project_id FROM decks JOIN content_pieces ON "
        "piece_id = "
        "content_pieces.id WHERE decks.project_id = ?1 AND content_pieces.project_id <> ?1",
        project_id);
}

void give_script(AppContext& context, Transaction& transaction, const Needed& needed)
{
    // Read past the store, which shows nothing of a project in the trash.
    const auto data =
        transaction.query_first<std::string>("SELECT data FROM scripts WHERE id = ?", needed.id);
    if (!data)
        return;
    Script script = from_json<Script>(*data);
    script.project_id = needed.project_id;
    store::save(context, transaction, script);
}

}

FinishMove move_decks(AppContext& context, const std::string& piece_id, const std::string& project_id)
{
    const auto decks = context.database.query<Needed>(
        "SELECT id, project_id FROM decks WHERE piece_id = ? AND project_id <> ?", piece_id, project_id);
    // The caller can run the result without testing it: with nothing to move it is a function that
    // does nothing, since calling an empty std::function would throw.
    const auto moves = context.services.find<DeckMoves>();
    if (decks.empty() || !moves)
        return [](Transaction&) {};
    std::vector<std::string> ids;
    for (const Needed& deck : decks) {
        // On a disk that isn't there today, no picture could be copied.
        projects::folder_of(projects::get(context, deck.project_id));
        ids.push_back(deck.id);
    }
    return moves->move(ids, project_id);
}

void move_piece(AppContext& context, Transaction& transaction, ContentPiece& piece,
                const std::string& project_id)
{
    if (piece.project_id == project_id)
        return;
    // Refused before the piece is touched, so the caller's object is unchanged after the throw.
    if (piece.session_id)
        throw AppError::conflict("La pieza tiene una grabación, que está en la carpeta de su proyecto.")
            .with_recovery("Se queda donde está su grabación.");
    piece.project_id = project_id;
    // A piece without a script finds nothing here, because = is never true for NULL. The test on
    // script_id below covers that case.
    const auto is_shared = transaction.query_first<std::string>(
        "SELECT id FROM content_pieces WHERE script_id = ? AND id <> ?", piece.script_id, piece.id);
    // If pieces p1 and p2 share a script and p1 moves, the script stays in the old project and p1
    // goes on pointing to it there.
    if (!piece.script_id || is_shared || !store::find<Script>(transaction, *piece.script_id))
        return;
    // Both records of the old state have to be made before the update, which overwrites it.
    scripts::keep_text(transaction, *piece.script_id, "Antes de moverlo a otro proyecto");
    store::remember_replaced(transaction, store::kind_of<Script>(), *piece.script_id);
    store::update<Script>(context, transaction, *piece.script_id, [&](Script& script) {
        script.project_id = project_id;
        script.updated_at = now_rfc3339();
    });
}

UsedElsewhere used_elsewhere(Queries& database, const std::string& project_id)
{
    // NULLs are left out because the rows are read as plain strings.
    const auto texts = database.query<std::string>(fmt::format(
        "SELECT script_id FROM content_pieces WHERE script_id IS NOT NULL AND {}", IS_PUBLICATION));
    const std::set<std::string> of_publications(texts.begin(), texts.end());
    const auto scripts = needed_scripts(database, project_id);
    // If s1 and s2 are needed elsewhere and s1 is the text of a publication, this gives 1.
    // leave_behind still hands over both.
    return {.scripts = static_cast<std::uint32_t>(std::ranges::count_if(
                scripts, [&](const Needed& script) { return !of_publications.contains(script.id); })),
            .decks = static_cast<std::uint32_t>(needed_decks(database, project_id).size()),
            .films = database.query<std::string>(
                "SELECT content_pieces.title FROM content_pieces JOIN recording_sessions ON session_id = "
                "recording_sessions.id WHERE recording_sessions.project_id = ?1 AND "
                "content_pieces.project_id <> ?1 "
                "ORDER BY 1",
                project_id)};
}

FinishMove leave_behind(AppContext& context, const std::string& project_id)
{
    std::map<std::string, std::vector<std::string>> decks;
    // Grouped by receiving project, so that each gets one call: d1 and d3 for "b" and d2 for "c"
    // make two moves, not three.
    for (const Needed& deck : needed_decks(context.database, project_id))
        decks[deck.project_id].push_back(deck.id);
    std::vector<FinishMove> finish;
    if (const auto moves = context.services.find<DeckMoves>())
        for (const auto& [project, ids] : decks)
            finish.push_back(moves->move(ids, project));
    // The function outlives this call, so it holds copies of the id and of the moves. The context
    // is held by reference and must still exist when it runs.
    return [&context, project_id, finish = std::move(finish)](Transaction& transaction) {
        for (const FinishMove& move : finish)
            move(transaction);
        // Asked inside the transaction, so it sees the pieces as they are then. It has to run
        // while the project's scripts are still in the table.
        for (const Needed& script : needed_scripts(transaction, project_id))
            give_script(context, transaction, script);
    };
}

}
