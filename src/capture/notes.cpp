/*
 * Keeps one text of notes for each session in the database, and refuses to replace a text that its
 * writer hasn't seen.
 */
#include "capture/notes.h"

#include "core/error.h"
#include "core/records/events.h"
#include "core/time.h"
#include "domain/records/kinds.h"

namespace vellamor::capture
{

namespace
{

// In bytes, not in letters.
constexpr std::size_t LONGEST_NOTES = 200'000;

}

SessionNotes get_notes(Queries& database, const std::string& session_id)
{
    const auto stored = database.query_first<SessionNotes>(
        "SELECT session_id, text, updated_at FROM capture_notes WHERE session_id = ?", session_id);
    // A session without notes gives an empty text, so an empty "before" fits it.
    return stored.value_or(SessionNotes{.session_id = session_id, .text = {}, .updated_at = {}});
}

SessionNotes set_notes(AppContext& context, const NotesSetArgs& args)
{
    if (args.text.size() > LONGEST_NOTES)
        throw AppError::invalid_input("Las notas son demasiado largas.");
    const SessionNotes notes = {
        .session_id = args.session_id, .text = args.text, .updated_at = now_rfc3339()};
    context.database.write([&](Transaction& transaction) {
        // Read in the transaction that writes, so that comparison and replacement belong together.
        // Who sends the text that is stored already gets no conflict, even if his "before" is
        // outdated.
        const std::string stored = get_notes(transaction, args.session_id).text;
        if (args.before && stored != *args.before && stored != args.text)
            throw AppError::conflict("Las notas han cambiado en otra ventana.");
        transaction.insert_or_update("capture_notes", notes, "session_id");
        // Another window that shows them would otherwise save its own over these.
        transaction.after_commit(
            [&context, id = args.session_id] { entity_changed(context.events, EntityKind::SESSION, id); });
    });
    return notes;
}

}
