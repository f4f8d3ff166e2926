#include "domain/records/sessions.h"

#include "core/store/document_kind.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const RecordingSession*)
{
    static const store::DocumentKind kind = store::describe<RecordingSession>({
        .table = "recording_sessions",
        .entity = EntityKind::SESSION,
        .plural = "sessions",
        .keys = {"project_id", "state"},
        .index_entry =
            [](const RecordingSession& session) {
                return projects::IndexEntry{
                    .title = session.title, .body = "", .project_id = session.project_id};
            },
    });
    return kind;
}

}
