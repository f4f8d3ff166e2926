#include "domain/records/sessions.h"

#include "core/store/document_kind.h"
#include "domain/records/kinds.h"

namespace vellamor
{

const store::DocumentKind& document_kind(const RecordingSession*)
{
    static const store::DocumentKind kind = store::describe<RecordingSession>({
        .table = "recording_sessions",
        .entity = EntityKind::SESSION,
        .plural = "sessions",
        .keys = {"project_id", "state"},
        .called = "sesión",
        .belongs_to = {{"project_id", EntityKind::PROJECT}},
        .details = {{"capture_notes", "session_id"},
                    {"onetake_proposals", "session_id"},
                    {"media_session_state",
                     "session_id",
                     {"derivatives.preview", "derivatives.tracks.path", "derivatives.waveforms.path",
                      "derivatives.thumbs.dir"}},
                    {"analysis_cuts", "session_id"},
                    {"onetake_proposals", "session_id"}},
        .paths = {"root_dir"},
        .index_entry =
            [](const RecordingSession& session) {
                return projects::IndexEntry{
                    .title = session.title, .body = "", .project_id = session.project_id};
            },
    });
    return kind;
}

}
