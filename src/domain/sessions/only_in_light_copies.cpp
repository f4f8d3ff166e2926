#include "domain/sessions/only_in_light_copies.h"

#include "core/store/store.h"
#include "domain/sessions/session_folder.h"

namespace vellamor::sessions
{

std::map<std::string, std::string> only_in_light_copies(Queries& database)
{
    std::map<std::string, std::string> titles;
    for (const RecordingSession& session :
         store::decode<RecordingSession>(store::kind_of<RecordingSession>(),
                                         database.query<std::string>("SELECT data FROM recording_sessions")))
        if (count_missing_files(session) > 0)
            titles.emplace(session.id, session.title);
    return titles;
}

}
