#include "domain/sessions/transcripts.h"

#include "core/store/store.h"

namespace vellamor::sessions
{

std::optional<std::string> latest_transcript_id(Queries& database, const std::string& session_id)
{
    return database.query_first<std::string>(
        "SELECT id FROM transcripts WHERE session_id = ? ORDER BY updated_at DESC, id DESC LIMIT 1",
        session_id);
}

std::optional<TimecodedTranscript> latest_transcript(Queries& database, const std::string& session_id)
{
    const auto id = latest_transcript_id(database, session_id);
    return id ? store::find<TimecodedTranscript>(database, *id) : std::nullopt;
}

}
