#include "media/sessions/session_state.h"

#include "core/time.h"

namespace vellamor::media
{

std::optional<std::string> stored_state(Queries& database, std::string_view column,
                                        const std::string& session_id)
{
    return database.query_first<std::string>(
        fmt::format("SELECT {0} FROM media_session_state WHERE session_id = ? AND {0} IS NOT NULL", column),
        session_id);
}

void store_state(Queries& database, std::string_view column, const std::string& session_id, Json text)
{
    database.insert_or_update(
        "media_session_state",
        {{"session_id", Json(session_id)}, {column, std::move(text)}, {"updated_at", Json(now_rfc3339())}},
        "session_id");
}

}
