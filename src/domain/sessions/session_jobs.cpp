#include "domain/sessions/session_jobs.h"

#include "core/store/store.h"
#include "domain/records/sessions.h"

namespace vellamor::sessions
{

namespace
{

struct SessionTitle {
    std::string title;
    std::optional<std::string> project_id;
};
RECORD(SessionTitle, title, project_id)

}

NewJob job_for(Queries& database, const std::string& session_id, std::string_view title)
{
    const auto& kind = store::kind_of<RecordingSession>();
    const auto data = store::find(database, kind, session_id);
    if (!data)
        throw store::missing(database, kind, session_id);
    SessionTitle session;
    store::decode(kind, description<SessionTitle>, *data, &session);
    return {.title = fmt::format(fmt::runtime(title), session.title),
            .project_id = session.project_id,
            .subject = job_subject(session_id)};
}

std::string job_subject(const std::string& session_id)
{
    return "session:" + session_id;
}

}
